#pragma once

#include "common/annotations/Geometry.h"
#include "common/annotations/MovieIndex.h"
#include "common/session/DrawingTool.h"
#include "common/tools/IMovieWindowDrawHandler.h"
#include "widgets/movie/TextKeyHook.h"

#include <wx/event.h>
#include <wx/gdicmn.h>
#include <wx/timer.h>

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>

class IMovieWindowOwner;
class MovieWindowDisplay;
class SessionController;

/// What mouse, pen and keys do over the picture. The overlay is asked first; the rest goes to the tool that
/// the user has chosen, or to another one for a moment, such as the zoom while shift is held. GUI thread.
class MovieInput : public wxEvtHandler
{
public:
    MovieInput(MovieWindowDisplay& window, IMovieWindowOwner& owner,
               std::shared_ptr<SessionController> controller);
    ~MovieInput() override;

    bool IsTyping() const { return textKeys.IsTyping(); } ///< on the picture
    void SelectTool(DrawingTool tool);                    ///< a drawing that is under way is completed
    /// The next press takes the colour under the pointer and does nothing else. Empty: it draws again.
    void PickColour(std::function<void(uint32_t colour)> picked);
    /// The item is shown now, with that file beside it. A press from before was meant for what was there.
    void NoteShown(MovieIndex movie, const std::string& secondaryPath);

private:
    using ToolPointer = std::unique_ptr<IMovieWindowDrawHandler>;

    void OnLeftDown(wxMouseEvent& event);
    void OnLeftUp(wxMouseEvent& event);
    void OnPressBehind(wxMouseEvent& event);
    void OnDoubleClick(wxMouseEvent& event);
    void OnMotion(wxMouseEvent& event);
    void OnEnter(wxMouseEvent& event);
    void OnLeave(wxMouseEvent& event);
    void OnWheel(wxMouseEvent& event);
    void ChangeFieldOfView(int degrees);
    void TellFieldOfView(wxTimerEvent& event);
    void OnRightDown(wxMouseEvent& event);
    void OnKey(wxKeyEvent& event);
    void OnCaptureLost(wxMouseCaptureLostEvent& event);

    QVPoint<float> GetPixel(const wxMouseEvent& event) const;
    bool PressOverlay(const wxMouseEvent& event);
    bool MoveOverOverlay(const wxMouseEvent& event);
    bool IsOverlayPressed() const;

    bool IsReady() const;
    bool IsBarred(bool shiftDown) const;
    bool Is360() const;
    PointerEvent MakeEvent(const wxMouseEvent& event) const;
    ToolPointer MakeTool(DrawingTool tool);
    ToolPointer MakeGestureTool(const wxMouseEvent& event, QVPoint<float> view);
    IMovieWindowDrawHandler& GetTool() const { return gestureTool ? *gestureTool : *tool; }
    bool IsForPictureBefore(const wxMouseEvent& event) const;
    void Refuse(const char* reason);
    void ActivatePressedHalf();
    void CaptureEveryMove();
    void EndGesture(const PointerEvent& event);
    void DropReleasedGesture();
    void TurnCamera(const wxPoint& position);
    void Hover(const PointerEvent& event);
    void TakeColour(const wxPoint& position);
    void SetCursor(ToolCursor kind);
    void SetBrushShown(bool shown);

    MovieWindowDisplay& window;
    IMovieWindowOwner& owner;
    const std::shared_ptr<SessionController> controller;
    TextKeyHook textKeys;
    ToolPointer tool;
    ToolPointer gestureTool; ///< replaces the chosen tool from a press to its release
    bool isPressed = false;
    MovieIndex turnedMovie = MovieIndex_Invalid; ///< the press has taken hold of its 360-degree view
    PointerEvent last;                           ///< of the gesture
    std::pair<MovieIndex, std::string> shown;
    std::optional<uint32_t> shownSince; ///< by the clock of the mouse's events
    wxPoint lastPosition;    ///< of the press; or of the last step while the 360-degree view is turned
    int wheelRotation = 0;   ///< what is left over after the last whole step
    wxTimer fieldOfViewTold; ///< to the others, while the wheel is turned
    std::function<void(uint32_t)> picked;
    std::optional<ToolCursor> cursor;
};
