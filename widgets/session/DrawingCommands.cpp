#include "common/operations/SessionOperations.h"
#include "common/operations/ShownFrames.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/controls/MenuPictures.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/movie/ToolTable.h"
#include "widgets/session/AttachCommands.h"
#include "widgets/session/SessionFrame.h"

#include <wx/menu.h>

#include <algorithm>
#include <optional>
#include <vector>

namespace
{

void SelectTool(SessionFrame& frame, DrawingTool tool)
{
    frame.GetMovieWindow().SelectTool(tool);
    frame.UpdateToolIcon();
    frame.SetBrushCursorVisible(HasBrush(tool) && frame.MayDrawNow());
}

void ChooseTool(SessionFrame& frame)
{
    wxMenu menu;
    for (const ToolEntry& tool : toolTable) {
        wxMenuItem* const item = menu.AppendCheckItem(tool.command, Translated(tool.name));
        AddPicture(*item, ResourceBase::BitmapFromResource(tool.picture));
        item->Check(tool.tool == frame.GetSessionState()->drawingTool);
        item->Enable(frame.StateOf(tool.command).enabled);
    }
    const int chosen =
        frame.FindWindow(Command_ChooseTool)->GetPopupMenuSelectionFromUser(menu, wxPoint(0, 0));
    if (chosen != wxID_NONE)
        frame.RunCommand(static_cast<CommandId>(chosen));
}

/// Only pencil and eraser have a thickness: with any other tool one wants to draw lines now.
void SetThickness(SessionFrame& frame, float thickness)
{
    Preferences::GetInstance().Set(&ApplicationPreferences::LineThickness, thickness);
    if (!HasBrush(frame.GetSessionState()->drawingTool))
        frame.RunCommand(Command_PencilTool);
    frame.RedrawMovie();
}

struct Thickness {
    int command;
    float value;
};
constexpr Thickness thicknesses[] = {
    {Command_LineThickness1, 1},   {Command_LineThickness2, 2},   {Command_LineThickness4, 4},
    {Command_LineThickness8, 8},   {Command_LineThickness16, 16}, {Command_LineThickness32, 32},
    {Command_LineThickness64, 64},
};

/// Where undo or redo has something to do: on the frame that is looked at, or else on the one beside it.
std::optional<FrameIdentifier> FindFrame(const SessionFrame& frame,
                                         bool (SessionState::*has)(FrameIdentifier) const)
{
    std::vector<FrameIdentifier> shown = GetShownFrames(*frame.GetSessionController());
    shown.insert(shown.begin(), GetFrameLookedAt(*frame.GetSessionController()));
    const auto found = std::ranges::find_if(
        shown, [&](const FrameIdentifier& place) { return ((*frame.GetSessionState()).*has)(place); });
    return found == shown.end() ? std::nullopt : std::optional(*found);
}

} // namespace

void AttachDrawingCommands(SessionFrame& frame)
{
    frame.GetMovieWindow().EnableTools(frame.GetSessionController());

    // Also while a film plays without its drawings: one chooses tool and brush, and then pauses. And what is
    // typed for a text box that was drawn too early runs no shortcuts only if the text tool is the chosen
    // one.
    const auto mayDraw = [&frame] { return CommandState{frame.MayDraw()}; };
    for (const ToolEntry& tool : toolTable) {
        const auto getState = [&frame, tool] {
            return CommandState{frame.MayDraw() && (tool.tool != Tool_Zoom || frame.IsMediaOpen())};
        };
        frame.Attach(tool.command, {getState, [&frame, tool] { SelectTool(frame, tool.tool); }});
    }
    frame.Attach(Command_ChooseTool,
                 {[&frame] { return CommandState{frame.MayDraw() && frame.HasCurrentMovie()}; },
                  [&frame] { ChooseTool(frame); }});

    for (const Thickness& thickness : thicknesses)
        frame.Attach(thickness.command, {[&frame, mayDraw, thickness] {
                                             CommandState state = mayDraw();
                                             state.checked =
                                                 Preferences::GetInstance()->LineThickness == thickness.value;
                                             return state;
                                         },
                                         [&frame, thickness] { SetThickness(frame, thickness.value); }});
    const auto scale = [&frame](float factor) {
        const float thickness = Preferences::GetInstance()->LineThickness;
        SetThickness(frame, std::clamp(thickness * factor, 1.0f, 64.0f));
    };
    frame.Attach(Command_ThickerLine, {mayDraw, [=] { scale(2); }});
    frame.Attach(Command_ThinnerLine, {mayDraw, [=] { scale(0.5f); }});

    const auto attachHistory = [&frame](int command, bool (SessionState::*has)(FrameIdentifier) const,
                                        void (SessionOperations::*change)(MovieIndex movie, int frame)) {
        const auto getState = [&frame, has] {
            const bool isStill = frame.GetPlaybackSpeed() == 0 && frame.MayDraw();
            return CommandState{isStill && FindFrame(frame, has)};
        };
        frame.Attach(command, {getState, [&frame, has, change] {
                                   if (const std::optional<FrameIdentifier> place = FindFrame(frame, has))
                                       (frame.GetSessionController()->GetOperations().*
                                        change)(place->movieIndex, place->frame);
                               }});
    };
    attachHistory(Command_Undo, &SessionState::CanUndo, &SessionOperations::Undo);
    attachHistory(Command_Redo, &SessionState::CanRedo, &SessionOperations::Redo);
}
