// The back-ends of SafeStream accounts. User name and password of the URL are the service's client id and
// key.
#pragma once

#include "common/transfer/TransferControl.h"

/// Hands the film to the service, and leaves the service's name for it in the account.
TransferResult SendToSafeStream(TransferControl& control);
/// Has the service draw this user's watermark into a copy, and fetches that.
TransferResult ReceiveFromSafeStream(TransferControl& control);
