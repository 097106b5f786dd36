#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/session/AttachCommands.h"
#include "widgets/session/MovieInspector.h"
#include "widgets/session/SessionFrame.h"

#include <memory>

namespace
{

void ShowEyes(SessionFrame& frame, StereoEyes eyes)
{
    StereoDisplaySettings settings = frame.GetSessionState()->view->stereo;
    settings.eyes = eyes;
    Preferences::GetInstance().Set(&ApplicationPreferences::StereoEyes, eyes);
    frame.GetSessionController()->GetOperations().SetStereoDisplaySettings(settings);
}

} // namespace

void AttachViewCommands(SessionFrame& frame)
{
    const auto isFullScreen = [&frame] { return frame.GetSessionState()->view->fullScreen; };
    frame.Attach(Command_FullScreen,
                 {[&frame, isFullScreen] {
                      return CommandState{frame.HasCurrentMovie() && frame.IsMediaOpen() && !isFullScreen()};
                  },
                  [&frame] { frame.ToggleFullScreen(); }});
    frame.Attach(Command_LeaveFullScreen, {[isFullScreen] { return CommandState{isFullScreen()}; },
                                           [&frame] { frame.ToggleFullScreen(); }});
    const auto inspector = std::make_shared<OneWindow<MovieInspector>>();
    frame.Attach(Command_ShowInspector,
                 {nullptr, [&frame, inspector] { inspector->Open(frame).UpdateMovieInfo(); }});
    for (const StereoEyes eyes : {StereoEyes_Both, StereoEyes_Left, StereoEyes_Right, StereoEyes_Swapped})
        frame.Attach(Command_StereoEyesBoth + static_cast<int>(eyes),
                     {[&frame] {
                          return CommandState{frame.HasCurrentMovie() &&
                                              frame.GetSessionState()->view->stereoEnabled};
                      },
                      [&frame, eyes] { ShowEyes(frame, eyes); }});
}
