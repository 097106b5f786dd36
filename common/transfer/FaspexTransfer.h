// The back-ends of Faspex accounts: the web service sets up or finds a package, and ascp moves its files.
#pragma once

#include "common/transfer/TransferControl.h"

TransferResult SendByFaspex(TransferControl& control);
TransferResult ReceiveByFaspex(TransferControl& control);
