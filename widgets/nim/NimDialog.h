#pragma once

#include "common/trackers/TrackerRequests.h"
#include "widgets/boxes/QuorvaneDialog.h"

#include <functional>

class NIMClient;

/// The base of NIM's two modeless windows: it finds out who the user is, and asks for what is missing. When
/// the user gives that up, the window is hidden. A hidden window asks the server and the user nothing.
class NimDialog : public QuorvaneDialog
{
public:
    bool Show(bool show = true) override;

protected:
    NimDialog(wxWindow* parent, int id, const char* title, NIMClient& client);

    void SetUsualSize();
    void Open(); ///< shows it, and begins anew from the user's id
    virtual void OnUserIDReceived() = 0;
    /// The server has refused a query: `again` follows when the user has given a key.
    void OnApiKeyNotFound(const std::function<void()>& again);

    NIMClient& client;
    TrackerRequests queries, icons;
    /// The next time it is opened it asks who the user is, unless the client knows that by then.
    bool mayBeWrongUser = false;

private:
    void RequestUserID();
    void OnServerSetupNeeded();
    bool Ask(QuorvaneDialog& question);
};
