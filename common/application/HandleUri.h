#pragma once

#include <string>

/// Does what an address of the program's own scheme says: joins or creates a session, opens a session file,
/// brings media of a tracker. For the open session, while it is in step. False when nothing came of it. GUI
/// thread.
///
///     quorvane://session/KEY
///     quorvane://session/new?username=NAME&password=WORD      without a password: the start dialog
///     quorvane://file/merge?path=FILE
///     quorvane://file/replace?path=FILE                       only when the session is empty
///     quorvane://ftrack/addVersion?assetVersionList=ID,ID
///     quorvane://script/NAME?ANYTHING                         the user script of that name
///     quorvane://script/Open%20from%20Shotgun?project_id=ID&entity_type=Playlist&ids=ID
bool HandleUri(const std::string& uri);
