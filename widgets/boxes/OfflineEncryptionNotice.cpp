#include "widgets/boxes/OfflineEncryptionNotice.h"

#include "widgets/boxes/QuorvaneMessageBox.h"

#include <string>
#include <utility>

void ShowOfflineEncryptionNotice(wxWindow* parent, bool isOffline)
{
    static bool isOnScreen = false;
    if (std::exchange(isOnScreen, true))
        return;
    const std::string reason = isOffline ? "File encryption is currently not supported whilst offline."
                                         : "This session has no encryption keys.";
    QuorvaneMessageBox(reason + " The files you are currently transferring will not be encrypted.",
                       isOffline ? "Offline Encryption." : "No Encryption.", parent);
    isOnScreen = false;
}
