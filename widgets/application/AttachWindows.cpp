#include "widgets/application/AttachWindows.h"

#include "widgets/application/AttachFtrack.h"
#include "widgets/application/AttachNim.h"
#include "widgets/application/AttachShotGrid.h"
#include "widgets/application/PreferenceWindows.h"
#include "widgets/application/TransferWindows.h"
#include "widgets/notes/FrameMarkerDialog.h"
#include "widgets/playlist/AttachPlaylistWindows.h"
#include "widgets/preferences/PreferencesDialog.h"
#include "widgets/viewing/AttachViewingWindows.h"

void AttachWindows(SessionFrame& frame)
{
    AttachFtrack(frame);
    AttachShotGrid(frame);
    AttachNim(frame);
    AttachPreferenceWindows(frame);
    AttachTransferWindows(frame);
    AttachPlaylistWindows(frame);
    configureAccounts = [](wxWindow* parent) {
        ShowPreferencesDialog(parent, PreferencesDialog::Page::FileTransfers);
    };
    AttachViewingWindows(frame);
    AttachNotesWindow(frame);
}
