#pragma once

#include "common/application/Reports.h"
#include "common/application/SessionLife.h"
#include "common/application/UriHandOff.h"
#include "common/foundations/LastingList.h"
#include "common/foundations/TemporaryDownloads.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/IClientCommunicationCallback.h"

class IApplication;
class QuorvaneClientCommunication;
class SessionSender;

/// The process-wide object. It does nothing itself: it owns the objects that do.
///
/// Made on first use by any thread and never destroyed. Making it starts no thread, opens no window and reads
/// no file.
class ApplicationInterface final : public IClientCommunicationCallback
{
public:
    ApplicationInterface();

    IApplication* application = nullptr; ///< set first at start-up; a test sets a stub
    Preferences& preferences = Preferences::GetInstance();
    Credentials& credentials = preferences.credentials;
    QuorvaneClientCommunication& communication; ///< with the session server
    SessionSender& send;                        ///< tells the other participants
    SessionLife session;
    Reports reports;
    TemporaryDownloads temporaryDownloads;   ///< GUI thread
    LastingList unsavedWork{"unsaved-work"}; ///< the automatic copy of what the user has not saved
    UriListener uriListener;
    UriQueue uris;

private:
    // What the communication asks about the session
    std::shared_ptr<SessionState> GetSessionState(const std::string& room) override;
    void StartLoginThread() override;
};

ApplicationInterface& App();
