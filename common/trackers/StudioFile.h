#pragma once

#include "common/media/NewItem.h"

#include <functional>
#include <string>

class SessionController;
class TrackerRequests;
struct AddMovieOptions;

/// Reads a film that lies on the studio's disk on another thread, for SessionOperations::AddMovies: the user
/// goes on beside it. `done` follows on the GUI thread, with an item whose file is missing when the disk does
/// not answer. It counts as one of the requests, and can be cancelled with them.
void ReadStudioFile(TrackerRequests& requests, const std::string& path, const AddMovieOptions& options,
                    SessionController& controller, std::function<void(const NewItem&)> done);
