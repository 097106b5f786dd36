#pragma once

#include "common/tools/IMovieWindowDrawHandler.h"
#include "common/tools/PointedPicture.h"

#include <memory>
#include <string>

class IDisplayEntry;

/// The base of the tools that work in a picture. It finds the picture under the pointer, and stays with it
/// and its frame from a press to the release. A press outside a picture begins no drawing.
class MovieDrawHandler : public IMovieWindowDrawHandler
{
public:
    ToolCursor OnMouseMove(SessionController& controller, const PointerEvent& event) final;
    ToolCursor OnMouseDown(SessionController& controller, const PointerEvent& event) final;
    ToolCursor OnMouseDrag(SessionController& controller, const PointerEvent& event) final;
    ToolCursor OnMouseUp(SessionController& controller, const PointerEvent& event) final;
    ToolCursor OnModifiersChanged(SessionController& controller, int modifiers) final;

protected:
    /// The pointer in the picture.
    struct ToolPoint {
        QVPoint<float> stored; ///< for drawings (see PointedPicture)
        QVPoint<float> shown;
        float pressure = 1;
        int modifiers = 0;
    };

    virtual ToolCursor MovieMouseMove(SessionController&, const ToolPoint&) { return ToolCursor::Cross; }
    virtual ToolCursor MovieMouseDown(SessionController& controller, const ToolPoint& point) = 0;
    virtual ToolCursor MovieMouseDrag(SessionController& controller, const ToolPoint& point) = 0;
    virtual ToolCursor MovieMouseUp(SessionController& controller, const ToolPoint& point) = 0;
    virtual ToolCursor MovieModifiersChanged(SessionController&, int) { return ToolCursor::Cross; }
    /// Whether a press beside the picture counts, where nobody would see a drawing.
    virtual bool IsUsedBesidePicture() const { return false; }
    /// Whether it counts where the pointer comes in.
    virtual bool BeginsWhereItComesIn() const { return false; }
    static bool IsInPicture(QVPoint<float> shown);

    const PointedPicture& GetPicture() const { return picture; }
    /// Puts a new drawing on the picture's frame. It is this user's, made in the view of the moment.
    const IDisplayEntry& AddDrawing(SessionController& controller,
                                    std::unique_ptr<IDisplayEntry> drawing) const;
    /// The places are less than three pixels of the screen apart: nothing was meant to be drawn.
    bool IsClick(QVPoint<float> from, QVPoint<float> to) const;
    /// Has the window show that the frame's drawings have changed.
    void ShowChange(SessionController& controller) const;

private:
    ToolPoint MakePoint(SessionController& controller, const PointerEvent& event) const;

    PointedPicture picture;
    bool isPressed = false;
    bool isPressedBeside = false; ///< and has not come into the picture yet
};

/// The drawing is complete: the others get it, and this user can undo it.
void FinishDrawing(SessionController& controller, const IDisplayEntry& drawing);
/// Takes it out of the session, for everybody.
void RemoveDrawing(SessionController& controller, std::string objectId);
