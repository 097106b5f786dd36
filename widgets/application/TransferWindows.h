// Introduces the windows of file transfers, which know neither the application nor the session window, to
// both.
#pragma once

#include "common/application/TransferHost.h"

class SessionFrame;

TransferHost::Windows GetTransferWindows();
void AttachTransferWindows(SessionFrame& frame);
