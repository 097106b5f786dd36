// One file up or down with libcurl.
#pragma once

#include "common/transfer/TransferControl.h"

class CurlConnection;

/// The back-ends of HTTP accounts; the second one also for FTP and SFTP.
TransferResult SendByCurl(TransferControl& control);
TransferResult ReceiveByCurl(TransferControl& control);

/// Move the stream's file over a connection that is aimed already.
TransferResult UploadFile(TransferControl& control, CurlConnection& connection);
TransferResult DownloadFile(TransferControl& control, CurlConnection& connection);

/// Puts an empty file where the stream's would come.
TransferResult UploadEmptyFile(TransferControl& control, CurlConnection& connection);

/// Gives an account whose URL names only a folder the name of the stream's file. False for a name that would
/// lead out of the folder: an item's name may be a peer's choice.
bool SettleUploadName(TransferControl& control);
