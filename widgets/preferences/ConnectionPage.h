#pragma once

#include "common/foundations/UserPassword.h"
#include "widgets/preferences/PreferencesPage.h"

/// How the session server is reached: through which proxy, with or without TLS, and at which addresses. A
/// connection that is open keeps its settings.
class ConnectionPage : public PreferencesPage
{
public:
    explicit ConnectionPage(wxWindow* dialog);

    void Commit() override; ///< the proxy; the other controls store their settings at once
    void Check() override;

private:
    enum class Test { None, Running, Passed, Failed };
    struct Proxy {
        bool isUsed = false;
        std::string host;
        int port = 0;

        bool operator==(const Proxy&) const = default;
        bool IsIncomplete() const { return isUsed && (host.empty() || port == 0); }
    };

    void AddTestGroup();
    void AddProxyGroup();
    void AddServersGroup();
    void Fill() override;
    void ShowProxy();
    void EnableProxyFields();
    Proxy GetTypedProxy() const;
    UserPassword GetTypedLogin() const;
    void ShowServers();
    void ShowTest(Test test);

    void TestConnection();
    void ConnectInChina();
    void StoreAlternateServers();

    wxStaticText *result, *trouble;
    wxWindow* help;
    wxButton* testButton;
    wxCheckBox *useProxy, *china, *alternate;
    wxTextCtrl *host, *port, *userName, *password, *primary, *secondary;
    Proxy shownProxy; ///< as the page was filled, or stored since
    UserPassword shownLogin;
    int testNumber = 0; ///< the result of an earlier test is not shown
};
