/*
 * Lets the user set the proxy and servers of the session connection and try them out. Fill loads
 * the controls from the preferences. The server controls write to the preferences from their own
 * handlers, while the proxy fields wait for Commit, which compares them with shownProxy and
 * shownLogin and stores only differences. Check then reports settings that cannot be used, and
 * relies on what Commit left in shownProxy. A test commits first and gets its answer through
 * callbacks, which may come after the page has been refilled or destroyed.
 */
#include "widgets/preferences/ConnectionPage.h"

#include "common/application/ApplicationInterface.h"
#include "common/foundations/ReadProxy.h"
#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "common/preferences/WebPages.h"
#include "widgets/controls/ClickableStaticText.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>
#include <wx/valtext.h>
#include <wx/weakref.h>

#include <utility>

using Settings = ApplicationPreferences;

ConnectionPage::ConnectionPage(wxWindow* dialog) : PreferencesPage(dialog)
{
    AddTestGroup();
    AddProxyGroup();
    AddServersGroup();
}

void ConnectionPage::AddTestGroup()
{
    wxSizer& group = AddGroup("Connection Test");
    // Empty until ShowTest writes the result, which Fill does before any test has run.
    result = MakeLabel("");
    AddRow(group, {MakeLabel("Connection Test Result:"), result});
    trouble = MakeNote("Having trouble connecting? ", 300);
    help = new ClickableStaticText(this, wxID_ANY, Translated("Click here for help."));
    help->SetFont(MakeFont(8));
    help->SetForegroundColour(wxColour(0, 0, 255));
    help->Bind(wxEVT_BUTTON, [](wxCommandEvent&) { OpenTroubleshooting(); });
    AddRow(group, {trouble, help});
    testButton = MakeButton("Test Connection", [this] { TestConnection(); });
    AddRow(group, {testButton});
}

void ConnectionPage::AddProxyGroup()
{
    wxSizer& group = AddGroup("Proxy");
    // The tick only enables the fields. The proxy itself is stored by Commit, which is why the
    // four fields have no handler that stores them.
    useProxy = MakeCheckBox("Connect via a proxy server:", [this] { EnableProxyFields(); });
    host = MakeField("Proxy server", 240);
    port = MakeField("Port:", 80);
    port->SetValidator(wxTextValidator(wxFILTER_DIGITS));
    userName = MakeField("Username:", 240);
    password = MakeField("Password:", 240, nullptr, wxTE_PASSWORD);

    auto* grid = new wxFlexGridSizer(2, 5, 8);
    const auto add = [grid](wxWindow* label, wxWindow* field) {
        grid->Add(label, wxSizerFlags().Right().CentreVertical());
        grid->Add(field, wxSizerFlags().CentreVertical());
    };
    // The check box stands in the label column, beside the host it switches on.
    add(useProxy, host);
    add(MakeLabel("Port:"), port);
    add(MakeLabel(""), MakeNote("Proxy authentication, leave blank if not required.", 300));
    add(MakeLabel("Username:"), userName);
    add(MakeLabel("Password:"), password);
    group.Add(grid, wxSizerFlags().CentreHorizontal().Border());
}

void ConnectionPage::AddServersGroup()
{
    wxSizer& group = AddGroup("Servers");
    wxCheckBox* const tls = MakeSwitch("Use TLS", &Settings::UseTLS);
    china = MakeCheckBox("Connect in China", [this] { ConnectInChina(); });
    AddRow(group, {tls, china});
    alternate = MakeCheckBox("Use Alternate Server", [this] {
        // The box says the opposite of the setting, so the value is inverted here and again in
        // ShowServers.
        Preferences::GetInstance()->UsingDefaultServers = !alternate->GetValue();
        ShowServers();
    });
    AddRow(group, {alternate});
    primary = MakeField("Primary", 220, [this] { StoreAlternateServers(); });
    secondary = MakeField("Secondary", 220, [this] { StoreAlternateServers(); });
    auto* grid = new wxFlexGridSizer(2, 3, 8);
    // Two columns filled row by row: both captions come first, then each field under its own
    // caption.
    for (wxWindow* part :
         std::initializer_list<wxWindow*>{MakeLabel("Primary"), MakeLabel("Secondary"), primary, secondary})
        grid->Add(part);
    group.Add(grid, wxSizerFlags().CentreHorizontal().Border());
}

void ConnectionPage::Fill()
{
    // Makes the answer of a test still under way out of date, so that it cannot overwrite the
    // result cleared below.
    ++testNumber;
    ShowProxy();
    ShowServers();
    ShowTest(Test::None);
}

// -- The proxy

void ConnectionPage::ShowProxy()
{
    const Settings settings = Preferences::GetInstance().Copy();
    useProxy->SetValue(settings.UseProxy);
    host->ChangeValue(ToWx(settings.LocalProxy));
    port->ChangeValue(ToWx(std::to_string(settings.LocalProxyPort)));
    userName->ChangeValue(ToWx(settings.ProxyUsername));
    password->ChangeValue(ToWx(Preferences::GetInstance().credentials.GetProxyCredentials().password));
    // Setting a check box from code sends no event, so the fields must be enabled or disabled
    // explicitly.
    EnableProxyFields();
    // Kept as stored, not as ReadProxy would read it. If the two differ, the next Commit sees a
    // change and stores the host and port that were read.
    shownProxy = {settings.UseProxy, settings.LocalProxy, settings.LocalProxyPort}; // perhaps an address
    // Read back from the filled fields, so that both sides of the comparison in Commit have gone
    // through the same conversion.
    shownLogin = GetTypedLogin();
}

void ConnectionPage::EnableProxyFields()
{
    for (wxTextCtrl* field : {host, port, userName, password})
        field->Enable(useProxy->GetValue());
}

/// With a blank user name or password there is no log-in, and the old one is neither used nor kept.
static void StoreProxyLogin(const UserPassword& login)
{
    Preferences& preferences = Preferences::GetInstance();
    Credentials& credentials = preferences.credentials;
    // For example, "ann" with a blank password is not whole: the name is still stored as
    // ProxyUsername, but the credentials are set to blanks and each saved "proxy" entry is
    // removed.
    const bool isWhole = !login.user.empty() && !login.password.empty();
    preferences->ProxyUsername = login.user;
    credentials.SetProxyCredentials(isWhole ? login.user : "", isWhole ? login.password : "");
    // With a whole log-in only the entries of other users go. Changing from "ann" to "bob" removes
    // ann's entry, and bob's is set below.
    for (const SavedPasswordList::Entry& entry : credentials.passwords.GetEntries())
        if (entry.server == "proxy" && (!isWhole || entry.username != login.user))
            credentials.passwords.Remove(entry.server, entry.username);
    if (isWhole)
        credentials.passwords.Set("proxy", login.user, login.password);
}

ConnectionPage::Proxy ConnectionPage::GetTypedProxy() const
{
    const ProxySettings typed = ReadProxy(GetTyped(*host), ParseInt(FromWx(port->GetValue())));
    return {useProxy->GetValue(), typed.host, typed.port};
}

UserPassword ConnectionPage::GetTypedLogin() const
{
    return {GetTyped(*userName), FromWx(password->GetValue())};
}

/// Only what the user has changed: the boxes of a log-in may have changed the rest beside the open page.
void ConnectionPage::Commit()
{
    // The exchange gives back the old log-in and remembers the new one, so a second Commit without
    // further typing stores nothing. The log-in is compared apart from the proxy, since either may
    // change alone.
    if (const UserPassword login = GetTypedLogin(); login != std::exchange(shownLogin, login))
        StoreProxyLogin(login);
    const Proxy typed = GetTypedProxy();
    if (typed == std::exchange(shownProxy, typed))
        return;
    Preferences& preferences = Preferences::GetInstance();
    // Ticked with port 8080 but no host, the proxy is stored as unused, while shownProxy still
    // says it is used. Check and TestConnection rely on that difference to notice the gap.
    preferences->UseProxy = typed.isUsed && !typed.IsIncomplete(); // the user may be looking up the rest
    preferences->LocalProxy = typed.host;
    preferences->LocalProxyPort = typed.port;
    host->ChangeValue(ToWx(typed.host)); // else the port of an address would hide the one typed next
    port->ChangeValue(ToWx(std::to_string(typed.port)));
}

// The two checks are independent, so both messages may appear. Only the primary alternate server
// is required; the secondary may be blank. In each case the setting is switched off and saved
// before the message, so the stored state is already usable while the box is open.
void ConnectionPage::Check()
{
    Preferences& preferences = Preferences::GetInstance();
    const Settings settings = preferences.Copy();
    if (!settings.UsingDefaultServers && settings.PrimaryAlternateServer.empty()) {
        preferences->UsingDefaultServers = true;
        preferences.Save();
        Tell("You have selected to use an alternate server, but the primary server specified is invalid. "
             "Alternate servers cannot be used without a valid primary server.",
             "Invalid alternate server!");
    }
    if (shownProxy.IsIncomplete()) {
        preferences->UseProxy = false;
        preferences.Save();
        Tell("You have selected to use a proxy servers, but your proxy server settings are not valid. A "
             "proxy server will not be used until valid settings have been entered. ",
             "Invalid proxy server settings!");
    }
}

// -- The servers

static bool UsesChinaServers()
{
    const Settings settings = Preferences::GetInstance().Copy();
    const auto isOne = [&](const std::string& server) {
        return server == settings.ServiceChinaServer1 || server == settings.ServiceChinaServer2;
    };
    // Each address may be either of the two China servers, so their order does not matter.
    return !settings.UsingDefaultServers && isOne(settings.PrimaryAlternateServer) &&
           isOne(settings.SecondayAlternateServer);
}

void ConnectionPage::ShowServers()
{
    const Settings settings = Preferences::GetInstance().Copy();
    china->SetValue(UsesChinaServers());
    alternate->SetValue(!settings.UsingDefaultServers);
    // ChangeValue sends no text event, so showing the addresses is not taken for typing and does
    // not store them again.
    primary->ChangeValue(ToWx(settings.PrimaryAlternateServer));
    secondary->ChangeValue(ToWx(settings.SecondayAlternateServer));
    for (wxTextCtrl* field : {primary, secondary})
        field->Enable(!settings.UsingDefaultServers);
}

void ConnectionPage::StoreAlternateServers()
{
    Preferences::GetInstance()->PrimaryAlternateServer = GetTyped(*primary);
    Preferences::GetInstance()->SecondayAlternateServer = GetTyped(*secondary);
    // Only the tick is brought up to date, as ShowServers would rewrite the field being typed in.
    // Setting the tick sends no event, so ConnectInChina does not run from here.
    china->SetValue(UsesChinaServers());
}

// Replaces whatever alternate servers were entered: ticking puts in the two China servers, and
// unticking clears both addresses and goes back to the default servers. ShowServers then brings
// the alternate box and the address fields into line.
void ConnectionPage::ConnectInChina()
{
    Preferences& preferences = Preferences::GetInstance();
    const Settings settings = preferences.Copy();
    const bool on = china->GetValue();
    preferences->UsingDefaultServers = !on;
    preferences->PrimaryAlternateServer = on ? settings.ServiceChinaServer1 : "";
    preferences->SecondayAlternateServer = on ? settings.ServiceChinaServer2 : "";
    preferences.Save();
    ShowServers();
}

// -- The test

void ConnectionPage::TestConnection()
{
    // Stores what is typed, so that the test does not run with older proxy settings.
    Commit();
    // Commit has stored an incomplete proxy as unused, so a test now would say nothing about the
    // proxy the user asked for. It counts as failed without trying.
    if (shownProxy.IsIncomplete()) {
        ShowTest(Test::Failed);
        return FitDialog();
    }
    ShowTest(Test::Running);
    App().session.TestConnection(
        [page = wxWeakRef<ConnectionPage>(this), number = ++testNumber](bool passed) {
            if (!page || page->testNumber != number)
                return;
            page->ShowTest(passed ? Test::Passed : Test::Failed);
            page->FitDialog();
        },
        [page = wxWeakRef<ConnectionPage>(this)] {
            if (page)
                page->ShowProxy();
        });
}

// An open session outranks the test given: even None shows as Passed then, and the button is
// disabled. Running reads "Unknown" in black, with a busy cursor and the button disabled until an
// answer arrives. The help line shows only after a failure, so the page is laid out again.
void ConnectionPage::ShowTest(Test test)
{
    const bool isConnected = App().session.IsLoggedIn();
    if (isConnected)
        test = Test::Passed;
    result->SetLabelText(test == Test::Passed ? L"Passed" : test == Test::Failed ? L"Failed" : L"Unknown");
    SetTextColour(*result, test == Test::Passed   ? wxColour(0, 170, 0)
                           : test == Test::Failed ? wxColour(255, 0, 0)
                                                  : *wxBLACK);
    trouble->Show(test == Test::Failed);
    help->Show(test == Test::Failed);
    testButton->Enable(!isConnected && test != Test::Running);
    SetCursor(test == Test::Running ? wxCursor(wxCURSOR_ARROWWAIT) : wxNullCursor);
    Layout();
}
