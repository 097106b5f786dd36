#include "widgets/session/AutoSave.h"

#include "common/application/ApplicationInterface.h"
#include "common/foundations/Log.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionNotes.h"
#include "common/session/SessionState.h"
#include "widgets/session/SessionFrame.h"

AutoSave::AutoSave(SessionFrame& frame)
    : frame(frame), timer([this] { SaveIfChanged(); }), written([this] { OnWritten(); })
{
    ApplyPreferences();
}

void AutoSave::ApplyPreferences()
{
    Preferences& preferences = Preferences::GetInstance();
    if (!preferences->AutoSave)
        return timer.Stop();
    timer.Start(std::max<int>(preferences->AutoSaveInterval, 1) * 60'000);
    if (lost != 0) // perhaps the user has chosen another folder because of that
        SaveIfChanged();
}

void AutoSave::SaveIfChanged()
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    if (writer.IsRunning() || !state->NeedsSaving() || !HasItemsOrNote(*state)) // emptied: see PrepareCopy
        return;
    changes = state->CountChanges();
    const std::function<bool()> write = PrepareCopy();
    frame.GetSessionController()->GetStatusText().SetStatusText("Auto saving session...");
    const bool hasBegun = writer.Start([this, write](const std::atomic<bool>&) {
        lost = write() ? 0 : changes.all;
        written.Request();
    });
    if (hasBegun)
        return;
    LogLine("Cannot create autosave thread!");
    lost = changes.all;
    OnWritten();
}

std::function<bool()> AutoSave::PrepareCopy()
{
    const auto snapshot = std::make_shared<const SessionSnapshot>(
        frame.GetSessionController()->GetOperations().TakeSnapshotAsItIs());
    // Of a session that somebody has emptied, the last copy may be all that is left.
    if (snapshot->movies.empty() && snapshot->annotations.GetSessionMarker().text.empty())
        return [] { return true; };
    const std::shared_ptr<SessionState> saved = frame.GetSessionState();
    return [snapshot, session = std::weak_ptr(saved), key = saved->sessionKey,
            ownCopies = saved->autoSavedCopies] {
        const std::string path = Preferences::GetInstance().GetAutoSavePath(key, *ownCopies);
        const std::optional<FileVersion> written = SessionOperations::SaveSessionFromThread(path, *snapshot);
        if (!written)
            return false;
        App().unsavedWork.Set({path});
        // Whoever has opened an earlier copy has all that is in this one.
        RunLater([session, version = *written] {
            const std::shared_ptr<SessionState> state = session.lock();
            if (!state || state->IsSaved())
                App().unsavedWork.Set({});
            if (state && state->knownSessionFiles.contains(version.path))
                state->knownSessionFiles[version.path] = version;
        });
        return true;
    };
}

void AutoSave::OnWritten()
{
    if (lost == 0)
        frame.GetSessionState()->MarkWritten(changes);
    frame.GetSessionController()->GetStatusText().SetStatusText(DescribeFailure(), {128, 0, 0});
}

std::string AutoSave::DescribeFailure() const
{
    SessionState& state = *frame.GetSessionState();
    const bool isExpected = Preferences::GetInstance()->AutoSave;
    const bool isSafe = state.IsWritten({.all = lost}) || state.IsSaved();
    return isExpected && !isSafe ? "The session could not be saved automatically." : "";
}
