#pragma once

#include "common/application/ISessionManagerView.h"

#include <wx/frame.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

class wxButton;
class wxCheckBox;
class wxListView;
class wxPanel;
class wxStaticText;
class wxTextCtrl;

/// Lists the account's sessions and its seats; a session is joined or created from it.
class SessionManagerFrame : public wxFrame, public ISessionManagerView
{
public:
    SessionManagerFrame(); ///< hidden

    void AddSession(const Session& session) override;
    void UpdateSession(const Session& session) override;
    void RemoveSession(const std::string& key) override;
    void ClearSessions() override;
    bool HasSession(const std::string& key) const override { return FindRow(key) != -1; }
    void Show(std::function<void()> shown) override;
    void Hide() override;
    bool IsShown() const override;
    void UpdateControls() override;
    void RefreshControls() override;
    void ShowInvalidSessionKey() override;
    void ShowSessionAlreadyRunning() override;
    void ShowSessionFull() override;
    void ShowSeatLimit() override;
    void ShowAccountExpired() override;
    void ShowDisconnected() override;
    void ShowRefusal(const std::string& header, const std::string& reason) override;

private:
    void MakeMenu();
    wxWindow* MakeList();
    wxSizer* MakeRows();
    long FindRow(const std::string& key) const; ///< in any case, with or without a host; -1: none
    void ShowRow(long row);
    void UpdateSeatCount();
    void Tell(const std::string& text, const std::string& more = "");
    void ShowTexts(const std::string& text, const std::string& more);
    void ClearTexts();
    void Join();
    void Create();

    std::vector<Session> sessions; ///< by row
    wxPanel* const panel;
    wxListView* list;
    wxStaticText *seats, *message, *details;
    wxTextCtrl *sessionKey, *sessionName;
    wxCheckBox* guestsMayControl;
    wxButton *join, *create;
    bool busy = false; ///< a session is being joined or created
    bool disconnected = false, alreadyRunning = false, seatsTaken = false;
    bool tellsWhyNoKey = false; ///< the message does, which a new key makes untrue
};

/// Hidden; the window goes, a little later, with the last who holds it.
std::shared_ptr<ISessionManagerView> CreateSessionManagerView();
