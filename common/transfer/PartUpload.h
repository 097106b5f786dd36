#pragma once

#include "common/transfer/TransferControl.h"

#include <string>

/// The back-end for uploads to FTP and SFTP accounts. Until the film is whole it has another name there, so a
/// broken upload leaves alone what was there before. That may be the very film that goes up: a studio's disk
/// is often its file server, too.
TransferResult SendAsPart(TransferControl& control);

/// By its name. Whoever searches the disk of a file server for media must not take half a film.
bool IsUploadPart(const std::string& path);
