#pragma once

#include <string>

std::string GetCrashFolder(); ///< where reports of crashes wait

/// At start-up: asks whether the reports in the folder may be sent to the program's makers, and sends them.
/// Without a mail account the user is told where they are. GUI thread.
void OfferCrashReports(const std::string& folder);

/// At start-up: names the automatic copies of sessions that an earlier run left unsaved, however it has
/// ended: by a crash, with the power, or as the desktop did. GUI thread.
void TellOfUnsavedWork();
