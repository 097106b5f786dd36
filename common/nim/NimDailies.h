#pragma once

#include <string>

class SessionController;
struct NIMRecord;

/// The user may add media, and the session does not have the daily yet. GUI thread.
bool CanAddDaily(SessionController& controller, int dailiesId);

/// The daily joins the playlist, and every participant downloads it from `movieUrl`. False when it cannot be
/// added.
bool AddDailyToSession(SessionController& controller, const NIMRecord& daily, int taskId,
                       const std::string& movieUrl);
