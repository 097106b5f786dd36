#include "widgets/movie/MovieInput.h"

#include "common/operations/Rights.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "common/tools/ArrowMovieWindowDrawHandler.h"
#include "common/tools/CircleMovieWindowDrawHandler.h"
#include "common/tools/EraseMovieWindowDrawHandler.h"
#include "common/tools/MaskMovieWindowDrawHandler.h"
#include "common/tools/TextBoxes.h"
#include "common/tools/TextMovieWindowDrawHandler.h"
#include "common/tools/ZoomMovieWindowDrawHandler.h"
#include "widgets/controls/MenuPictures.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/movie/IMovieWindowOwner.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/movie/MovieWindowOverlay.h"
#include "widgets/movie/ToolTable.h"

#include <wx/menu.h>

#include <FreeImage.h>
#include <gdk/gdkx.h>
#include <gtk/gtk.h>
#undef None // of X11, as the part of a text box

#include <algorithm>
#include <cmath>

/// When the pointer goes out right after a drag, the toolkit takes that for the end of the drag's hold on the
/// mouse, and tells nobody.
static gboolean OnLeaveAfterDrag(GtkWidget*, GdkEventCrossing* event, MovieWindowDisplay* window)
{
    if (event->mode == GDK_CROSSING_UNGRAB) {
        wxMouseEvent left(wxEVT_LEAVE_WINDOW);
        window->HandleWindowEvent(left);
    }
    return FALSE;
}

MovieInput::MovieInput(MovieWindowDisplay& window, IMovieWindowOwner& owner,
                       std::shared_ptr<SessionController> controller)
    : window(window), owner(owner), controller(controller), textKeys(window, controller),
      tool(MakeTool(controller->GetState()->drawingTool))
{
    window.Bind(wxEVT_LEFT_DOWN, &MovieInput::OnLeftDown, this);
    window.Bind(wxEVT_LEFT_UP, &MovieInput::OnLeftUp, this);
    window.Bind(wxEVT_LEFT_DCLICK, &MovieInput::OnDoubleClick, this);
    window.Bind(wxEVT_MOTION, &MovieInput::OnMotion, this);
    window.Bind(wxEVT_ENTER_WINDOW, &MovieInput::OnEnter, this);
    window.Bind(wxEVT_LEAVE_WINDOW, &MovieInput::OnLeave, this);
    window.Bind(wxEVT_MOUSEWHEEL, &MovieInput::OnWheel, this);
    window.Bind(wxEVT_RIGHT_DOWN, &MovieInput::OnRightDown, this);
    window.GetParent()->Bind(wxEVT_LEFT_DOWN, &MovieInput::OnPressBehind, this);
    window.Bind(wxEVT_KEY_DOWN, &MovieInput::OnKey, this);
    window.Bind(wxEVT_KEY_UP, &MovieInput::OnKey, this);
    window.Bind(wxEVT_MOUSE_CAPTURE_LOST, &MovieInput::OnCaptureLost, this);
    fieldOfViewTold.Bind(wxEVT_TIMER, &MovieInput::TellFieldOfView, this);
    g_signal_connect(window.m_wxwindow, "leave-notify-event", G_CALLBACK(OnLeaveAfterDrag), &window);
}

MovieInput::~MovieInput() = default;

// -- Tools --------------------------------------------------------------------------------------------------

MovieInput::ToolPointer MovieInput::MakeTool(DrawingTool chosen)
{
    switch (chosen) {
    case Tool_Eraser:
        return std::make_unique<EraseMovieWindowDrawHandler>();
    case Tool_Zoom:
        return std::make_unique<ZoomMovieWindowDrawHandler>();
    case Tool_Arrow:
        return std::make_unique<ArrowMovieWindowDrawHandler>();
    case Tool_Circle:
        return std::make_unique<CircleMovieWindowDrawHandler>();
    case Tool_Text:
        return std::make_unique<TextMovieWindowDrawHandler>(textKeys);
    case Tool_Mask:
        return std::make_unique<MaskMovieWindowDrawHandler>();
    default:
        return std::make_unique<LineMovieWindowDrawHandler>();
    }
}

void MovieInput::SelectTool(DrawingTool chosen)
{
    DropReleasedGesture();
    if (isPressed)
        EndGesture(last);
    if (chosen != Tool_Text) // a double click on an empty text box chooses it, too, and the box would go
        textKeys.StopTyping();
    tool = MakeTool(chosen);
    controller->GetState()->drawingTool = chosen;
}

/// What the press is about, if not the chosen tool.
MovieInput::ToolPointer MovieInput::MakeGestureTool(const wxMouseEvent& event, QVPoint<float> view)
{
    const TextBoxPart part = FindTextBoxUnderPointer(*controller, view).part;
    if (part == TextBoxPart::CloseIcon || part == TextBoxPart::TitleBar)
        return MakeTool(Tool_Text);
    if (event.ShiftDown())
        return MakeTool(Tool_Zoom);
    const TabletInterface& tablet = window.GetTablet();
    return tablet.HasPacket() && tablet.IsEraser() ? MakeTool(Tool_Eraser) : nullptr;
}

// -- What may be done ---------------------------------------------------------------------------------------

bool MovieInput::IsReady() const
{
    const SessionState& state = *controller->GetState();
    return state.IsSessionActive() && state.playList.IsMovieIndexValid(state.currentMovieIndex) &&
           window.IsMediaOpen();
}

/// Guests may be kept from drawing, and nobody draws on a film that runs without its drawings.
bool MovieInput::IsBarred(bool shiftDown) const
{
    return shiftDown ? !MayDraw(*controller->GetState()) : !MayDrawNow(*controller);
}

bool MovieInput::Is360() const
{
    return controller->GetState()->view->is360;
}

// -- The overlay

QVPoint<float> MovieInput::GetPixel(const wxMouseEvent& event) const
{
    const auto scale = static_cast<float>(window.GetContentScaleFactor());
    return {float(event.GetX()) * scale, float(event.GetY()) * scale};
}

bool MovieInput::IsOverlayPressed() const
{
    return window.GetOverlay() && window.GetOverlay()->IsPressed();
}

bool MovieInput::PressOverlay(const wxMouseEvent& event)
{
    if (!window.GetOverlay() || !window.GetOverlay()->OnMouseDown(GetPixel(event)))
        return false;
    textKeys.StopTyping();
    if (!window.HasCapture())
        window.CaptureMouse();
    window.RefreshIfPaused();
    return true;
}

bool MovieInput::MoveOverOverlay(const wxMouseEvent& event)
{
    if (isPressed || !window.GetOverlay() || !window.GetOverlay()->OnMouseMove(GetPixel(event)))
        return false;
    SetCursor(ToolCursor::Arrow);
    SetBrushShown(false);
    window.RefreshIfPaused();
    return true;
}

// -- The left button ----------------------------------------------------------------------------------------

static int GetModifiers(const wxKeyboardState& keys)
{
    return (keys.ShiftDown() ? ToolModifier_Shift : 0) | (keys.AltDown() ? ToolModifier_Alt : 0) |
           (keys.ControlDown() ? ToolModifier_Control : 0);
}

PointerEvent MovieInput::MakeEvent(const wxMouseEvent& event) const
{
    const TabletInterface& tablet = window.GetTablet();
    const int dragging = event.Dragging() ? ToolModifier_Dragging : 0;
    const std::optional<wxPoint> press = isPressed ? std::optional(lastPosition) : std::nullopt;
    return {window.WindowToMovie(event.GetPosition(), press), tablet.HasPacket() ? tablet.GetPressure() : 1,
            GetModifiers(event) | dragging};
}

/// Every place that the pen was at counts. The toolkit asks for hints instead, and then all moves are lost
/// that come while a press or another move is handled: whole strokes of a quick hand.
void MovieInput::OnEnter(wxMouseEvent& event)
{
    event.Skip();
    GdkWindow* const picture = gtk_widget_get_window(window.m_wxwindow);
    gdk_window_set_event_compression(picture, FALSE);
    gdk_window_set_events(
        picture, static_cast<GdkEventMask>(gdk_window_get_events(picture) & ~GDK_POINTER_MOTION_HINT_MASK));
}

/// The toolkit's own way to capture the mouse asks for hints, too. Touches go on coming as moves of the
/// pointer.
void MovieInput::CaptureEveryMove()
{
    window.CaptureMouse();
    GdkWindow* const picture = gtk_widget_get_window(window.m_wxwindow);
    GdkSeat* const seat = gdk_display_get_default_seat(gdk_window_get_display(picture));
    gdk_seat_grab(seat, picture, GDK_SEAT_CAPABILITY_POINTER, FALSE, nullptr, nullptr, nullptr, nullptr);
}

static const char* DescribeBar(const SessionState& state)
{
    return MayDraw(state) ? "Nothing was drawn: the film is playing."
                          : "Nothing was drawn: you may not draw in this session.";
}

/// Whoever wanted to write may begin to type now. Whoever may not draw can't choose the text tool before.
void MovieInput::Refuse(const char* reason)
{
    const SessionState& state = *controller->GetState();
    controller->GetStatusText().SetStatusText(reason, {128, 0, 0});
    if (state.drawingTool == Tool_Text || !MayDraw(state))
        textKeys.NoteRefusedTextBox();
}

/// The picture is hidden for a moment when a colleague goes on to a film that is first looked for here.
void MovieInput::OnPressBehind(wxMouseEvent& event)
{
    event.Skip();
    if (!window.IsShown() && controller->GetState()->drawingTool == Tool_Text)
        textKeys.NoteRefusedTextBox();
}

void MovieInput::OnLeftDown(wxMouseEvent& event)
{
    if (!IsReady() || isPressed)
        return;
    lastPosition = event.GetPosition();
    window.SetFocus();
    if (PressOverlay(event))
        return;
    if (IsForPictureBefore(event)) {
        Refuse("Nothing was drawn while the film was being opened.");
        return;
    }
    if (picked) {
        TakeColour(event.GetPosition());
        return;
    }
    const bool isTurn = event.ShiftDown() && Is360(); // looking around is no drawing
    if (!isTurn && IsBarred(event.ShiftDown())) {
        const SessionState& state = *controller->GetState();
        if (MayDraw(state) && state.drawingTool == Tool_Text) // a click is enough to write there
            Refuse(DescribeBar(state));
        return;
    }
    last = MakeEvent(event);
    ActivatePressedHalf();
    isPressed = true;
    CaptureEveryMove();
    if (isTurn) {
        turnedMovie = controller->GetState()->currentMovieIndex;
        SetCursor(ToolCursor::ClosedHand);
        return;
    }
    gestureTool = MakeGestureTool(event, last.view);
    if (!dynamic_cast<TextMovieWindowDrawHandler*>(&GetTool()))
        textKeys.StopTyping();
    SetCursor(GetTool().OnMouseDown(*controller, last));
    window.RefreshIfPaused();
}

void MovieInput::NoteShown(MovieIndex movie, const std::string& secondaryPath)
{
    GdkWindow* const top = gtk_widget_get_window(wxGetTopLevelParent(&window)->GetHandle());
    const std::pair now(movie, secondaryPath);
    if (std::exchange(shown, now) != now && top)
        shownSince = gdk_x11_get_server_time(top);
}

/// Presses wait while a film is being opened, and the picture before it still stands there.
bool MovieInput::IsForPictureBefore(const wxMouseEvent& event) const
{
    constexpr uint32_t longestWait = 3'600'000; // ms; a film may stand for weeks, and the clock goes round
    const auto pressedAt = static_cast<uint32_t>(event.GetTimestamp());
    const uint32_t early = shownSince.value_or(pressedAt) - pressedAt;
    return pressedAt != GDK_CURRENT_TIME && early > 0 && early < longestWait;
}

/// Undo, notes and colours are about the half of a side-by-side view in which one works. A mask that is being
/// moved stays the one that was chosen for it.
void MovieInput::ActivatePressedHalf()
{
    const SessionState& state = *controller->GetState();
    const bool isSecond = GetPointedPicture(*controller).isSecond;
    if (controller->GetMedia().HasSecondaryMedia() && isSecond != state.IsRightFrameActive() &&
        state.drawingTool != Tool_Mask)
        owner.RunCommand(isSecond ? Command_RightFrameActive : Command_LeftFrameActive);
}

void MovieInput::EndGesture(const PointerEvent& event)
{
    isPressed = false;
    if (window.HasCapture())
        window.ReleaseMouse();
    if (!window.GetScreenRect().Contains(wxGetMousePosition())) // no event tells of it any more
        SetBrushShown(false);
    if (const MovieIndex turned = std::exchange(turnedMovie, MovieIndex_Invalid);
        turned != MovieIndex_Invalid) {
        SessionState& state = *controller->GetState();
        if (state.playList.IsMovieIndexValid(turned)) {
            const MovieListEntry item = state.playList.GetEntry(turned);
            controller->GetOperations().Set360Camera(turned, item.cameraPitch, item.cameraYaw,
                                                     state.view.Copy().fieldOfView360);
        }
        SetCursor(ToolCursor::OpenHand);
        return;
    }
    SetCursor(GetTool().OnMouseUp(*controller, event));
    gestureTool.reset();
    window.GetTablet().ClearPacket();
    window.RefreshIfPaused();
}

void MovieInput::OnLeftUp(wxMouseEvent& event)
{
    if (IsOverlayPressed()) {
        if (window.HasCapture())
            window.ReleaseMouse(); // first: the button may open a window
        window.GetOverlay()->OnMouseUp(GetPixel(event));
        window.RefreshIfPaused();
        return;
    }
    DropReleasedGesture();
    if (isPressed)
        EndGesture(MakeEvent(event));
}

/// The window has let the mouse go by itself: other media was opened, and the gesture belonged to the old
/// one.
void MovieInput::DropReleasedGesture()
{
    if (!isPressed || window.HasCapture())
        return;
    isPressed = false;
    turnedMovie = MovieIndex_Invalid;
    gestureTool.reset();
}

/// Another window has taken the mouse: what was drawn stays.
void MovieInput::OnCaptureLost(wxMouseCaptureLostEvent&)
{
    if (IsOverlayPressed())
        window.GetOverlay()->CancelPress();
    if (isPressed)
        EndGesture(last);
}

/// On the title of a text box: it is written into. Anywhere else it is a press like any other.
void MovieInput::OnDoubleClick(wxMouseEvent& event)
{
    if (IsReady() && !isPressed && PressOverlay(event))
        return;
    const bool mayEdit = IsReady() && !IsBarred(event.ShiftDown()) && !picked;
    const TextBoxHit hit =
        mayEdit ? FindTextBoxUnderPointer(*controller, window.WindowToMovie(event.GetPosition()))
                : TextBoxHit();
    if (hit.part == TextBoxPart::None && IsTyping())
        return; // the first press has made a text box, and the hand has moved a little
    if (hit.part != TextBoxPart::TitleBar) {
        OnLeftDown(event);
        return;
    }
    owner.RunCommand(Command_TextTool);
    BringTextBoxToFront(*controller, hit.id);
    textKeys.StartTyping(hit.id);
    SetCursor(ToolCursor::Text);
}

// -- Movement -----------------------------------------------------------------------------------------------

void MovieInput::OnMotion(wxMouseEvent& event)
{
    DropReleasedGesture();
    // A drawing goes on while a colleague's next film is being opened: it belongs to the frame of its press.
    const bool isDrawing = isPressed && controller->GetState()->IsSessionActive();
    if ((!isDrawing && !IsReady()) || controller->GetState()->view->modalTransferDialog)
        return;
    if (MoveOverOverlay(event))
        return;
    if (isPressed && turnedMovie != MovieIndex_Invalid) {
        TurnCamera(event.GetPosition());
        return;
    }
    if (!isPressed && IsBarred(event.ShiftDown())) {
        SetBrushShown(false); // it would stay behind in the picture
        const SessionState& state = *controller->GetState();
        const bool zooms = event.ShiftDown() || state.drawingTool == Tool_Zoom;
        // A hand is not quite still when it clicks.
        const bool isDrag =
            event.LeftIsDown() && gtk_drag_check_threshold(window.m_wxwindow, lastPosition.x, lastPosition.y,
                                                           event.GetX(), event.GetY());
        if (isDrag && !zooms && !picked)
            Refuse(DescribeBar(state));
        return;
    }
    const PointerEvent now = MakeEvent(event);
    window.SetPointerPosition(now.view);
    if (!isPressed) {
        Hover(now);
        return;
    }
    last = now;
    SetCursor(GetTool().OnMouseDrag(*controller, now));
    if (controller->GetState()->drawingTool != Tool_Pencil)
        ShowPointer(*controller, now.view);
    window.RefreshIfPaused();
}

void MovieInput::Hover(const PointerEvent& event)
{
    const TextBoxPart part = FindTextBoxUnderPointer(*controller, event.view).part;
    const bool isOnHandle = part == TextBoxPart::CloseIcon || part == TextBoxPart::TitleBar;
    SetBrushShown(!isOnHandle && HasBrush(controller->GetState()->drawingTool));
    if (isOnHandle)
        SetCursor(GetTextBoxCursor(part));
    else if (event.modifiers & ToolModifier_Shift)
        SetCursor(ToolCursor::OpenHand);
    else
        SetCursor(tool->OnMouseMove(*controller, event));
    ShowPointer(*controller, event.view);
    window.RefreshIfPaused();
}

/// The 360-degree view follows the pointer, unless somebody has chosen another item since the press.
void MovieInput::TurnCamera(const wxPoint& position)
{
    SessionState& state = *controller->GetState();
    const float radius = 1200 / (Preferences::GetInstance()->Video360Sensitivity + 1); // in pixels
    wxPoint moved = position - lastPosition;
    if (state.playList.GetLockedEntry(turnedMovie)->enableFlip)
        moved.x = -moved.x;
    if (state.playList.GetLockedEntry(turnedMovie)->enableFlop)
        moved.y = -moved.y;
    const float horizontal = state.cameraPitch - std::asin(float(moved.x) / radius);
    // The view ends there, too: whoever has turned too far would have to turn all of it back.
    const float vertical = std::clamp(state.cameraYaw + std::asin(float(moved.y) / radius), -1.5f, 1.5f);
    if (!std::isfinite(horizontal) || !std::isfinite(vertical) || turnedMovie != state.currentMovieIndex)
        return;
    lastPosition = position;
    controller->GetOperations().Set360Camera(turnedMovie, horizontal, vertical,
                                             state.view.Copy().fieldOfView360, DragStep::GoesOn);
    window.RefreshIfPaused();
}

void MovieInput::OnLeave(wxMouseEvent& event)
{
    event.Skip();
    if (isPressed)
        return;
    if (window.GetOverlay() && !IsOverlayPressed())
        window.GetOverlay()->OnMouseMove({-1, -1}); // it goes, unless it is pinned
    SetCursor(ToolCursor::Arrow);
    SetBrushShown(false);
}

// -- Wheel and keys -----------------------------------------------------------------------------------------

void MovieInput::OnWheel(wxMouseEvent& event)
{
    if (!IsReady() || event.GetWheelAxis() != wxMOUSE_WHEEL_VERTICAL)
        return;
    wheelRotation += event.GetWheelRotation(); // many devices send less than a step at a time
    const int steps = wheelRotation / std::max(event.GetWheelDelta(), 1);
    wheelRotation -= steps * event.GetWheelDelta();
    if (steps == 0)
        return;
    if (!isPressed && window.GetOverlay() && window.GetOverlay()->OnWheel(GetPixel(event), steps)) {
        textKeys.StopTyping();
        return;
    }
    if (!MayDraw(*controller->GetState())) // everybody's picture would change
        return;
    if (Is360()) {
        ChangeFieldOfView(-2 * steps);
    } else {
        PointerEvent place = MakeEvent(event);
        place.modifiers = steps > 0 ? 0 : ToolModifier_Alt;
        ZoomMovieWindowDrawHandler zoom;
        for (int step = 0; step < std::abs(steps); ++step) {
            zoom.OnMouseDown(*controller, place);
            zoom.OnMouseUp(*controller, place);
        }
    }
    window.RefreshIfPaused();
}

/// The others hear of a wheel that is turned fast 20 times a second.
void MovieInput::ChangeFieldOfView(int degrees)
{
    constexpr int pause = 50; // ms
    const int before = controller->GetState()->view->fieldOfView360;
    const int fieldOfView = std::clamp(before + degrees, 40, 120);
    if (fieldOfView == before)
        return;
    Change360Settings(*controller, true, fieldOfView);
    if (!fieldOfViewTold.IsRunning())
        fieldOfViewTold.StartOnce(pause);
}

void MovieInput::TellFieldOfView(wxTimerEvent&)
{
    if (Is360())
        controller->GetOperations().Set360Settings(true, controller->GetState()->view->fieldOfView360);
}

void MovieInput::OnKey(wxKeyEvent& event)
{
    event.Skip();
    if (IsReady() && !IsBarred(true))
        GetTool().OnModifiersChanged(*controller, GetModifiers(event));
}

// -- Looks --------------------------------------------------------------------------------------------------

void MovieInput::SetCursor(ToolCursor kind)
{
    if (picked)
        kind = ToolCursor::ColourChooser;
    if (cursor == kind)
        return;
    cursor = kind;
    switch (kind) {
    case ToolCursor::Cross:
        window.SetCursorFromImage("../Images/Cross.png", 7, 7);
        break;
    case ToolCursor::Text:
        window.SetCursor(wxCursor(wxCURSOR_IBEAM));
        break;
    case ToolCursor::ColourChooser:
        window.SetCursorFromImage("../Images/ColourChooserIcon.png", 11, 11);
        break;
    case ToolCursor::OpenHand:
        window.SetCursorFromImage("../Images/OpenHand.png", 7, 7);
        break;
    case ToolCursor::ClosedHand:
        window.SetCursorFromImage("../Images/ClosedHand.png", 7, 7);
        break;
    case ToolCursor::Zoom:
        window.SetCursorFromImage("../Images/ZoomInMouse.png", 11, 11);
        break;
    case ToolCursor::Hand:
        window.SetCursor(wxCursor(wxCURSOR_HAND));
        break;
    default:
        window.SetCursor(wxNullCursor);
    }
}

void MovieInput::SetBrushShown(bool shown)
{
    const bool before = std::exchange(controller->GetState()->view->brushCursorShown, shown);
    if (before != shown)
        window.RefreshIfPaused();
}

// -- Colours under the pointer ------------------------------------------------------------------------------

void MovieInput::PickColour(std::function<void(uint32_t)> take)
{
    picked = std::move(take);
    SetCursor(ToolCursor::Arrow);
}

/// From a picture painted for it: what the screen had is not kept everywhere.
void MovieInput::TakeColour(const wxPoint& position)
{
    const double scale = window.GetContentScaleFactor();
    const wxSize size = window.GetClientSize() * scale;
    const Bitmap picture = window.RenderToBitmap({size.x, size.y});
    RGBQUAD colour{};
    if (!picture || !FreeImage_GetPixelColor(picture.get(), static_cast<unsigned>(position.x * scale),
                                             static_cast<unsigned>(size.y - 1 - position.y * scale), &colour))
        return;
    const std::function<void(uint32_t)> take = picked; // it may end the picking, and with it this one
    take(0xFF000000u | colour.rgbBlue << 16 | colour.rgbGreen << 8 | colour.rgbRed);
}

// -- The menu -----------------------------------------------------------------------------------------------

static void AddCommand(wxMenu& menu, const IMovieWindowOwner& owner, CommandId command, const char* label)
{
    const CommandState state = owner.StateOf(command);
    wxMenuItem* const item =
        menu.Append(command, Translated(label), wxString(), state.checked ? wxITEM_CHECK : wxITEM_NORMAL);
    if (state.checked)
        item->Check(*state.checked);
    item->Enable(state.enabled);
}

static wxMenu* MakeCompareMenu(const IMovieWindowOwner& owner)
{
    auto* const menu = new wxMenu;
    AddCommand(*menu, owner, Command_LeftFrameActive, "Set Left Frame Active");
    AddCommand(*menu, owner, Command_RightFrameActive, "Set Right Frame Active");
    menu->AppendSeparator();
    AddCommand(*menu, owner, Command_ViewSideBySide, "View Side By Side");
    auto* const stacked = new wxMenu;
    AddCommand(*stacked, owner, Command_ViewStacked25, "25% Opacity");
    AddCommand(*stacked, owner, Command_ViewStacked50, "50% Opacity");
    AddCommand(*stacked, owner, Command_ViewStacked75, "75% Opacity");
    menu->AppendSubMenu(stacked, Translated("View Stacked"));
    menu->AppendSeparator();
    AddCommand(*menu, owner, Command_StopCompare, "Stop Compare");
    return menu;
}

void MovieInput::OnRightDown(wxMouseEvent& event)
{
    wxMenu menu;
    for (const ToolEntry& tool : toolTable)
        AddPicture(*menu.Append(tool.command, Translated(tool.name)),
                   ResourceBase::BitmapFromResource(tool.picture));
    menu.AppendSeparator();
    menu.AppendSubMenu(MakeCompareMenu(owner), Translated("Compare"));
    const int chosen = window.GetPopupMenuSelectionFromUser(menu, event.GetPosition());
    if (chosen != wxID_NONE)
        owner.RunCommand(static_cast<CommandId>(chosen));
}
