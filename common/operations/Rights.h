// What this user may do in the session now. Windows, links, trackers and transfers all ask here. Nobody
// controls or draws while the history of a room is replayed; otherwise only guests are restricted. GUI
// thread.
#pragma once

#include "common/annotations/MovieIndex.h"

class SessionController;
class SessionState;

/// Play, step and choose the item for everybody.
bool MayControl(const SessionState& state);
/// Add, remove, order and link items. As MayControl, but not in a session that has been closed.
bool MayChangePlaylist(const SessionState& state);

/// The same for media that comes by a link or the command line, where no disabled menu tells why nothing
/// happens.
bool CheckMayAddMedia(SessionController& controller);

bool MayDraw(const SessionState& state);
/// As MayDraw, but not on a film that plays, forwards or backwards, without its drawings.
bool MayDrawNow(const SessionController& controller);

/// Lock and unlock the guests: only the owner of a room.
bool MayChangeGuestRights(const SessionState& state);

/// Save pictures or films of the item. The owner of a session can keep that from guests for encrypted media.
bool MayExport(const SessionState& state, MovieIndex movie);
