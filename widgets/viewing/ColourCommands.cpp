#include "widgets/viewing/ColourCommands.h"

#include "common/colour/OcioInterface.h"
#include "common/foundations/GuiQueue.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/viewing/ColourGradingPanel.h"
#include "widgets/viewing/Grading.h"

namespace
{

using MenuItems = std::vector<SessionFrame::MenuItem>;

bool MayGrade(const SessionFrame& frame)
{
    return frame.IsMediaOpen() && frame.HasCurrentMovie() && frame.MayDrawNow() &&
           frame.GetMovieWindow().IsColourGraphAvailable();
}

bool MayChangeGrading(const SessionFrame& frame)
{
    return MayGrade(frame) && GetGrading(frame).enabled;
}

MenuItems ListNames(const SessionFrame& frame, const OcioInterface::Names& names, const std::string& chosen,
                    const std::function<void(const std::string&)>& choose)
{
    const bool enabled = frame.HasCurrentMovie() && Preferences::GetInstance()->UseColourGlue;
    MenuItems items;
    for (const std::string& name : names)
        items.push_back({name, [choose, name] { choose(name); }, {enabled, name == chosen}});
    return items;
}

MenuItems ListColourSpaces(SessionFrame& frame)
{
    const MovieIndex movie = frame.GetCurrentMovieIndex();
    const OcioInterface& ocio = GetOcioConfiguration();
    std::string chosen;
    if (const LockedEntry item = frame.GetSessionState()->playList.GetLockedEntry(movie))
        chosen = ocio.GetColourSpaceOf(*item);
    return ListNames(frame, ocio.GetColourSpaces(true), chosen,
                     [&frame](const std::string& name) { SetColourSpace(frame, name, true); });
}

MenuItems ListViews(SessionFrame& frame)
{
    OcioInterface& ocio = GetOcioConfiguration();
    return ListNames(frame, ocio.GetViews(true), ocio.GetView(true),
                     [&frame, &ocio](const std::string& name) {
                         ocio.SetView(name);
                         ShowOcioChange(frame);
                     });
}

/// The layers of a picture are its frames, so everybody goes to the chosen one.
MenuItems ListLayers(SessionFrame& frame)
{
    MenuItems items;
    for (const std::string& name : frame.GetMovieWindow().GetMediaHolder().GetLayerNames()) {
        const int layer = static_cast<int>(items.size());
        CommandState state{frame.MayControl()};
        if (layer == frame.GetCurrentFrame())
            state.checked = true;
        const auto show = [&frame, layer] {
            frame.GetSessionController()->GetOperations().SetPlayState(0, layer);
        };
        items.push_back({name, show, state});
    }
    return items;
}

} // namespace

void AttachColourCommands(SessionFrame& frame)
{
    // Else colours would be judged that are not those of the production.
    if (const std::string refusal = LoadStartConfig(GetOcioConfiguration()); !refusal.empty()) {
        const std::string path = Preferences::GetInstance()->OcioConfigPath;
        RunLater([path, refusal] { TellUnreadableConfig(path, refusal); });
    }
    frame.Attach(Command_ColourGrading, {[&frame] { return CommandState{MayGrade(frame)}; },
                                         [&frame] { ColourGradingPanel::instance.Open(frame); }});
    frame.Attach(Command_ApplyColourGrading,
                 {[&frame] {
                      return CommandState{MayGrade(frame), frame.IsMediaOpen() && GetGrading(frame).enabled};
                  },
                  [&frame] { ToggleGrading(frame); }});
    frame.Attach(Command_CopyColourSettings, {[&frame] { return CommandState{MayChangeGrading(frame)}; },
                                              [&frame] { CopyGrading(frame); }});
    const auto mayPaste = [&frame] {
        return CommandState{MayChangeGrading(frame) &&
                            frame.GetSessionController()->GetMedia().HasCopiedColourSettings()};
    };
    frame.Attach(Command_PasteColourSettings, {mayPaste, [&frame] { PasteGrading(frame); }});
    for (const auto& command : channelCommands) {
        const ColourChannels channels = command.second;
        const auto state = [&frame, channels] {
            return CommandState{MayChangeGrading(frame), GetGrading(frame).activeChannels == channels};
        };
        frame.Attach(command.first, {state, [&frame, channels] { ToggleChannelView(frame, channels); }});
    }

    frame.AttachMenu(Command_InputColourSpaceMenu, [&frame] { return ListColourSpaces(frame); });
    frame.AttachMenu(Command_OutputColourSpaceMenu, [&frame] { return ListViews(frame); });
    frame.AttachMenu(Command_LayersMenu, [&frame] { return ListLayers(frame); });
}
