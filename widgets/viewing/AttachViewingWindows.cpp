#include "widgets/viewing/AttachViewingWindows.h"

#include "common/session/SessionState.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/viewing/ColourCommands.h"
#include "widgets/viewing/ColourPickerDialog.h"
#include "widgets/viewing/FramePlaybackDialog.h"
#include "widgets/viewing/GhostingPanel.h"
#include "widgets/viewing/Masking.h"
#include "widgets/viewing/MaskingPanel.h"
#include "widgets/viewing/StereoOptions.h"
#include "widgets/viewing/Video360Dialog.h"
#include "widgets/viewing/ViewModes.h"

static void AttachColourPicker(SessionFrame& frame)
{
    using Mode = ColourPickerDialog::Mode;
    const auto mayDraw = [&frame] { return CommandState{frame.MayDraw()}; }; // as with the tools
    const auto edit = [&frame](Mode mode) { ColourPickerDialog::instance.Open(frame).Edit(mode); };
    frame.Attach(Command_DrawingColour, {mayDraw, [edit] { edit(Mode::LineColour); }});
    frame.Attach(Command_TextColour, {mayDraw, [&frame, edit] {
                                          edit(Mode::TextColour);
                                          frame.RunCommand(Command_TextTool);
                                      }});
}

static void AttachMasking(SessionFrame& frame)
{
    const auto mayMask = [&frame] {
        return frame.IsMediaOpen() && frame.HasCurrentMovie() && frame.MayDrawNow();
    };
    frame.Attach(Command_Masking, {[mayMask] { return CommandState{mayMask()}; },
                                   [&frame] { MaskingPanel::instance.Open(frame); }});
    frame.Attach(Command_EnableMasking, {[&frame, mayMask] {
                                             return CommandState{mayMask(), GetMask(frame).IsEnabled()};
                                         },
                                         [&frame] { ToggleMask(frame); }});
}

static void AttachViewModes(SessionFrame& frame)
{
    const auto isStereo = [&frame] { return frame.GetSessionState()->view->stereoEnabled; };
    frame.Attach(Command_StereoSettings, {nullptr, [&frame] { StereoOptions::instance.Open(frame); }});
    frame.Attach(Command_EnableStereo,
                 {[&frame, isStereo] {
                      const bool may = isStereo() || MayEndOtherModes(frame);
                      return CommandState{may && frame.IsMediaOpen() && frame.HasCurrentMovie(), isStereo()};
                  },
                  [&frame, isStereo] { SetStereoEnabled(frame, !isStereo()); }});
    frame.Attach(Command_360Video, {[&frame] { return CommandState{frame.IsMediaOpen()}; },
                                    [&frame] { Video360Dialog::instance.Open(frame); }});
}

void AttachViewingWindows(SessionFrame& frame)
{
    AttachColourPicker(frame);
    AttachColourCommands(frame);
    AttachMasking(frame);
    AttachViewModes(frame);
    frame.Attach(Command_FramePlayback, {nullptr, [&frame] { FramePlaybackDialog::instance.Open(frame); }});
    frame.Attach(Command_Ghosting,
                 {[&frame] { return CommandState{frame.IsMediaOpen() && frame.MayDrawNow()}; },
                  [&frame] { GhostingPanel::instance.Open(frame).Refresh(); }});
}
