#include "widgets/session/WindowSizes.h"

#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/session/SessionTimers.h"

#include <wx/display.h>

#include <gtk/gtk.h>

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

namespace
{

wxRect GetWorkArea(const wxWindow& window)
{
    const int display = wxDisplay::GetFromWindow(&window);
    return wxDisplay(display == wxNOT_FOUND ? 0u : static_cast<unsigned>(display)).GetClientArea();
}

/// The room that the picture has, also while it is hidden.
wxSize GetViewSize(const SessionFrame& frame)
{
    return frame.GetMovieWindow().GetParent()->GetSize();
}

/// Full screen or maximised, as the window manager has last reported it.
bool FillsDisplay(const wxWindow& window)
{
    GdkWindow* const native = gtk_widget_get_window(window.GetHandle());
    return native &&
           gdk_window_get_state(native) & (GDK_WINDOW_STATE_MAXIMIZED | GDK_WINDOW_STATE_FULLSCREEN);
}

/// The toolkit makes no window narrower, whatever size it is asked for.
int GetMenuWidth(const SessionFrame& frame)
{
    int width = 0;
    gtk_widget_get_preferred_width(frame.GetHandle(), &width, nullptr);
    return width;
}

void LeaveFullScreen(SessionFrame& frame)
{
    frame.RunCommand(Command_LeaveFullScreen);
}

void SetNonScaled(SessionFrame& frame, bool on)
{
    Preferences::GetInstance().Set(&ApplicationPreferences::RenderFrameNonScaled, on);
    frame.RedrawMovie();
}

/// Sizes the window around a picture. While ViewState::windowAtMediaSize is on it does so for each item,
/// until the user gives the window another size.
class WindowSizer : public ISessionPanel, public wxEvtHandler
{
public:
    explicit WindowSizer(SessionFrame& frame) : frame(frame), restoring([this] { WaitForWindowManager(); })
    {
        frame.Attach(*this);
        frame.Bind(wxEVT_SIZE, &WindowSizer::OnSize, this);
    }

    void SetMovieScale(float scale)
    {
        frame.GetMovieWindow().UpdateAspectScale();
        SetMovieViewSize(GetScaledMediaSize(scale));
    }

    void FollowMedia(bool on)
    {
        frame.GetSessionState()->view->windowAtMediaSize = on;
        ownSizes.clear();
        if (on)
            SetMovieScale(1);
    }

    void OnSessionChange(SessionChange change) override
    {
        if (!frame.IsMediaOpen() || !frame.GetSessionState()->view->windowAtMediaSize)
            return;
        if (change == SessionChange::Everything)
            frame.GetMovieWindow().UpdateAspectScale();
        if (const wxSize size = GetScaledMediaSize(1); size != wanted)
            SetMovieViewSize(size);
    }
    void HidePanel() override { restoring.Stop(); }

private:
    wxSize GetScaledMediaSize(float scale) const
    {
        const MovieWindowDisplay& picture = frame.GetMovieWindow();
        const QVPoint<float> aspect = frame.GetSessionState()->view->aspectScale;
        const auto length = [&](int pixels, float stretch) {
            const auto scaled = static_cast<float>(static_cast<int>(static_cast<float>(pixels) * scale));
            return picture.FromPhys(static_cast<int>(scaled * stretch));
        };
        return {length(picture.GetImageWidth(), aspect.x), length(picture.GetImageHeight(), aspect.y)};
    }

    void SetMovieViewSize(const wxSize& size)
    {
        wanted = size;
        if (!FillsDisplay(frame) && !frame.IsFullScreen()) {
            Resize();
            return;
        }
        checks = 0;
        restoring.Start(100);
        LeaveFullScreen(frame);
        frame.Maximize(false);
    }

    /// A size that is asked for before the window has its frame and its old size back would be lost.
    void WaitForWindowManager()
    {
        constexpr int mostChecks = 30;
        const bool isAtRest = std::exchange(lastSize, frame.GetSize()) == frame.GetSize() && checks > 0;
        if (++checks < mostChecks && (FillsDisplay(frame) || !isAtRest))
            return;
        restoring.Stop();
        Resize();
    }

    /// The whole window stays on the display, with its bars.
    void Resize()
    {
        const wxSize least(766, 424);
        const wxRect area = GetWorkArea(frame);
        frame.Layout();
        wxSize view = wanted.x < least.x && wanted.y < least.y ? least : wanted;
        view.DecTo(area.GetSize() - (frame.GetSize() - GetViewSize(frame)));
        wxSize client = view + frame.GetClientSize() - GetViewSize(frame);
        client.IncTo(frame.GetMinClientSize());
        client.IncTo(wxSize(GetMenuWidth(frame), 0)); // else its real size would pass for the user's choice
        for (const wxSize& size : {frame.GetClientSize(), client})
            if (!IsOwnSize(size))
                ownSizes.push_back(size);
        frame.SetClientSize(client);

        const wxRect place = frame.GetRect();
        const wxPoint inside(std::max(area.x, std::min(place.x, area.GetRight() + 1 - place.width)),
                             std::max(area.y, std::min(place.y, area.GetBottom() + 1 - place.height)));
        if (inside != place.GetPosition())
            frame.Move(inside);
    }

    bool IsOwnSize(const wxSize& size) const { return std::ranges::find(ownSizes, size) != ownSizes.end(); }

    void OnSize(wxSizeEvent& event)
    {
        event.Skip();
        if (!restoring.IsRunning() && !IsOwnSize(frame.GetClientSize()))
            FollowMedia(false);
    }

    SessionFrame& frame;
    wxSize wanted; ///< for the picture, before it is fitted to the display
    /// The client sizes that were not the user's doing. The window manager may report each of them late.
    std::vector<wxSize> ownSizes;
    CallTimer restoring;
    int checks = 0;
    wxSize lastSize;
};

bool ShowsMedia(const SessionFrame& frame)
{
    return frame.IsMediaOpen() && frame.HasCurrentMovie();
}

} // namespace

wxSize GetDisplayClientSize(const wxWindow& window)
{
    return GetWorkArea(window).GetSize();
}

bool IsViewTooSmall(const SessionFrame& frame, const wxSize& view)
{
    const wxSize display = GetDisplayClientSize(frame);
    return view.x > display.x || frame.GetSize().y - GetViewSize(frame).y + view.y > display.y;
}

bool FitsOnDisplay(const SessionFrame& frame, const wxSize& view)
{
    return frame.IsMediaOpen() && !IsViewTooSmall(frame, view);
}

void AttachSizeCommands(SessionFrame& frame)
{
    const auto sizer = std::make_shared<WindowSizer>(frame); // lives as long as the commands
    // A picture that is too large gets what room there is, so only the least one has to fit.
    const auto hasRoom = [&frame] {
        return CommandState{ShowsMedia(frame) && FitsOnDisplay(frame, frame.GetMovieWindow().GetMinSize())};
    };
    const std::pair<int, float> scales[] = {
        {Command_HalfSize, 0.5f}, {Command_ActualSize, 1.0f}, {Command_DoubleSize, 2.0f}};
    for (const auto& row : scales)
        frame.Attach(row.first, {hasRoom, [&frame, sizer, scale = row.second] {
                                     sizer->FollowMedia(false);
                                     sizer->SetMovieScale(scale);
                                     SetNonScaled(frame, false);
                                 }});
    frame.Attach(Command_FitToScreen, {[&frame] { return CommandState{ShowsMedia(frame)}; },
                                       [&frame, sizer] {
                                           sizer->FollowMedia(false);
                                           LeaveFullScreen(frame);
                                           frame.Maximize();
                                           SetNonScaled(frame, false);
                                       }});

    const auto isNonScaled = []() -> bool { return Preferences::GetInstance()->RenderFrameNonScaled; };
    frame.Attach(Command_RenderNonScaled, {[&frame, isNonScaled] {
                                               return CommandState{ShowsMedia(frame), isNonScaled()};
                                           },
                                           [&frame, sizer, isNonScaled] {
                                               sizer->FollowMedia(false);
                                               SetNonScaled(frame, !isNonScaled());
                                           }});
    const auto follows = [&frame]() -> bool { return frame.GetSessionState()->view->windowAtMediaSize; };
    frame.Attach(Command_WindowAtMediaSize, {[&frame, follows] {
                                                 return CommandState{ShowsMedia(frame), follows()};
                                             },
                                             [&frame, sizer, follows] {
                                                 SetNonScaled(frame, false);
                                                 sizer->FollowMedia(!follows());
                                             }});
}
