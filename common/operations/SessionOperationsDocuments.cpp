// Session files: opened into the session, saved from a snapshot of it.
#include "common/documents/SessionFile.h"
#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"
#include "common/transfer/S3Account.h"

namespace
{
/// A name that no file has.
std::string NewNoteThumbnailPath()
{
    std::string path;
    do
        path = JoinPath(GetTempDirectory(),
                        FormatText("notethumb_%u_%u.png", RandomNumber(9999), RandomNumber(9999)));
    while (FileExists(path));
    return path;
}

void ApplyStereo(SessionState& state, const SessionFileContent::Stereo& stereo)
{
    Preferences& preferences = Preferences::GetInstance();
    state.view->stereoEnabled = stereo.enabled;
    if (stereo.outputLayout)
        preferences->StereoOutputType = *stereo.outputLayout;
    if (stereo.inputLayout)
        preferences->StereoInputType = *stereo.inputLayout;
    if (stereo.aspectRatio)
        preferences->StereoAspectRatio = *stereo.aspectRatio;
    if (stereo.eyes)
        state.view->stereo.eyes = *stereo.eyes;
    if (stereo.separation) {
        state.view->stereo.overlayConvergence = stereo.separation->annotation;
        state.view->stereo.imageConvergence = stereo.separation->image;
    }
}

/// A session file has neither secrets nor a tracker's addresses that have run out: the account gets what this
/// user has of them.
void CompleteAccount(AddMovieOptions& options, bool isOnline)
{
    Preferences& preferences = Preferences::GetInstance();
    if (options.shotgunSource.empty())
        options.shotgunSource = std::string(preferences->ShotgunUrl);
    if (!options.transferAccount)
        return;
    FileTransferAccount& account = *options.transferAccount;
    if (auto* const s3 = dynamic_cast<S3Account*>(&account);
        s3 && !s3->bucket.empty() && !s3->keyId.empty()) {
        std::string keyId = s3->keyId;
        preferences.credentials.passwords.GetWithUser(s3->bucket, keyId, s3->secretAccessKey);
    }
    const bool isShotgun = options.shotgunVersionId != -1;
    const std::string scheme = StringToLower(account.url.scheme);
    if ((!isShotgun && options.ftrackAssetVersionId.empty()) ||
        (scheme != "http" && scheme != "https" && scheme != "ss"))
        return;
    account.savedUrl = account.url;
    account.url = URL();
    if (isOnline)
        account.encryptFiles =
            isShotgun ? preferences->ShotgunEncryptAtRest : preferences->ftrackEncryptAtRest;
    options.hash.clear();
}
} // namespace

int SessionOperations::OpenSessionFile(Text path)
{
    const std::optional<std::string> document = ReadWholeFile(path);
    if (!document)
        return SessionFileContent::NoSessionFile;
    const bool hadUnsavedWork = !State().saved && State().NeedsSaving();
    const std::string author = State().ownUserId.Copy();
    const SessionFileReader reader{
        author, [this](const std::string& id) { return State().FindDisplayEntry(id) != nullptr; },
        NewNoteThumbnailPath};
    SessionFileContent content = reader.Read(*document);
    if (content.result == SessionFileContent::NoSessionFile)
        return content.result;

    if (content.userData)
        SetSessionUserData(*content.userData);
    for (const std::string& group : content.groups)
        AddPlaylistGroup(group);
    for (const SessionFileContent::OrderedGroup& group : content.orderedGroups)
        SetOrderedGroup(group.name, group.fileMovieIndexes);
    if (content.notes)
        State().GetDisplayStore()->AppendSessionNote(FrameMarker(author, *content.notes, "LabelSession"));
    State().chatText += content.chat;
    if (content.stereo) {
        ApplyStereo(State(), *content.stereo);
        if (content.stereo->separation)
            Sender().SendStereoDisplaySettingsV16(Room(), State().view.Copy().stereo);
    }
    for (SessionFileContent::Item& item : content.items) {
        CompleteAccount(item.options, !State().isOffline);
        for (const std::string& group : item.groups)
            AddPlaylistGroup(group);
        AddMovies(item.path, item.options, item.groups);
    }
    if (content.result > 0 && !hadUnsavedWork)
        State().saved = true;
    return content.result;
}

SessionSnapshot SessionOperations::TakeSnapshot(bool forSaving)
{
    Preferences& preferences = Preferences::GetInstance();
    const ViewState view = State().view.Copy();
    SessionSnapshot::Stereo stereo;
    stereo.enabled = view.stereoEnabled;
    stereo.outputLayout = preferences->StereoOutputType;
    stereo.inputLayout = preferences->StereoInputType;
    stereo.aspectRatio = preferences->StereoAspectRatio;
    stereo.settings = view.stereo;
    return State().TakeSnapshot(stereo, forSaving);
}

bool SessionOperations::SaveSession(Text path)
{
    const SessionSnapshot snapshot = TakeSnapshot(true);
    if (!SaveSessionFromThread(path, snapshot)) {
        State().SaveFailed();
        return false;
    }
    State().saved = true;
    const std::vector<UserScript>& scripts = Preferences::GetInstance().userScripts;
    if (!scripts.empty()) {
        const std::string document = WriteSessionXml(snapshot, false);
        RunUserScriptsForTriggerEvent(SavedSessionEvent, &document);
    }
    return true;
}

bool SessionOperations::SaveSessionFromThread(Text path, const SessionSnapshot& snapshot)
{
    return WriteWholeFile(path, WriteSessionXml(snapshot));
}
