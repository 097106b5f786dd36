// A whole session without a window: what would be shown is remembered, and media is a line of text.
#pragma once

#include "common/foundations/Files.h"
#include "common/foundations/TemporaryDownloads.h"
#include "common/operations/NoView.h"
#include "common/operations/SessionController.h"
#include "common/protocol/IClientCommunicationCallback.h"
#include "common/protocol/QuorvaneClientCommunication.h"
#include "common/protocol/SessionSender.h"
#include "common/session/IMediaProbe.h"
#include "common/session/SessionState.h"
#include "tests/support/PretendedTransfer.h"
#include "tests/support/StoredItem.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

/// A saved frame is a file with its number in it.
class PretendedFrameWriter : public IFrameWriter
{
public:
    PretendedFrameWriter(int& writableImages, bool lacksColours)
        : writableImages(writableImages), lacksColours(lacksColours)
    {
    }
    bool IsMediaOpen() const override { return true; }
    bool WriteImage(int frame, const DrawingCamera&, const ZoomState&, const std::string& path) override
    {
        return writableImages-- > 0 && WriteWholeFile(path, std::to_string(frame));
    }

    bool LacksColours() const override { return lacksColours; }

private:
    int& writableImages;
    const bool lacksColours;
};

/// Plays whatever is opened, without moving from a frame by itself.
class PretendedView : public NoView
{
public:
    int GetCurrentFrame() const override { return frame; }
    float GetPlaybackSpeed() const override { return speed; }
    bool IsMediaOpen() const override { return !media.empty(); }
    int GetFrameCount() const override { return IsMediaOpen() ? frameCount : 0; }
    bool IsLooping() const override { return looping; }
    void SetLooping(bool value) override { looping = value; }
    bool HasSecondaryMedia() const override { return secondaryMedia; }

    void OpenMovieInWindow(const std::string& path, int newFrame) override
    {
        media = path;
        frame = std::min(newFrame, frameCount - 1);
    }
    void ApplyPlayState(float rate, int newFrame) override
    {
        speed = rate;
        frame = std::min(newFrame, frameCount - 1);
    }
    bool IsHeldUp() const override { return isHeldUp; }
    void RefreshAnnotationViews() override
    {
        media.clear();
        speed = 0;
    }
    std::unique_ptr<IFrameWriter> OpenFrameWriter(MovieIndex) override
    {
        return std::make_unique<PretendedFrameWriter>(writableImages, lacksColours);
    }

    std::string media;               ///< the open file
    int frame = 0, frameCount = 100; ///< of everybody's film, also when the copy here is shorter
    float speed = 0;
    int writableImages = 1000; ///< then the disk is full
    bool looping = false, secondaryMedia = false, isHeldUp = false;
    bool lacksColours = false; ///< the saved pictures
};

/// A file can be played when it begins with "WIDTH HEIGHT FRAMES". With " of FRAMES" it tells of more than it
/// has. Real media needs the program's own probe.
class TextProbe : public IMediaProbe
{
public:
    /// It stays: a reading that was left behind on a silent disk may end after its session.
    static TextProbe& Make()
    {
        static auto& all = *new std::deque<TextProbe>;
        return all.emplace_back();
    }

    bool Probe(const std::string& path, MovieListEntry& item) override
    {
        if (realProbe)
            return realProbe->Probe(path, item);
        ++count;
        onProbe();
        const std::string content = ReadWholeFile(path).value_or("");
        MovieListEntry found = item;
        int told = 0;
        if (std::sscanf(content.c_str(), "%d %d %d of %d", &found.width, &found.height, &found.totalFrames,
                        &told) < 3)
            return false;
        found.isCutOff = told > found.totalFrames;
        found.mediaKind = MediaKind_Movie;
        item = found;
        return true;
    }

    IMediaProbe* realProbe = nullptr;
    std::atomic<int> count = 0; ///< workers read several files at once
    std::function<void()> onProbe = [] {};
};

/// The program around the session. Communication: QuorvaneClientCommunication, or a class that tests derive
/// from it. View: what the controller gets for its window.
template <class Communication, class View = PretendedView> class HeadlessSession
    : public IClientCommunicationCallback
{
public:
    explicit HeadlessSession(const std::string& room)
    {
        SessionServices services{sender, probe, temporaryDownloads};
        services.createWindow = [this](const std::shared_ptr<SessionController>&) { return &view; };
        services.makeReceiveStream = [this](const std::shared_ptr<FileTransferAccount>& account) {
            return streams.emplace_back(std::make_shared<PretendedTransfer>(account));
        };
        services.makeSendStream = [this](const std::shared_ptr<FileTransferAccount>& account) {
            return streams.emplace_back(std::make_shared<PretendedTransfer>(account, true));
        };
        controller = SessionController::Create(room, std::move(services));
    }

    std::shared_ptr<SessionState> GetSessionState(const std::string&) override
    {
        return controller->GetState();
    }
    void StartLoginThread() override {}

    Communication communication{*this};
    SessionSender sender{communication};
    TextProbe& probe = TextProbe::Make();
    TemporaryDownloads temporaryDownloads;
    std::vector<std::shared_ptr<PretendedTransfer>> streams; ///< in the order in which they were made
    View view;
    std::shared_ptr<SessionController> controller;
};
