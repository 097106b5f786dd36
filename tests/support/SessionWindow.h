// The session window with a whole session behind it, on line without a server: what this client says is kept,
// and the test says what the others do.
#pragma once

#include "common/application/ApplicationInterface.h"
#include "common/foundations/Files.h"
#include "common/foundations/TemporaryDownloads.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/SessionSender.h"
#include "common/session/IMediaProbe.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/StoredItem.h"
#include "tests/support/StubApplication.h"
#include "tests/support/TestHome.h"
#include "tests/support/Windows.h"
#include "widgets/media/MakeMedia.h"
#include "widgets/media/MediaBase.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/session/SessionFrame.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <wx/uiaction.h>

#include <algorithm>
#include <string>
#include <vector>

class FilmProbe : public IMediaProbe
{
public:
    bool Probe(const std::string& path, MovieListEntry& item) override
    {
        onProbe();
        for (const MediaKind kind : {MediaKind_ImageSequence, MediaKind_Image, MediaKind_Movie})
            if (MakeMedia(kind, false, false, {})->Probe(path, item)) {
                item.mediaKind = kind;
                return true;
            }
        return false;
    }

    std::function<void()> onProbe = [] {};
};

class SessionWindow : public testing::Test, public IClientCommunicationCallback
{
protected:
    SessionWindow()
    {
        *Preferences::GetInstance().operator->() = ApplicationPreferences();
        Preferences::GetInstance()->UseClassicInterface = true; // with the transport bar
        application.busyBoxWaits = false;
        SessionServices services{sender, probe, temporaryDownloads};
        services.createWindow = CreateSessionFrame;
        controller = SessionController::Create("key@rooms", std::move(services));
        SessionState& state = *controller->GetState();
        state.phase = SessionPhase::Live;
        state.isOwner = true;
        state.ownUserId.Set("key@rooms/me");
        state.participants["key@rooms/me"] = {"key@rooms/me", "Me"};
        controller->CreateSessionWindow();
        frame = SessionFrame::instance;
        frame->Hide();
        ShowWindow(*frame);
    }
    ~SessionWindow() override
    {
        controller->GetOperations().ForgetAwaitedItems(); // as at the end of each session
        frame->Destroy();
        WaitFor([] { return !SessionFrame::instance; });
    }

    std::shared_ptr<SessionState> GetSessionState(const std::string&) override
    {
        return controller->GetState();
    }
    void StartLoginThread() override {}

    /// The film joins the session with that number, and is shown when it is the first.
    void AddFilm(MovieIndex movie, const std::string& path)
    {
        SessionState& state = *controller->GetState();
        state.playList.AddRemoteMovies(
            {{-1, GetFileNameFromPath(path), "hash" + std::to_string(movie.ToNumber()), movie}});
        MovieListEntry& entry = StoredItem(state.playList, movie);
        entry.SetFullPath(path);
        ASSERT_TRUE(probe.Probe(path, entry));
        std::vector<MovieIndex> order = state.playList.GetPlayList();
        if (std::find(order.begin(), order.end(), movie) == order.end())
            order.push_back(movie);
        state.playList.SetPlayList(order);
        if (state.currentMovieIndex == MovieIndex_Invalid)
            controller->SelectMovieAtFrame(movie, 0);
        communication.lines.clear();
    }

    /// What was said since the last call, but for what goes out by itself.
    std::vector<std::string> TakeLines() { return std::exchange(communication.lines, {}); }
    wxWindow* FindWindowByLabel(const wxString& label) { return wxWindow::FindWindowByLabel(label, frame); }
    static std::string Demo(const std::string& name)
    {
        return std::string(BUILD_FOLDER "/share/quorvane/") + name;
    }

    const TestHome home; // the end of the session writes into it, too
    StubApplication application;
    RecordingCommunication communication{*this};
    SessionSender sender{communication};
    FilmProbe probe;
    TemporaryDownloads temporaryDownloads;
    std::shared_ptr<SessionController> controller;
    SessionFrame* frame = nullptr;
};
