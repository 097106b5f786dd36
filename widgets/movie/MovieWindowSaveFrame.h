#pragma once

#include "common/graphics/FramebufferTargets.h"
#include "common/session/MovieListEntry.h"
#include "widgets/media/IMovieScreen.h"
#include "widgets/media/MediaHolder.h"
#include "widgets/movie/OffscreenBuffer.h"
#include "widgets/movie/PicturePainter.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class SessionState;

/// Paints the frames of one item as the movie window would, but away from the screen and at the media's own
/// size, and writes them into files. With a zoom it paints what the window shows, in the window's shape. It
/// opens the media once more and has a GL context of its own, so it works on any one thread and changes
/// nothing on the screen.
///
/// A scene comes from TakeSceneForFile; nobody else changes the drawings during a call. The preferences
/// SaveAtScreenSize and SaveDrawingScale change the size.
class MovieWindowSaveFrame
{
public:
    /// `screenSize`: of the movie window, in pixels.
    MovieWindowSaveFrame(const MovieListEntry& item, const EncryptionKeys& keys, PixelSize screenSize);
    ~MovieWindowSaveFrame();

    bool IsMediaOpen() const { return !isDiskSilent && source->media.IsOpen(); }
    /// It was waited for in vain, when the media was opened or a frame was read: nothing more can be saved.
    bool IsDiskSilent() const { return isDiskSilent; }

    /// One frame as a JPEG, or a PNG when the path ends so. True only when it was written.
    bool RenderAndSave(const RenderScene& scene, int frame, SessionState& state, const std::string& path);

    /// Hears before each frame how many are done. It answers false to give up.
    using Progress = std::function<bool(int done, int all)>;
    /// All frames as a new film, without sound. When it is false there is no file.
    bool ExportAnnotatedMovie(const RenderScene& scene, DisplayStore& drawings, const std::string& path,
                              const Progress& progress);
    /// It has painted frames without their OpenColorIO transform, which could not be made.
    bool LacksColours() const { return lacksColours; }

private:
    /// The media, and what it needs while it is read. On a silent disk it is left to the thread that reads.
    struct Source final : IMovieScreen {
        explicit Source(const MovieListEntry& item) : entry(item), media(*this) {}
        bool ShowFrame(MediaBase&) override { return true; }
        void RequestRedraw() override {}
        void OnRangeEnd() override {}

        MovieListEntry entry;
        MediaHolder media;
    };
    /// False when the disk does not answer: nobody but that thread may touch the source any more.
    bool Read(std::function<void(Source&)> read);
    bool LoadFrame(int frame);

    PixelSize GetSaveSize(const RenderScene& scene) const;
    PixelSize GetSeenSize(const RenderScene& scene) const;
    PixelSize GetFileSize(PixelSize painted) const;
    bool PrepareSaving(PixelSize size);
    /// Four bytes a pixel, the lowest row first.
    bool ReadFrame(RenderScene scene, int frame, PixelSize size, DisplayStore& drawings,
                   std::vector<unsigned char>& pixels);

    const std::shared_ptr<Source> source;
    const std::vector<std::string> places; ///< of its files
    bool isDiskSilent = false;
    bool lacksColours = false;
    PixelSize fixedSize; ///< 0, 0 unless frames are saved at the size of the screen
    float scale = 1;
    double longestSide = 1 << 14; ///< that can be painted: larger pictures get smaller, as on the screen
    bool usePbuffer = false;      ///< paints into the pixel buffer itself, not into a framebuffer object
    OffscreenBuffer buffer;
    FramebufferTargets target;
    PicturePainter painter;
};
