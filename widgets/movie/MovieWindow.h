#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/foundations/Guarded.h"
#include "common/foundations/GuiQueue.h"
#include "common/graphics/PictureGeometry.h"
#include "common/session/ColourSettings.h"
#include "widgets/media/IMovieScreen.h"
#include "widgets/media/MediaHolder.h"
#include "widgets/movie/GlContext.h"
#include "widgets/movie/PicturePainter.h"

#include <wx/glcanvas.h>
#include <wx/timer.h>

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class IMovieWindowOwner;
class SessionState;
class VideoOutput;
struct RenderScene;

/// The view in which the current item is seen, with the media that it shows.
///
/// Painting happens where a frame is due: on the GUI thread, or on the thread that plays the media. Whoever
/// paints holds the window's lock with its GL context (GlPass), for both passes and the swap. Locks are taken
/// in this order: media holder, window, then for a moment the playlist, and after it the state. Playback
/// threads only try them.
class MovieWindow : public wxGLCanvas, public IMovieScreen
{
public:
    MovieWindow(wxWindow* parent, IMovieWindowOwner& owner, int id, long style = 0);
    ~MovieWindow() override;

    // -- The session that it shows a part of; once after construction and whenever the room changes

    void SetSession(std::shared_ptr<SessionState> state);

    // -- Media

    /// Shows the item's file, and beside or over it that of the linked item. An item that cannot be opened
    /// loses its path: it then counts as missing here.
    virtual void OpenMedia(const std::string& path, const std::string& secondaryPath, int startFrame,
                           MovieListEntry& entry);
    void StopMedia();
    MediaHolder& GetMediaHolder() { return mediaHolder; }
    bool IsMediaOpen() const { return mediaHolder.IsOpen(); }
    int GetFrameCount() const { return mediaHolder.GetFrameCount(); }
    float GetPlaybackFrameRate() const; ///< frames shown in the last second
    void Play(float speed, int frame);
    void ApplyVerticalSync();  ///< the preference has changed
    void UpdateParticipants(); ///< others have come to the session, or left it

    // -- Sizes in pixels of the media, 0 without any

    int GetImageWidth() const; ///< of the picture: a half of a stereo frame
    int GetImageHeight() const;
    /// Eye 1 is the compared item, when there is one.
    PixelSize GetEyeMediaSize(int eye) const { return painter.GetMediaSize(eye); }

    // -- Painting

    void RefreshIfPaused();   ///< after a change that is seen; playing media is painted anyway
    void DeleteTextures();    ///< the frames are brought to the graphics card and painted anew
    void UpdateAspectScale(); ///< the pixel ratio has changed

    /// Gradings and the display transform can be shown.
    bool IsColourGraphAvailable() const;
    /// Why the picture is shown without its display transform. Empty when all is well.
    std::string DescribeMissingColours() const;
    /// An item's grading, colour space or look has changed, or the display transform has. The picture
    /// follows; a film whose range has changed is opened again.
    void UpdateColourLuts();
    /// Of the films that are open: the item or the parts of its sequence, and the compared item. For other
    /// ranges they have to be opened again.
    std::vector<ColourRange> GetColourRanges() const;

    /// The whole picture, without the controls over it, as it would fill a view of this size. Empty without
    /// media or framebuffer objects, and until the colours are read.
    Bitmap RenderToBitmap(PixelSize size);
    /// The same with only one of two compared items. Empty, too, until the frame that was asked for is there.
    Bitmap RenderEyeToBitmap(int eye, PixelSize size);
    PixelSize GetViewSize() const { return place.Copy().size; } ///< in pixels of the screen
    void SetVideoOutput(VideoOutput* output); ///< gets every picture from now on; null for none
    /// To fill or exchange the parts that others paint. GUI thread.
    RenderHooks& GetHooks() { return painter.hooks; }
    GlContext& GetGlContext() { return glContext; }

    // -- From the window to the picture. Positions are those of mouse events.

    /// In the picture under the pointer. `press` is where a drag has begun: see WindowMapping.
    QVPoint<float> WindowToMovie(const wxPoint& position, std::optional<wxPoint> press = {}) const;
    /// Where the brush is shown.
    void SetPointerPosition(QVPoint<float> position) { pointerPosition.Set(position); }

    // -- IMovieScreen

    bool ShowFrame(MediaBase& media) override;
    void RequestRedraw() override;
    void OnRangeEnd() override;
    void OnDiskFailed() override { diskFailed.Request(); }
    void OnFramesReplaced() override { framesReplaced.Request(); }

protected:
    IMovieWindowOwner& GetOwner() const { return owner; }
    const std::shared_ptr<SessionState>& GetSession() const { return sessionState; } ///< GUI thread

private:
    /// What painting needs of the toolkit's window, written on the GUI thread.
    struct WindowPlace {
        PixelSize size;
        int screenX = 0;
        int screenY = 0;
    };
    void OnPaint(wxPaintEvent& event);
    void OnSize(wxSizeEvent& event);
    void OnMove(wxMoveEvent& event);
    void UpdatePlace();
    void TellGlMissing();

    bool PaintOrBusy(); ///< true when a lock was busy and nothing was painted
    std::optional<RenderScene> TakeScene(int frame, bool wait) const;
    void TellFrameShown(MovieIndex movieIndex);
    void HandleRangeEnd();
    void HandleShaderFailure();

    IMovieWindowOwner& owner;
    std::shared_ptr<SessionState> sessionState; ///< changed under the window's lock
    Guarded<WindowPlace> place;
    Guarded<QVPoint<float>> pointerPosition;

    GlContext glContext;
    std::atomic<VideoOutput*> videoOutput{nullptr};
    enum class DisplayState { New, Ready, Missing } displayState = DisplayState::New;
    int refusals = 0;         ///< how often X refused the GL context before the first paint
    bool hasNewFrame = false; ///< on the graphics card, and not yet on the screen
    MovieIndex shownMovie = MovieIndex_Invalid;
    std::vector<ColourRange> openedRanges; ///< with which the shown films are decoded
    double lastTold = 0;

    PostedCall redraw;
    PostedCall frameShown;
    PostedCall viewChanged;
    PostedCall glMissing;
    PostedCall rangeEnd;
    PostedCall diskFailed;
    PostedCall framesReplaced;
    PostedCall shaderFailed;
    /// Repaints: the resting pointers of the others vanish by then, and colours may have been read.
    wxTimer laterPaint;
    PostedCall laterPaintWanted;
    MediaHolder mediaHolder; ///< its threads end first: see the destructor
    PicturePainter painter;
};
