#pragma once

#include <functional>
#include <memory>
#include <vector>

class FileTransferAccount;
class IDataStream;
class IMediaProbe;
class ISessionView;
class ITrackerMedia;
class SessionController;
class SessionSender;
class TemporaryDownloads;

/// Everything that the session needs of what lies above it. The program makes it, tests fill in their own.
struct SessionServices {
    using MakeStream =
        std::function<std::shared_ptr<IDataStream>(const std::shared_ptr<FileTransferAccount>&)>;

    SessionSender& sender;
    IMediaProbe& probe;
    TemporaryDownloads& temporaryDownloads;
    /// Called once, by SessionController::CreateSessionWindow. The window lives until the program ends.
    std::function<ISessionView*(const std::shared_ptr<SessionController>&)> createWindow;
    MakeStream makeReceiveStream, makeSendStream;
    std::vector<ITrackerMedia*> trackers; ///< each tracker's browser adds itself
};
