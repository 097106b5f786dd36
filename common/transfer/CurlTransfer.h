// One file up or down with libcurl.
#pragma once

#include "common/transfer/TransferControl.h"

#include <cstdint>
#include <functional>

class CurlConnection;

/// The back-ends of HTTP accounts; the second one also for FTP and SFTP.
TransferResult SendByCurl(TransferControl& control);
TransferResult ReceiveByCurl(TransferControl& control);

/// Move the stream's file over a connection that is aimed already.
TransferResult UploadFile(TransferControl& control, CurlConnection& connection);
TransferResult DownloadFile(TransferControl& control, CurlConnection& connection);

/// Sends no more than `limit` bytes of the stream's file, and does not repeat that after a pause.
TransferResult UploadOnce(TransferControl& control, CurlConnection& connection, uint64_t limit = UINT64_MAX);

/// Servers hang up on a client that is silent for long, as a paused one is. What has failed after a pause is
/// tried once more.
TransferResult RepeatAfterPauses(TransferControl& control, const std::function<TransferResult()>& attempt);

/// Gives an account whose URL names only a folder the name of the stream's file. False for a name that would
/// lead out of the folder: an item's name may be a peer's choice.
bool SettleUploadName(TransferControl& control);
