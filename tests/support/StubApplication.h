/*
 * Stands in for the application, its busy box and the session manager's view in tests without
 * windows. What would be shown goes as text into one list, to which the manager stub holds a
 * reference, so a test can check the order across both. Answers come from public fields that a
 * test fills in beforehand. The constructor enters the object as App().application and the
 * destructor takes it out again. The busy box counts its open levels and runs posted work until
 * Close, Abort or a connection failure lowers that count.
 */
#pragma once

#include "common/application/ApplicationInterface.h"
#include "common/application/IApplication.h"
#include "common/application/ISessionManagerView.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/IBusyBox.h"
#include "common/session/SessionNotes.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

/// Notes the messages that it is to show.
class StubSessionManager : public ISessionManagerView
{
public:
    explicit StubSessionManager(std::vector<std::string>& shown) : shown(shown) {}

    void AddSession(const Session& session) override { keys.insert(session.key); }
    void UpdateSession(const Session&) override {}
    void RemoveSession(const std::string& key) override { keys.erase(key); }
    void ClearSessions() override { keys.clear(); }
    bool HasSession(const std::string& key) const override
    {
        // Only the part before the first '@' is looked up, so "room@host" is found as "room".
        // Without an '@', find gives npos and substr keeps the whole key.
        return keys.contains(key.substr(0, key.find('@')));
    }
    void Show(std::function<void()> shown) override
    {
        // Set before the callback, which runs at once and may already ask IsShown. The parameter
        // hides the list of the same name here.
        isShown = true;
        shown();
    }
    void Hide() override { isShown = false; }
    bool IsShown() const override { return isShown; }
    void UpdateControls() override {}
    void RefreshControls() override {}
    void ShowInvalidSessionKey() override { shown.push_back("manager: invalid key"); }
    void ShowSessionAlreadyRunning() override { shown.push_back("manager: already running"); }
    void ShowSessionFull() override { shown.push_back("manager: full"); }
    void ShowSeatLimit() override { shown.push_back("manager: no seat"); }
    void ShowAccountExpired() override { shown.push_back("manager: expired"); }
    void ShowDisconnected() override { shown.push_back("manager: disconnected"); }
    void ShowRefusal(const std::string& header, const std::string& reason) override
    {
        shown.push_back("manager: " + header + " " + reason);
    }

    std::set<std::string> keys;
    bool isShown = false;

private:
    // Not owned: the list must outlive each holder of the shared pointer to this view.
    std::vector<std::string>& shown;
};

/// In place of the windows: keeps what was shown, one text each, and answers as it was told.
class StubApplication : public IApplication, public IBusyBox
{
public:
    StubApplication() { App().application = this; }
    ~StubApplication() override { App().application = nullptr; }

    std::vector<std::string> shown;
    int answer = 0;
    std::function<void()> whileAsked = [] {};
    bool isAsking = false;
    bool hasExited = false;

    void Exit() override
    {
        hasExited = true;
        boxes = 0;
    }
    IBusyBox& BusyBox() override { return *this; }
    void ShowMessage(const std::string& message, const std::string& header) override
    {
        shown.push_back(header + ": " + message);
    }
    int Ask(const std::string&, const std::string& header, const char*, const char*, const char*) override
    {
        shown.push_back(header + "?");
        // Runs after the question is noted and before `answer` is read, so the callback can look
        // at the one and still set the other.
        whileAsked();
        return answer;
    }
    bool IsAsking() const override { return isAsking; }
    void ShowUpToDateDialog(const std::string& versions) override { shown.push_back(versions); }
    void ShowNewVersionDialog(const std::string& latest) override { shown.push_back("new: " + latest); }
    std::optional<UserPassword> AskProxyLogin() override
    {
        shown.push_back("proxy log-in?");
        // Taking the login leaves nullopt behind, so a second request gets nothing unless the test
        // fills the field again.
        return std::exchange(proxyLogin, std::nullopt);
    }
    std::string RunGuestAuthentication(const std::string& managedKey) override
    {
        shown.push_back("guest log-in for " + managedKey + "?");
        return roomKey;
    }
    bool AskToReplaceSession() override
    {
        // An empty session is replaced without a question, and nothing is noted. Otherwise
        // "Warning?" is noted and only FirstButton as `answer` agrees.
        return !HasItemsOrNote(*App().session.GetSessionState()) ||
               Ask("", "Warning", "", "", "") == FirstButton;
    }
    bool AskToGoOffline() override
    {
        shown.push_back("running elsewhere?");
        return goesOffline;
    }
    void ShowAccountExpired() override { shown.push_back("account expired"); }
    std::shared_ptr<ISessionManagerView> CreateSessionManagerView() override { return manager; }

    std::optional<UserPassword> proxyLogin; ///< given once
    std::string roomKey;                    ///< of managed sessions
    bool goesOffline = true;
    std::shared_ptr<ISessionManagerView> manager = std::make_shared<StubSessionManager>(shown);

    // -- The busy box runs posted work until it is ended.
    void Show(int cancelAction, const std::string& header) override
    {
        shown.push_back(header);
        if (!busyBoxWaits)
            return;
        // The first box has below 0 and makes boxes 1. One opened inside it has below 1 and makes
        // boxes 2, and its loop ends as soon as boxes is back at 1.
        const int below = std::exchange(boxes, boxes + 1);
        aborted = false;
        // Emptied before it is called, so a box that the function opens itself does not run it
        // again.
        if (const auto act = std::exchange(whileBusy, nullptr))
            act();
        if (!GuiQueue::RunUntil([&] { return boxes <= below; }, std::chrono::minutes(2)))
            shown.push_back("nobody has ended the busy box");
        // Restores the count after a time-out too, when nobody has called Close.
        boxes = below;
        // The exchange comes first, so the flag is cleared even while the session is quitting.
        if (std::exchange(aborted, false) && !App().session.IsQuitting())
            App().session.GoOffline();
    }
    void Close() override { boxes = std::max(boxes - 1, 0); }
    void Abort(const std::string& message, const std::string& header, int) override
    {
        App().session.Disconnect();
        failure = {message, header};
        // Must be read before Close lowers the count: with one open box it would be 0 afterwards,
        // and Show would not go offline.
        aborted = boxes > 0;
        Close();
    }
    void ShowConnectionFailure(int, const std::string&) override
    {
        App().session.Disconnect();
        shown.push_back("connection failure");
        aborted = boxes > 0;
        Close();
    }
    bool IsShowing() const override { return boxes > 0; }
    Failure GetPendingFailure() const override { return failure; }
    void ClearPendingFailure() override { failure = {}; }

    bool busyBoxWaits = true;
    std::function<void()> whileBusy; ///< done once, in the next busy box

private:
    int boxes = 0;
    bool aborted = false;
    Failure failure;
};
