#pragma once

#include "tests/support/ScreenPicture.h"
#include "tests/support/SessionWindow.h"
#include "widgets/viewing/AttachViewingWindows.h"

#include <wx/slider.h>

#include <cstdlib>
#include <string>

/// The session window on the right of the screen, with room for a tool window on its left.
class ViewingWindows : public SessionWindow
{
protected:
    ViewingWindows()
    {
        AttachViewingWindows(*frame);
        frame->SetSize(800, 30, 780, 600);
    }

    /// A picture of one colour, 0xrrggbb, in the shape of 16:9.
    void AddCard(MovieIndex movie, int colour)
    {
        wxImage card(64, 36);
        card.SetRGB(wxRect(0, 0, 64, 36), colour >> 16, colour >> 8 & 255, colour & 255);
        const std::string path = home / ("card" + std::to_string(movie.ToNumber()) + ".png");
        ASSERT_TRUE(card.SaveFile(wxString::FromUTF8(path)));
        AddFilm(movie, path);
        frame->UpdateUserInterface();
        WaitFor([this] { return frame->GetMovieWindow().GetViewSize().height > 400; });
    }

    wxTopLevelWindow& Open(CommandId command, const std::string& title)
    {
        frame->RunCommand(command);
        wxTopLevelWindow& window = WaitForWindow(title);
        ShowWindow(window);
        window.Move(0, 30);
        ShowWindow(window);
        return window;
    }

    /// Until the view has that colour, give or take one, at fractions of its width and height.
    void WaitForColour(int colour, double x = 0.5, double y = 0.5, Caller caller = Caller::current())
    {
        const Stopwatch waited;
        const auto isThere = [&] {
            const ScreenPicture picture(frame->GetMovieWindow());
            const int seen = picture.GetPixel(int(x * picture.GetWidth()), int(y * picture.GetHeight()));
            if (waited.ElapsedSeconds() > patienceInSeconds - 1)
                FailAndEnd(FormatText("expected the colour %06x, but %06x is seen", colour, seen), caller);
            const auto isNear = [&](int shift) {
                return std::abs((seen >> shift & 255) - (colour >> shift & 255)) <= 1;
            };
            return isNear(0) && isNear(8) && isNear(16);
        };
        WaitFor(isThere, caller);
    }

    /// One step of a drag: wxEVT_SCROLL_THUMBTRACK while the thumb is held, wxEVT_SCROLL_CHANGED when it is
    /// let go.
    static void DragSlider(wxSlider& slider, wxEventType step, int position)
    {
        slider.SetValue(position);
        wxScrollEvent scrolled(step, slider.GetId(), position, wxHORIZONTAL);
        slider.ProcessWindowEvent(scrolled);
        wxCommandEvent moved(wxEVT_SLIDER, slider.GetId());
        slider.ProcessWindowEvent(moved);
    }

    /// To an exact position, which the pointer cannot hit.
    static void Slide(wxWindow& window, const std::string& name, int position)
    {
        auto& slider = Find<wxSlider>(window, name);
        ASSERT_TRUE(slider.IsEnabled()) << name;
        slider.SetFocus();
        slider.SetValue(position);
        wxCommandEvent moved(wxEVT_SLIDER, slider.GetId());
        slider.ProcessWindowEvent(moved);
    }

    MovieListEntry GetItem(MovieIndex movie) const
    {
        return controller->GetState()->playList.GetEntry(movie);
    }
};
