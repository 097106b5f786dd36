#include "widgets/viewing/AttachViewingWindows.h"

#include "widgets/session/SessionFrame.h"
#include "widgets/viewing/ColourPickerDialog.h"
#include "widgets/viewing/GhostingPanel.h"

static void AttachColourPicker(SessionFrame& frame)
{
    using Mode = ColourPickerDialog::Mode;
    const auto mayDraw = [&frame] { return CommandState{frame.MayDrawNow()}; };
    const auto edit = [&frame](Mode mode) { ColourPickerDialog::instance.Open(frame).Edit(mode); };
    frame.Attach(Command_DrawingColour, {mayDraw, [edit] { edit(Mode::LineColour); }});
    frame.Attach(Command_TextColour, {mayDraw, [&frame, edit] {
                                          edit(Mode::TextColour);
                                          frame.RunCommand(Command_TextTool);
                                      }});
}

void AttachViewingWindows(SessionFrame& frame)
{
    AttachColourPicker(frame);
    frame.Attach(Command_Ghosting,
                 {[&frame] { return CommandState{frame.IsMediaOpen() && frame.MayDrawNow()}; },
                  [&frame] { GhostingPanel::instance.Open(frame).Refresh(); }});
}
