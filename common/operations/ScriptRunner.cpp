#include "common/operations/ScriptRunner.h"

#include "common/documents/SessionFile.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/operations/FrameSaving.h"
#include "common/operations/ISessionView.h"
#include "common/operations/NotesExport.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/scripts/ScriptRun.h"
#include "common/scripts/UserScriptDebugLog.h"
#include "common/session/SessionState.h"

#include <algorithm>
#include <ctime>
#include <iterator>
#include <memory>
#include <set>
#include <utility>

namespace
{

/// Copies, since the user may edit the list while one of them runs.
template <class Test> std::vector<UserScript> SelectScripts(Test test)
{
    std::vector<UserScript> selected;
    std::ranges::copy_if(Preferences::GetInstance().userScripts, std::back_inserter(selected), test);
    return selected;
}

bool IsTriggeredBy(const UserScript& script, TriggerEvent event)
{
    return script.IsTriggerEventEnabled() && script.GetTriggerEvent() == event;
}

/// The scripts of one run share what is prepared, so the one that asks for most decides.
MediaScope GetLargestScope(const std::vector<UserScript>& scripts, MediaScope (UserScript::*get)() const)
{
    return (std::ranges::max(scripts, {}, get).*get)();
}

} // namespace

void ScriptRunner::RunUserScriptsForTriggerEvent(TriggerEvent event, const std::string* sessionXml)
{
    if (!CHECK_THAT(event != UserTriggeredEvent))
        return;
    const auto scope = DebugLogScope::EventTriggeredScope(event);
    RunUserScriptsForEvent(
        SelectScripts([event](const UserScript& script) { return IsTriggeredBy(script, event); }),
        Start::ByItself, sessionXml);
}

void ScriptRunner::RunUserScriptsLater(TriggerEvent event)
{
    RunLater([event, session = controller.weak_from_this()] {
        if (const std::shared_ptr<SessionController> open = session.lock())
            ScriptRunner(*open).RunUserScriptsForTriggerEvent(event);
    });
}

void ScriptRunner::RunUserScriptFromMenu(const UserScript& script)
{
    const auto scope = DebugLogScope::MenuScriptScope();
    if (controller.GetState()->IsSessionActive())
        RunUserScriptsForEvent({script}, Start::ByUser);
}

bool ScriptRunner::RunUserScriptForURL(const std::string& name, const std::string& url)
{
    const auto scope = DebugLogScope::HandlingURLScope(url);
    const std::vector<UserScript> named = SelectScripts(
        [&](const UserScript& script) { return StringToLower(script.GetName()) == StringToLower(name); });
    if (named.empty()) {
        UserScriptDebugLog::GetInstance().Log("No matching scripts found.");
        return false;
    }
    if (named.size() > 1)
        UserScriptDebugLog::GetInstance().Log("Multiple matching scripts found; only running first one.");
    RunUserScriptsForEvent({named.front()}, Start::ByUser, nullptr, &url);
    return true;
}

void ScriptRunner::RunDuePeriodicUserScripts()
{
    // The minutes go on while the user waits for a blocking script, which must not be started again by them.
    static bool isRunning = false;
    if (std::exchange(isRunning, true))
        return;
    const std::shared_ptr<void> ended(nullptr, [](void*) { isRunning = false; });

    SessionState& state = *controller.GetState();
    const std::vector<UserScript> due = SelectScripts([](const UserScript& script) {
        // Half a minute early is nearer than half a minute late: this is asked once a minute.
        return IsTriggeredBy(script, PeriodicEvent) &&
               std::time(nullptr) - script.GetLastRunTime() >= script.GetPeriodicTime() * 60 - 30;
    });
    for (const UserScript& script : due) {
        if (!state.IsSessionActive() || state.playList.GetPlayListSize() == 0)
            return;
        RunUserScriptsForEvent({script}, Start::ByItself);
        for (UserScript& listed : Preferences::GetInstance().userScripts)
            if (listed == script)
                listed.StampLastRunTime();
    }
}

void ScriptRunner::RunUserScriptsForEvent(const std::vector<UserScript>& scripts, Start start,
                                          const std::string* sessionXml, const std::string* url)
{
    if (scripts.empty())
        return;
    const std::optional<std::string> pdfPath = SaveFramesAndPdf(scripts, start == Start::ByUser);
    if (!pdfPath)
        return;
    ScriptRun run;
    run.pdfPath = *pdfPath;
    const SessionState& state = *controller.GetState();
    run.saveFolder = state.exportFolder;
    run.sessionKey = state.sessionKey;
    run.session = state.IsOffline() ? ScriptRun::Session::Offline : ScriptRun::Session::Online;
    if (const auto self = state.participants.find(state.ownUserId.Copy()); self != state.participants.end())
        run.user = self->second.displayName;
    if (Preferences::GetInstance()->SaveFormat == FrameFormat_Png)
        run.saveFormat = ScriptRun::PictureFormat::Png;
    if (url)
        run.url = *url;
    run.sessionXml = sessionXml ? *sessionXml : PrepareSessionXml(scripts, start);
    const std::string failure = RunUserScripts(scripts, run, controller.GetView().BusyBox());
    if (start == Start::ByUser && !failure.empty())
        controller.GetStatusText().SetStatusText(failure, {128, 0, 0});
}

/// The path of the PDF; empty when there is none. Nothing when the user does not want to wait for it.
std::optional<std::string> ScriptRunner::SaveFramesAndPdf(const std::vector<UserScript>& scripts, bool mayAsk)
{
    const MediaScope frames = GetLargestScope(scripts, &UserScript::GetSaveFramesScope);
    const bool wantsPdf = std::ranges::any_of(scripts, &UserScript::IncludesPDF);
    const auto scope = DebugLogScope::SavingFramesScope(frames);
    if (mayAsk && (frames == AllMediaFilesScope || wantsPdf) && !controller.GetOperations().AwaitItems())
        return {};
    SavedFrames saved;
    if (frames == CurrentMediaFileScope)
        saved = FrameSaving(controller).SaveAllAnnotatedFramesOnCurrentFile(false);
    else if (frames == AllMediaFilesScope)
        saved = FrameSaving(controller).SaveAllAnnotatedFramesInPlaylist(mayAsk);
    return wantsPdf ? ExportPdfForScripts(controller, saved, mayAsk) : std::string();
}

/// A script that starts by itself must not hold the window for a session file on a slow disk.
std::string ScriptRunner::PrepareSessionXml(const std::vector<UserScript>& scripts, Start start)
{
    const MediaScope drawings = GetLargestScope(scripts, &UserScript::GetDrawingsScope);
    const auto scope = DebugLogScope::PreparingSessionXMLScope(drawings);
    SessionOperations& operations = controller.GetOperations();
    const SessionSnapshot snapshot =
        start == Start::ByUser ? operations.TakeSnapshot() : operations.TakeSnapshotAsItIs();
    std::set<MovieIndex> withoutDrawings;
    if (drawings != AllMediaFilesScope)
        for (const MovieListEntry& movie : snapshot.movies)
            withoutDrawings.insert(movie.movieIndex);
    if (drawings == CurrentMediaFileScope)
        withoutDrawings.erase(controller.GetState()->currentMovieIndex);
    return WriteSessionXml(snapshot, false, withoutDrawings);
}
