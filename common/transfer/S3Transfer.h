// The back-ends of S3 accounts. Every request goes to a signed address; nobody is asked for a log-in.
#pragma once

#include "common/transfer/TransferControl.h"

/// Leaves a signed link in the account, by which the others fetch the file without the secret.
TransferResult SendToS3(TransferControl& control);
TransferResult ReceiveFromS3(TransferControl& control);
