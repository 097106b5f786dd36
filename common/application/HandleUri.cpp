#include "common/application/HandleUri.h"

#include "common/application/ApplicationInterface.h"
#include "common/application/IApplication.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Text.h"
#include "common/foundations/URL.h"
#include "common/media/MediaFiles.h"
#include "common/operations/ISessionPrompts.h"
#include "common/operations/ISessionView.h"
#include "common/operations/ITrackerMedia.h"
#include "common/operations/Rights.h"
#include "common/operations/ScriptRunner.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/session/SessionNotes.h"
#include "common/session/SessionState.h"

namespace
{

/// The parts of an address behind its command.
struct Request {
    std::string word;  ///< the last part of the path
    std::string query; ///< as written
    std::map<std::string, std::string> values;

    bool Has(const std::string& name) const { return values.contains(name); }
    std::string Get(const std::string& name) const { return Has(name) ? values.at(name) : ""; }
};

SessionController& Controller()
{
    return *App().session.GetSessionController();
}

void OpenIn(Tracker kind, const std::string& what, const std::vector<std::string>& ids)
{
    for (ITrackerMedia* tracker : Controller().GetServices().trackers)
        if (tracker->GetTracker() == kind)
            tracker->Open(what, ids);
}

bool OpenFromShotGrid(const Request& request)
{
    if (!CheckMayAddMedia(Controller()))
        return true;
    const bool isPlaylist = request.Get("entity_type") == "Playlist";
    // A menu of ShotGrid's names everything on its page as "ids", and beside it what the user has selected.
    std::vector<std::string> ids = SplitStringOnAny(request.Get("selected_ids"), ",");
    if (ids.empty())
        ids = SplitStringOnAny(request.Get("ids"), ",");
    if (isPlaylist)
        ids.insert(ids.begin(), request.Get("project_id"));
    OpenIn(Tracker::ShotGrid, isPlaylist ? "Playlist" : "Version", ids);
    return true;
}

bool RunScript(const Request& request, const std::string& uri)
{
    const std::string name = ToValidUtf8(UrlDecode(request.word));
    if (name == "Open from Shotgun")
        return OpenFromShotGrid(request);
    if (!ScriptRunner(Controller()).RunUserScriptForURL(name, uri))
        Controller().GetView().Prompts().ReportMissingScript(name);
    return true;
}

bool IsEmptySession(SessionState& state)
{
    return !HasItemsOrNote(state) && state.playList.GetGroups().empty() && state.userData.empty();
}

/// The link may be anybody's, and so may the account that gets the session.
bool MayLogIn(const std::string& user)
{
    return IsEmptySession(*Controller().GetState()) ||
           App().application->Ask("A link wants to log in as \"" + ToValidUtf8(user) +
                                      "\". The open session, with its file names and drawings, will be "
                                      "shared with that account.",
                                  "Do you want to log in?", "Log In", "Cancel") == IApplication::FirstButton;
}

bool EnterSession(const Request& request)
{
    SessionLife& session = App().session;
    const std::shared_ptr<SessionState> state = session.GetSessionState();
    if (session.IsLoggedIn() && (state->IsRoomOpen() || request.word == "new"))
        return true;
    if (request.word != "new") {
        // Any web page can have such a link: it must not cost the user their work.
        if (!App().application->AskToReplaceSession())
            return true;
        if (session.IsLoggedIn())
            session.LeaveSession(true); // which was closed: often the link is to the next one
        session.JoinByTypedKey(UrlDecode(request.word));
    } else if (!request.Has("password")) {
        // Later, so that the next address does not wait for the dialog.
        RunLater([user = request.Get("username")] { Controller().GetView().RunLoginDialog(user); });
    } else if (request.Has("username") && MayLogIn(request.Get("username"))) {
        session.LogIn(request.Get("username"), request.Get("password"));
    }
    return true;
}

bool AddFtrackVersions(const Request& request)
{
    const std::vector<std::string> parts = SplitStringOnAny(request.query, "=");
    if (request.word != "addVersion" || parts.size() != 2 || parts[0] != "assetVersionList")
        return false;
    if (CheckMayAddMedia(Controller()))
        OpenIn(Tracker::Ftrack, "Version", SplitStringOnAny(UrlDecode(parts[1]), ","));
    return true;
}

/// The link may come from whoever waits in the session for what the file tells.
bool MayShareFile(const std::string& name)
{
    return App().session.IsOffline() ||
           App().application->Ask("A link wants to open the session file \"" + ToValidUtf8(name) +
                                      "\". Everybody in this session will get its playlist and drawings.",
                                  "Do you want to share this file?", "Open",
                                  "Cancel") == IApplication::FirstButton;
}

bool OpenFile(const Request& request)
{
    SessionState& state = *Controller().GetState();
    if (request.word != "merge" && request.word != "replace")
        return false;
    const auto mayOpen = [&] {
        return (request.word == "merge" || IsEmptySession(state)) && CheckMayAddMedia(Controller());
    };
    const std::string path = request.Get("path"), name = SessionNameFromPath(path);
    if (!mayOpen() || !MayShareFile(name) || !mayOpen()) // the session has gone on beside the question
        return true;
    // Also a session from which everything was removed, for the next client's.
    const bool replaces = request.word == "replace" || (!HasItemsOrNote(state) && state.HasLostSavedItems());
    const bool takesName = replaces || state.subject.empty() || state.subject == "Untitled";
    // The file does not become the session's own: the next Save must not overwrite it.
    const SessionFileResult result = Controller().GetOperations().OpenSessionFile(path);
    if (IsReadWhole(result) && replaces)
        state.sessionFilePath.clear(); // nor the file of the session that it replaces
    if (IsReadWhole(result) && takesName && state.subject != name)
        Controller().GetOperations().SetSessionSubject(name);
    if (IsReadWhole(result))
        Controller().GetView().EndLoginDialog(ISessionView::LoginEnd::SessionOpened);
    else
        Controller().GetStatusText().SetStatusText("The session file of the link could not be read.",
                                                   {128, 0, 0});
    Controller().GetView().OnSessionChange(SessionChange::Everything);
    return true;
}

} // namespace

bool HandleUri(const std::string& uri)
{
    const URL url(uri);
    if (url.scheme != "quorvane" || url.host.empty() || !Controller().GetState()->IsSessionActive())
        return false;
    const auto [word, query] = URL::GetLastPathSegmentAndQuery(uri);
    const Request request{word, query, url.GetQueryParameters()};
    if (url.GetPath().size() < 2 || word.empty())
        return false;
    Controller().GetOperations().AddOpenedItems(); // until then a session may seem empty
    if (url.host == "script")
        return RunScript(request, uri);
    if (url.host == "session")
        return EnterSession(request);
    if (url.host == "ftrack")
        return AddFtrackVersions(request);
    return url.host == "file" && OpenFile(request);
}
