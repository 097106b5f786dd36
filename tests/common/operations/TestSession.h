// A session on line in the room "key@rooms", without a server: the test says what the others do.
#pragma once

#include "common/foundations/AppPaths.h"
#include "common/foundations/GuiQueue.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/OrderedMovieList.h"
#include "tests/support/HeadlessSession.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/StoredItem.h"
#include "tests/support/TestHome.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <functional>

/// Notes what it is told and asked, and answers questions as the test wants.
class RecordingView : public PretendedView
{
public:
    void OnSessionChange(SessionChange change) override { changes.push_back(change); }
    void OnFrameChanged(MovieIndex movie, int changedFrame, bool) override
    {
        calls.push_back("OnFrameChanged " + std::to_string(movie.ToNumber()) + " " +
                        std::to_string(changedFrame));
    }
    void OnReviewClosed() override { calls.push_back("OnReviewClosed"); }
    void ReloadCurrentMovie() override { calls.push_back("ReloadCurrentMovie"); }
    void DeleteMovieTextures() override { calls.push_back("DeleteMovieTextures"); }
    bool IsWindowShown() const override { return true; }
    void SetStatusMessage(const std::string& text, int, int, int) override { status = text; }
    void ShowMessage(const std::string& message, const std::string&) override { calls.push_back(message); }
    bool ChooseSearchFolder(std::string& folder) override
    {
        folder = chosenFolder;
        return !folder.empty();
    }
    LocateBehaviour AskLocateBehaviour() override { return locateBehaviour; }
    void StartLocateMoviesThread(const std::string& folder, bool) override
    {
        calls.push_back("Search " + folder);
    }

    std::string AskForMovieFile(const MovieListEntry&, std::string&) override
    {
        onQuestion();
        return chosenFile;
    }
    DifferentContent ConfirmDifferentContent(const MovieListEntry&, bool, bool mayBeNew) override
    {
        calls.push_back("ConfirmDifferentContent");
        onQuestion();
        const bool isOffered = mayBeNew || differentContent != DifferentContent::NewForEverybody;
        return isOffered ? differentContent : DifferentContent::Refused;
    }
    void ShowAddMediaFeedback(const std::vector<std::string>&,
                              const std::vector<std::string>& notAdded) override
    {
        calls.push_back("NotAdded " + (notAdded.empty() ? "" : notAdded[0]));
    }

    bool Was(const std::string& call) const { return Count(call) > 0; }
    int Count(const std::string& call) const { return std::count(calls.begin(), calls.end(), call); }

    std::vector<SessionChange> changes;
    std::vector<std::string> calls;
    std::string status, chosenFile, chosenFolder;
    DifferentContent differentContent = DifferentContent::Refused; ///< the answer
    LocateBehaviour locateBehaviour = LocateBehaviour::Cancelled;
    std::function<void()> onQuestion = [] {};
};

class TestSession : public testing::Test
{
protected:
    TestSession()
    {
        GuiQueue::Start([] {});
        items = &state.playList;
        *Preferences::GetInstance().operator->() = ApplicationPreferences();
        state.phase = SessionPhase::Live;
        state.isOwner = true;
        state.ownUserId.Set(own);
        state.AddParticipant(own);
        state.AddParticipant(ben);
        session.controller->CreateSessionWindow();
        state.currentMovieIndex = MovieIndex_Invalid;
        view.calls.clear();
    }

    ~TestSession() override { DeleteTempDirectory(); }

    /// Items of Ben, "a", "b" and so on with the hashes "#a" and so on, in the playlist from 0.
    void AddItems(int count)
    {
        std::string line = "NEW_MOVIES_V13;" + std::to_string(count),
                    order = "PLAYLIST;" + std::to_string(count);
        for (int each = 0; each < count; ++each) {
            const std::string name(1, static_cast<char>('a' + each)), number = std::to_string(each);
            line += ";" + number + "/" + number + "/\"" + name + "\"/16##" + name;
            order += ";" + number;
        }
        Say(line);
        Say(order);
        Clear();
    }
    void Say(const std::string& line, const std::string& who = "ben")
    {
        session.communication.Say(who, line);
    }
    void Clear()
    {
        session.communication.lines.clear();
        view.calls.clear();
        view.changes.clear();
    }
    /// Workers look for files and read them.
    static bool WaitFor(const std::function<bool()>& done)
    {
        return GuiQueue::RunUntil(done, std::chrono::minutes(1));
    }
    static void RunQueue() ///< what was put off until the event loop runs again
    {
        while (GuiQueue::RunNext()) {
        }
    }
    /// The lock lasts to the end of the full expression: workers read the item, too.
    MovieListEntry& Item(MovieIndex movie, const PlaylistLockHandle& = items->GetLock())
    {
        return StoredItem(state.playList, movie);
    }
    std::vector<std::string>& Sent() { return session.communication.lines; }

    static inline const OrderedMovieList* items = nullptr; ///< of the running case
    const TestHome home;
    HeadlessSession<RecordingCommunication, RecordingView> session{"key@rooms"};
    SessionController& controller = *session.controller;
    SessionOperations& operations = controller.GetOperations();
    SessionState& state = *controller.GetState();
    RecordingView& view = session.view;
    const std::string own = "key@rooms/me", ben = "key@rooms/ben";
};
