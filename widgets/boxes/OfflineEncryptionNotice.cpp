#include "widgets/boxes/OfflineEncryptionNotice.h"

#include "widgets/boxes/QuorvaneMessageBox.h"

#include <utility>

void ShowOfflineEncryptionNotice(wxWindow* parent)
{
    static bool isOnScreen = false;
    if (std::exchange(isOnScreen, true))
        return;
    QuorvaneMessageBox(
        "File encryption is currently not supported whilst offline. The files you are currently "
        "transferring will not be encrypted.",
        "Offline Encryption.", parent);
    isOnScreen = false;
}
