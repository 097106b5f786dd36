#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/foundations/Guarded.h"
#include "common/foundations/GuiQueue.h"
#include "widgets/movie/OverlayLook.h"
#include "widgets/movie/RenderHooks.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>

class OverlayPainter;
class SessionController;

/// The heads-up overlay: the bar of controls over the picture. It is there in full screen, and in a window
/// unless the user prefers the classic interface.
///
/// It is hidden until the pointer comes to the window's lower edge, and goes when the pointer leaves it. A
/// press between its controls pins it; it can then be dragged, and stays until it is closed or dragged out of
/// the window.
///
/// Draw runs on whichever thread paints; everything else belongs to the GUI thread. Pointer positions are
/// pixels from the window's upper left corner.
class MovieWindowOverlay : public IHeadsUp
{
public:
    /// What its buttons do. The session window answers with the commands of its menus.
    struct Commands {
        std::function<bool(OverlayControl)> isEnabled;
        std::function<void(OverlayControl)> run; ///< only called while it is enabled
        std::function<void()> redraw;            ///< the picture below it, too
    };
    MovieWindowOverlay(std::shared_ptr<SessionController> controller, Commands commands);
    ~MovieWindowOverlay() override; ///< needs the GL context

    // -- The pointer. True when the overlay has taken the event, which the drawing tools then must not get.

    bool OnMouseMove(QVPoint<float> pointer); ///< with the button down, too
    bool OnMouseDown(QVPoint<float> pointer);
    void OnMouseUp(QVPoint<float> pointer); ///< ends a press that it has taken
    void CancelPress();                     ///< the mouse was taken away: no button is clicked
    bool IsPressed() const { return gesture != Gesture::None; }
    /// Steps through the film on the timeline, and changes the volume on its controls.
    bool OnWheel(QVPoint<float> pointer, int steps);

    // -- Painting

    void SetScale(int pixelsPerPoint);
    void ReadSession(); ///< before a paint on the GUI thread; paints on other threads ask for it themselves
    void Draw(const RenderPass& pass, const MediaHolder& media) override;

    bool IsShown() const;

private:
    /// What the pointer and the painting thread both use.
    struct Shared {
        OverlayLook look;
        int scale = 1;
        /// False while the classic interface is shown instead.
        bool takesPart = false;
        PixelRect area; ///< the window, or that half of a stereo display which takes the pointer
        int windowHeight = 0;
        PictureLayout stereo; ///< as it was painted last
        bool visible = false;
        std::optional<QVPoint<float>> pinnedAt; ///< its lower left corner, in fractions of the area
        float savedSpeed = 0;                   ///< while the timeline is dragged

        bool IsShown() const { return takesPart && (visible || pinnedAt); }
        QVPoint<float> GetOrigin() const; ///< in pixels from the area's lower left corner
        QVPoint<float> WindowToArea(QVPoint<float> pointer) const;
        QVPoint<float> WindowToOverlay(QVPoint<float> pointer) const;
        OverlayControl HitTest(QVPoint<float> pointer) const;
        bool IsInShowZone(QVPoint<float> pointer) const;
        bool HasLeftWindow() const;
        void ResetPosition();
    };
    enum class Gesture { None, Button, Timeline, Overlay };

    bool Hover(QVPoint<float> pointer);
    void MoveOverlay(QVPoint<float> pointer);
    bool MaySeek() const;
    void SeekToPosition(QVPoint<float> pointer);
    void Click(OverlayControl control);
    void Run(OverlayControl control);
    Shared Place(const RenderPass& pass, const PixelRect& area);
    void ReadMedia(OverlayLook& look, const RenderPass& pass, const MediaHolder& media);
    void DrawFps(const RenderPass& pass, const MediaHolder& media);

    const std::shared_ptr<SessionController> controller;
    const Commands commands;
    mutable Guarded<Shared> shared;
    PostedCall readSession;
    PostedCall redraw;

    // The GUI thread's
    Gesture gesture = Gesture::None;
    QVPoint<float> lastPointer;
    MovieIndex seekMovie = MovieIndex_Invalid;
    int seekFrame = -1;

    // Under the window's lock
    std::unique_ptr<OverlayPainter> painter;
    std::string timeText;
};
