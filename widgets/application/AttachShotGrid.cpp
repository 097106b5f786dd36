#include "widgets/application/AttachShotGrid.h"

#include "common/operations/SessionController.h"
#include "widgets/application/TrackerPanel.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/shotgrid/ShotgunWindows.h"

void AttachShotGrid(SessionFrame& frame)
{
    auto* const windows = AttachTrackerPanel<ShotgunWindows>(frame);
    frame.GetSessionController()->GetServices().trackers.push_back(windows);
    const auto attach = [&](int id, void (ShotgunWindows::*run)(),
                            bool (ShotgunWindows::*canRun)() const = nullptr) {
        frame.Attach(
            id, {[=] { return CommandState{!canRun || (windows->*canRun)()}; }, [=] { (windows->*run)(); }});
    };
    attach(Command_BrowseShotGrid, &ShotgunWindows::ShowBrowser);
    attach(Command_PublishShotGridNotes, &ShotgunWindows::PublishNotes, &ShotgunWindows::CanPublishNotes);
    attach(Command_AddMovieToShotGrid, &ShotgunWindows::AddCurrentMovie, &ShotgunWindows::CanAddCurrentMovie);
    attach(Command_ViewMovieInShotGrid, &ShotgunWindows::ViewCurrentMovie,
           &ShotgunWindows::CanViewCurrentMovie);
    attach(Command_ShotGridPreferences, &ShotgunWindows::ShowPreferences);
}
