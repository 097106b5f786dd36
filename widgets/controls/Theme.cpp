/*
 * Turns colours meant for light ground into ones that can be read on whatever ground is there now.
 * Contrast is worked out from luminance, and both the test for dark ground and the search for a
 * readable colour rest on it. The colour wanted for a label is stored with its GTK widget, so that
 * a new ground starts from that colour again and not from the form last painted.
 */
#include "widgets/controls/Theme.h"

#include <wx/gdicmn.h>
#include <wx/settings.h>
#include <wx/window.h>

#include <algorithm>
#include <cmath>

#include <gtk/gtk.h>

namespace
{

constexpr double leastContrast = 4.5;

/// Under this name a label's widget keeps the colour that was asked for.
constexpr const char* wantedColour = "quorvane-text-colour";

double GetLuminance(const wxColour& colour)
{
    const auto linear = [](int channel) {
        const double value = channel / 255.0;
        return value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(colour.Red()) + 0.7152 * linear(colour.Green()) + 0.0722 * linear(colour.Blue());
}

int GetHighest(const wxColour& colour)
{
    return std::max({colour.Red(), colour.Green(), colour.Blue()});
}

int GetLowest(const wxColour& colour)
{
    return std::min({colour.Red(), colour.Green(), colour.Blue()});
}

unsigned char ToChannel(double value)
{
    return static_cast<unsigned char>(std::clamp(std::lround(value), 0L, 255L));
}

/// A text stands out on dark ground about as much as it does on white, but a hue must not fade to white.
double GetContrastForDarkGround(const wxColour& colour)
{
    // Channels less than 32 apart count as grey. Black, with a contrast of 21 on white, is then
    // held to 11, while pure blue, with about 8.6, is held to 5.5.
    const bool isGrey = GetHighest(colour) - GetLowest(colour) < 32;
    return std::clamp(GetContrast(colour, *wxWHITE), leastContrast, isGrey ? 11.0 : 5.5);
}

} // namespace

bool IsDark(const wxColour& ground)
{
    return GetContrast(ground, *wxWHITE) > GetContrast(ground, *wxBLACK);
}

bool IsDarkTheme()
{
    return IsDark(wxSystemSettings::GetColour(wxSYS_COLOUR_BTNFACE));
}

wxColour GetGround(const wxWindow& window)
{
    // The walk ends at a top-level window, so that a dialog does not take the ground of the window
    // that owns it.
    for (const wxWindow* at = &window; at; at = at->IsTopLevel() ? nullptr : at->GetParent()) {
        if (at->UseBackgroundColour())
            return at->GetBackgroundColour();
    }
    return wxSystemSettings::GetColour(wxSYS_COLOUR_BTNFACE);
}

void KeepDialogGround(wxWindow& frame)
{
    const auto take = [&frame] {
        frame.SetBackgroundColour(wxSystemSettings::GetColour(wxSYS_COLOUR_BTNFACE));
    };
    take();
    // The handler refers to the frame, which is fine because it is bound to that same frame. Skip
    // lets the toolkit handle the event as well.
    frame.Bind(wxEVT_SYS_COLOUR_CHANGED, [take](wxSysColourChangedEvent& event) {
        take();
        event.Skip();
    });
}

wxColour ReadableOn(const wxColour& ground, const wxColour& colour)
{
    const bool dark = IsDark(ground);
    const double wanted = dark ? GetContrastForDarkGround(colour) : leastContrast;
    const wxColour& extreme = dark ? *wxWHITE : *wxBLACK;
    constexpr int steps = 32;
    // Step 0 is the colour itself, so one with enough contrast comes back unchanged. White or
    // black remains when no step suffices: the contrasts of a ground with both multiply to 21, so
    // the better one has at least 4.58.
    for (int step = 0; step < steps; ++step) {
        const wxColour tried = Mix(colour, extreme, static_cast<double>(step) / steps);
        if (GetContrast(tried, ground) >= wanted)
            return tried;
    }
    return extreme;
}

void SetTextColour(wxWindow& window, const wxColour& colour)
{
    // The widget owns the copy: GLib calls the deleter when a later colour replaces it or the
    // widget goes away.
    g_object_set_data_full(G_OBJECT(window.GetHandle()), wantedColour, new wxColour(colour),
                           [](void* kept) { delete static_cast<wxColour*>(kept); });
    window.SetForegroundColour(ReadableOn(GetGround(window), colour));
}

void RenewTextColour(wxWindow& window)
{
    if (!window.UseForegroundColour())
        return;
    if (const void* const kept = g_object_get_data(G_OBJECT(window.GetHandle()), wantedColour))
        window.SetForegroundColour(ReadableOn(GetGround(window), *static_cast<const wxColour*>(kept)));
}

wxColour ThemedFill(const wxColour& colour)
{
    if (!IsDarkTheme() || IsDark(colour))
        return colour;
    const wxColour ground = wxSystemSettings::GetColour(wxSYS_COLOUR_LISTBOX);
    // White gives no shade and no hue, so it becomes the ground itself. With (237, 243, 254) on a
    // ground of 30, the shade is 0.6 and the hue adds 0, 2.4 and 6.8, which makes (31, 33, 37).
    const double shade = (255 - GetHighest(colour)) * 0.6;
    const auto channel = [&](int under, int own) {
        return ToChannel(under + shade + (own - GetLowest(colour)) * 0.4);
    };
    return wxColour(channel(ground.Red(), colour.Red()), channel(ground.Green(), colour.Green()),
                    channel(ground.Blue(), colour.Blue()));
}

wxColour Mix(const wxColour& from, const wxColour& to, double part)
{
    const auto mix = [part](int one, int other) { return ToChannel(one + (other - one) * part); };
    return wxColour(mix(from.Red(), to.Red()), mix(from.Green(), to.Green()), mix(from.Blue(), to.Blue()));
}

double GetContrast(const wxColour& one, const wxColour& other)
{
    const double first = GetLuminance(one) + 0.05, second = GetLuminance(other) + 0.05;
    return std::max(first, second) / std::min(first, second);
}
