#pragma once

#include "common/application/CommandLine.h"
#include "common/application/IApplication.h"
#include "common/application/TransferHost.h"
#include "widgets/application/PreferencesStore.h"
#include "widgets/boxes/ModalBusyBox.h"
#include "widgets/media/MediaProbe.h"

#include <wx/app.h>

/// The program as the toolkit sees it: start-up, the main loop and the end.
class QuorvaneApp : public wxApp, public IApplication
{
public:
    explicit QuorvaneApp(CommandLine commandLine);

    // -- IApplication
    void Exit() override;
    IBusyBox& BusyBox() override { return busyBox; }
    void ShowMessage(const std::string& message, const std::string& header) override;
    int Ask(const std::string& message, const std::string& header, const char* first, const char* second,
            const char* third) override;
    bool IsAsking() const override;
    void ShowUpToDateDialog(const std::string& versions) override;
    void ShowNewVersionDialog(const std::string& latest) override;
    std::optional<UserPassword> AskProxyLogin() override;
    std::string RunGuestAuthentication(const std::string& managedKey) override;
    bool AskToReplaceSession() override;
    bool AskToGoOffline() override;
    void ShowAccountExpired() override;
    std::shared_ptr<ISessionManagerView> CreateSessionManagerView() override;

private:
    bool OnInit() override;
    int OnRun() override;
    int OnExit() override;
    bool OnExceptionInMainLoop() override;
    void OnAssertFailure(const wxChar* file, int line, const wxChar* function, const wxChar* condition,
                         const wxChar* message) override;

    void LoadPreferences();
    bool AcceptLicense();
    void Start(); ///< what needs the main loop
    void OnStartFailed();

    const CommandLine commandLine;
    PreferencesStore preferencesStore;
    ModalBusyBox busyBox;
    MediaProbe mediaProbe;
    std::optional<TransferHost> transferHost; ///< as soon as there is a session
    int exitCode = 0;
};
