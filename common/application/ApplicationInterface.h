#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/application/Reports.h"
#include "common/application/SessionLife.h"
#include "common/application/UriHandOff.h"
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
    TemporaryDownloads temporaryDownloads; ///< GUI thread
    UriListener uriListener;
    UriQueue uris;

private:
    // What the communication asks about the session
    std::shared_ptr<SessionState> GetSessionState(const std::string& room) override;
    void StartLoginThread() override;
    MovieIndex GetCurrentMovieIndex(const std::string& room) override;
    int GetCurrentFrame(const std::string& room) override;
    void SelectMovieAtFrame(const std::string& room, MovieIndex movieIndex, int frame) override;

    bool opensLater = false; ///< the item at which somebody who leafs through the playlist stays
};

ApplicationInterface& App();
