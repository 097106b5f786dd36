// The program without its windows: a session, a log-in server of the test, and all that the user is told.
#pragma once

#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"
#include "tests/common/preferences/MemoryStore.h"
#include "tests/support/HeadlessSession.h"
#include "tests/support/StoredItem.h"
#include "tests/support/StubApplication.h"
#include "tests/support/TestHome.h"

#include <string>
#include <vector>

class TestProgram : public StubApplication
{
public:
    /// `wake`: for tests inside the toolkit's main loop, as GuiQueue::Start wants it.
    explicit TestProgram(int port, std::function<void()> wake = nullptr)
    {
        unsetenv("QUORVANE_LOGIN_SERVER");
        setenv("QUORVANE_LOGIN_PORT", std::to_string(port).c_str(), 1);
        GuiQueue::Start(std::move(wake));
        App().preferences.Load(store);
        App().preferences->UseTLS = false;
        App().preferences->UsingDefaultServers = false;
        App().preferences->PrimaryAlternateServer = "127.0.0.1";
        App().preferences->DisplayName = "Anna";
        SessionServices services{App().send, probe, App().temporaryDownloads};
        services.createWindow = [this](const std::shared_ptr<SessionController>&) { return &view; };
        session.Start(std::move(services));
        state = session.GetSessionState();
    }
    ~TestProgram() override { session.Quit(); }

    void AddItem(const std::string& name)
    {
        MovieListEntry item;
        item.fileName = name;
        item.hash = "#" + name;
        session.GetSessionController()->GetOperations().RegisterMovie(item);
    }
    std::string GetItems()
    {
        std::string names;
        for (const MovieIndex movie : state->playList.GetPlayList())
            names += state->playList.GetEntry(movie).fileName + " ";
        return names;
    }
    std::string TakeShown()
    {
        std::string all;
        for (const std::string& text : std::exchange(shown, {}))
            all += (all.empty() ? "" : ", ") + text;
        return all;
    }
    /// Serves the program until then, at most a minute.
    static bool WaitFor(const std::function<bool()>& condition)
    {
        return GuiQueue::RunUntil(condition, std::chrono::minutes(1));
    }

    class View : public PretendedView
    {
    public:
        explicit View(std::vector<std::string>& shown) : shown(shown) {}
        bool IsWindowShown() const override { return true; }
        void RunLoginDialog(const std::string& user) override { shown.push_back("start dialog " + user); }
        void OnReviewClosed() override { shown.push_back("session closed"); }
        void OnSessionTerminated() override { shown.push_back("session terminated"); }
        void AddMovies(const std::vector<std::string>& paths, const std::string&) override
        {
            shown.push_back("add " + paths.at(0));
        }
        void FinishAddingMovies() override
        {
            std::exchange(finishAdding, [] {})();
        }
        std::function<void()> finishAdding = [] {};
        void OpenMovieInWindow(const std::string& path, int newFrame) override
        {
            ++openings;
            PretendedView::OpenMovieInWindow(path, newFrame);
        }
        int openings = 0;
        bool OpenSessionFile(const std::string& path) override
        {
            shown.push_back("open " + path);
            return path.find("missing") == std::string::npos;
        }

    private:
        std::vector<std::string>& shown;
    };

    const TestHome home;
    MemoryStore store;
    TextProbe probe;
    View view{shown};
    SessionLife& session = App().session;
    std::shared_ptr<SessionState> state;
};
