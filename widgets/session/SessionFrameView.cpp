// What the session has its window show. Most of it goes on to the panels and to the movie window.
#include "common/annotations/DisplayStore.h"
#include "common/application/ApplicationInterface.h"
#include "common/application/IApplication.h"
#include "common/foundations/Text.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/ShownFrames.h"
#include "common/operations/StatusTextOperations.h"
#include "common/protocol/OfflineRoom.h"
#include "common/session/ItemName.h"
#include "common/session/SessionState.h"
#include "common/session/TransferStatusText.h"
#include "common/transfer/FileTransferAccount.h"
#include "common/transfer/IDataStream.h"
#include "common/transfer/SafeStreamAccount.h"
#include "widgets/controls/PictureCache.h"
#include "widgets/media/MediaBase.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/session/AutoSave.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/MovieBackgroundPanel.h"
#include "widgets/session/MoviePlayer.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/session/SessionTimers.h"
#include "widgets/session/SidePanel.h"
#include "widgets/session/StatusBar.h"
#include "widgets/session/Thumbnails.h"
#include "widgets/session/TransportBar.h"
#include "widgets/session/View360Question.h"
#include "widgets/session/WidgetsSessionState.h"

#include <algorithm>

// -- The whole window ---------------------------------------------------------------------------------------

void SessionFrame::RequestUserInterfaceUpdate()
{
    timers->RequestUpdate();
}

void SessionFrame::SetStatusMessage(const std::string& text, int red, int green, int blue)
{
    statusBar->SetMessage(text, wxColour(red, green, blue));
}

ISessionPrompts& SessionFrame::Prompts()
{
    return *widgetsSessionState;
}

IBusyBox& SessionFrame::BusyBox()
{
    return App().application->BusyBox();
}

// -- What stands in place of a picture ----------------------------------------------------------------------

namespace
{

struct BackgroundTexts {
    std::string first, second;
    bool mayLocate = false;
};

BackgroundTexts DescribeEmptySession(const SessionState& state, const std::string& key)
{
    // While a log-in is tried there is no room yet.
    if (!state.HasKeyForGuests() || IsOfflineRoom(state.roomAddress))
        return {"Offline Session", "Use the 'Go Online' button to receive a session key.\n"
                                   "To work alone, add media via the playlist or by\n"
                                   "dragging files onto this window."};
    const bool isOpen = state.IsRoomOpen();
    const std::string keyText =
        isOpen ? "Your session key is " + StringToUpper(key) : "This session is closed.";
    if (isOpen && !state.IsSessionActive()) // over a slow line its media may be on the way for minutes
        return {keyText, "Awaiting Session Information..."};
    if (state.IsSessionActive() &&
        state.playList.GetPlayListSize() > 0) // the item that was shown has been removed
        return {keyText, "Double-click a media file in the playlist to show it."};
    if (!isOpen)
        return {keyText};
    return {keyText, state.IsGuest() ? "You are a guest in this review. There is currently no media in\n"
                                       "this review. You can add media either via the playlist\n"
                                       "or by dragging files onto this window."
                                     : "Give this key to whomever you would like to join the session.\n"
                                       "If you require the session key later, it is available at the\n"
                                       "top-left of this window."};
}

BackgroundTexts DescribeDownload(const IDataStream& stream)
{
    const auto total = static_cast<double>(stream.GetTotalBytes());
    if (total <= 0)
        return {"This media file is downloading"};
    const double part = static_cast<double>(stream.GetTransferredBytes()) / total;
    return {FormatText("This media file is downloading: %0.2f%%", 100 * part)};
}

BackgroundTexts DescribeMissingMedia(const MovieListEntry& entry, const OrderedMovieList& playList,
                                     bool isLive)
{
    const bool hasAddress = !entry.transferAccount->url.IsEmpty();
    const bool canBeFound = !entry.hash.empty() || hasAddress || entry.adoptFileHash;
    if (!isLive || !canBeFound || entry.IsRefFile())
        return {"This media file is missing."};
    const std::shared_ptr<IDataStream>& stream = entry.transferStream;
    if (stream && stream->IsWatermarking())
        return {"This file is being watermarked",
                DescribeWatermarking(stream->GetStatus(entry.transferFileIndex))};
    if (SessionOperations::IsTransferRunning(entry))
        return DescribeDownload(*stream);
    const auto* const service = dynamic_cast<const SafeStreamAccount*>(entry.transferAccount.get());
    if (service && service->processing)
        return {"Waiting for transfer to SafeStream."};
    if (!HasVisibleText(entry.fileName))
        return {"This media file is missing."};
    const bool wasHere =
        !entry.missingFilePath.empty() && !entry.copy.hash.empty(); // it may be being rendered
    return {"This media file is missing.",
            (wasHere ? "It opens by itself as soon as it is whole in its place again.\n" : "") +
                ("Click here to locate " + entry.fileName + GetFolderToTellApart(playList, entry) + "."),
            true};
}

} // namespace

void SessionFrame::ShowBackgroundTexts()
{
    const std::shared_ptr<SessionState> state = GetSessionState();
    BackgroundTexts texts;
    const SessionMedia& media = GetSessionController()->GetMedia();
    if (HasCurrentMovie() && !media.IsAwaited()) {
        const MovieIndex missing = media.GetMovieToLocate();
        const MovieListEntry entry = state->playList.GetEntry(missing);
        texts = DescribeMissingMedia(entry, state->playList, IsLive());
        if (texts.second.empty() && missing != state->currentMovieIndex)
            texts.second = entry.fileName +
                           GetFolderToTellApart(state->playList,
                                                entry); // nothing else tells which film the sequence lacks
    } else if (HasCurrentMovie() && movieWindow->GetMediaHolder().IsDiskAwaited()) {
        texts = {"The disk with this media file does not answer.",
                 "It opens by itself as soon as the disk does."};
    } else if (!HasCurrentMovie()) {
        texts = DescribeEmptySession(*state, SessionKey());
    }
    std::function<void()> clicked;
    if (texts.mayLocate)
        clicked = [this] { mediaWork->LocateCurrentMedia(); };
    backgroundPanel->SetText(texts.first, texts.second, std::move(clicked));
}

// -- Changes that concern a part of the window --------------------------------------------------------------

void SessionFrame::OnSessionChange(SessionChange change)
{
    ShowChange(change);
    ForEachPanel([change](ISessionPanel& panel) { panel.OnSessionChange(change); });
}

/// What the window itself shows of the session; the panels come after it.
void SessionFrame::ShowChange(SessionChange change)
{
    const std::shared_ptr<SessionController> controller = GetSessionController();
    switch (change) {
    case SessionChange::Everything:
        return ShowEverything();
    case SessionChange::Item:
        return RequestUserInterfaceUpdate();
    case SessionChange::View:
        RedrawMovie();
        return RequestUserInterfaceUpdate();
    case SessionChange::Playlist:
        sidePanel->RequestRefresh();
        if (!IsMediaOpen())
            ShowBackgroundTexts(); // they tell where the file comes from
        return;
    case SessionChange::Frame:
        return transportBar->UpdateTimeline();
    case SessionChange::Drawings:
        RedrawMovie();
        transportBar->UpdateMarks();
        return controller->GetStatusText().RefreshStatusText();
    case SessionChange::Colours:
        return movieWindow->UpdateColourLuts();
    case SessionChange::Aspect:
        movieWindow->UpdateAspectScale();
        return UpdateUserInterface();
    case SessionChange::PlayRange:
        return ApplyPlayRange();
    case SessionChange::Handles:
        if (controller->GetMedia().IsCurrentMovieRefFile())
            player->ReloadCurrentMovie();
        return RedrawMovie();
    case SessionChange::Picture:
    case SessionChange::Mask:
    case SessionChange::Stereo:
        return RedrawMovie();
    case SessionChange::Participants:
        movieWindow->UpdateParticipants();
        return statusBar->UpdateControls();
    case SessionChange::TimeDisplay:
        RedrawMovie();
        return transportBar->UpdateTimeline();
    case SessionChange::Chat:
    case SessionChange::NoteThumbnails:
        return; // only panels show them
    }
}

void SessionFrame::ShowEverything()
{
    if (!IsLive())
        StartEncryptedMediaExpiry();
    UpdateTitle();
    ShowPicture();
    view360Question->Update();
    movieWindow->UpdateParticipants();
    transportBar->UpdateControls();
    statusBar->UpdateControls();
    RedrawMovie();
    sidePanel->RequestRefresh();
    GetSessionController()->GetStatusText().RefreshStatusText();
}

void SessionFrame::ApplyPlayRange()
{
    if (!HasCurrentMovie())
        return;
    const std::shared_ptr<SessionState> state = GetSessionState();
    const MovieListEntry entry = state->playList.GetEntry(state->currentMovieIndex);
    movieWindow->GetMediaHolder().SetFrameRange(entry.GetFirstPlayFrame(), entry.GetLastPlayFrame());
    UpdateUserInterface();
}

void SessionFrame::OnFrameChanged(MovieIndex movie, int frame, bool refreshNotes)
{
    RedrawMovie(); // other frames are seen too: as ghosts, as marks on the timeline
    const std::vector<FrameIdentifier> shown = GetShownFrames(*GetSessionController());
    if (std::ranges::find(shown, FrameIdentifier{movie, frame}) == shown.end())
        return;
    player->RequestNoteThumbnails();
    if (refreshNotes)
        OnSessionChange(SessionChange::Drawings);
}

void SessionFrame::UpdateNoteThumbnails()
{
    player->TakeNoteThumbnailsRequest();
    if (WriteNoteThumbnails(*this, WhichThumbnails::All))
        OnSessionChange(SessionChange::NoteThumbnails);
}

void SessionFrame::FinishNoteThumbnails()
{
    const bool isChanged = player->TakeNoteThumbnailsRequest();
    if (WriteNoteThumbnails(*this, isChanged ? WhichThumbnails::All : WhichThumbnails::AllButOfFormerMedia))
        OnSessionChange(SessionChange::NoteThumbnails);
}

void SessionFrame::OnMovieRemoved(MovieIndex movie)
{
    const std::shared_ptr<SessionState> state = GetSessionState();
    if (state->playList.IsMovieIndexValid(movie))
        thumbnails->Remove(state->playList.GetEntry(movie).thumbnailPath);
}

void SessionFrame::OnEncryptedMediaWithdrawn()
{
    thumbnails->PurgeEncrypted();
    OnSessionChange(SessionChange::Playlist);
    OnSessionChange(SessionChange::Everything);
}

// -- Questions about the picture ----------------------------------------------------------------------------

int SessionFrame::GetCurrentFrame() const
{
    return movieWindow->IsMediaOpen() ? movieWindow->GetCurrentFrame() : 0;
}

int SessionFrame::GetFrameCount() const
{
    return movieWindow->IsMediaOpen() ? movieWindow->GetFrameCount() : 0;
}

float SessionFrame::GetPlaybackSpeed() const
{
    return movieWindow->IsMediaOpen() ? movieWindow->GetPlaybackSpeed() : 0;
}

bool SessionFrame::IsMediaOpen() const
{
    return movieWindow->IsMediaOpen();
}

std::string SessionFrame::DescribeTrouble() const
{
    const std::string colours = movieWindow->DescribeMissingColours();
    return colours.empty() ? autoSave->DescribeFailure() : colours;
}

bool SessionFrame::HasSecondaryMedia() const
{
    return movieWindow->GetMediaHolder().GetMedia(1) != nullptr;
}

bool SessionFrame::IsLooping() const
{
    return movieWindow->IsLooping();
}

void SessionFrame::SetLooping(bool looping)
{
    movieWindow->SetLooping(looping);
    transportBar->UpdateLoopButton();
    RedrawMovie();
}

void SessionFrame::RedrawMovie()
{
    movieWindow->RefreshIfPaused();
}

// -- What buttons and keys do -------------------------------------------------------------------------------

void SessionFrame::ApplyVolume()
{
    transportBar->ApplyVolume();
    RedrawMovie();
}

void SessionFrame::TogglePlaylistView()
{
    const PlaylistView preferred = Preferences::GetInstance()->PreferredPlaylistView;
    if (GetSessionState()->view->fullScreen)
        ToggleSidePanel();
    else
        RunCommand(preferred == PlaylistView_MediaManager ? Command_ViewPlaylist
                                                          : Command_ViewMinimalPlaylist);
}

void SessionFrame::ToggleFullScreen()
{
    const std::shared_ptr<SessionState> state = GetSessionState();
    const bool on = !state->view->fullScreen;
    if (on && !HasCurrentMovie())
        return;
    state->view->fullScreen = on;
    ApplyLayout();
    UpdateUserInterface();
}

void SessionFrame::CycleTimeDisplay()
{
    GetSessionController()->CycleTimeDisplayMode();
    OnSessionChange(SessionChange::TimeDisplay);
}

// -- Parts that are classes of their own --------------------------------------------------------------------

IMoviePlayer& SessionFrame::Player()
{
    return *player;
}

void SessionFrame::AddMovies(const std::vector<std::string>& paths, const std::string& group)
{
    mediaWork->Add(paths, group);
}

void SessionFrame::FinishAddingMovies()
{
    mediaWork->Finish();
}

void SessionFrame::StartLocateMoviesThread(const std::string& folder, bool showResult)
{
    mediaWork->LocateInFolder(folder, showResult);
}

// -- What the movie window tells ----------------------------------------------------------------------------

void SessionFrame::OnFrameShown()
{
    if (WriteNoteThumbnails(*this, WhichThumbnails::Missing))
        OnSessionChange(SessionChange::NoteThumbnails);
    OnSessionChange(SessionChange::Frame);
}

void SessionFrame::OnMediaOpened()
{
    UpdateTimeline();
}

void SessionFrame::OnViewChanged()
{
    RequestUserInterfaceUpdate();
}

void SessionFrame::OnPlaybackEnded(int frame)
{
    GetSessionController()->GetOperations().EndPlayback(frame);
}

void SessionFrame::ShowMessage(const std::string& message, const std::string& header)
{
    widgetsSessionState->ShowMessage(message, header);
}
