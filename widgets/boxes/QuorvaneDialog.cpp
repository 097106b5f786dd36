#include "widgets/boxes/QuorvaneDialog.h"

#include "common/foundations/Timing.h"
#include "widgets/boxes/ShowWhenUsable.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"

#include <wx/button.h>
#include <wx/display.h>
#include <wx/eventfilter.h>
#include <wx/scrolwin.h>
#include <wx/settings.h>
#include <wx/sizer.h>
#include <wx/statbmp.h>
#include <wx/stattext.h>

#include <gtk/gtk.h>

#include <algorithm>
#include <utility>

namespace
{

long GetStyle(QuorvaneDialog::Leave leave)
{
    return leave == QuorvaneDialog::Leave::ByButtons ? wxCAPTION : wxCAPTION | wxSYSTEM_MENU | wxCLOSE_BOX;
}

/// The picture of the logo, or on a denser screen the large picture of the same mark in the program's icon.
wxBitmap GetLogo(const wxWindow& window)
{
    const int side = ScaledForText(75);
    const double density = window.GetContentScaleFactor();
    if (side * density <= 75)
        return ResourceBase::BitmapFromResource("../Images/AboutLogo.png");
    wxBitmap large;
    large.CopyFromIcon(ResourceBase::IconsFromResource("../Images/Quorvane.ico")
                           .GetIcon(wxSize(256, 256), wxIconBundle::FALLBACK_NEAREST_LARGER));
    const int pixels = static_cast<int>(side * density);
    return wxBitmap(large.ConvertToImage().Scale(pixels, pixels, wxIMAGE_QUALITY_HIGH), wxBITMAP_SCREEN_DEPTH,
                    density);
}

/// A window that is still on its way to the screen would arrive in front of a dialog and block the program.
/// Nor is its middle known yet: window managers show it first and then move it to its place.
void WaitUntilPlaced(const wxWindowRef& window)
{
    if (!window || !window->IsShown() || gtk_widget_get_mapped(window->GetHandle()))
        return;
    const Stopwatch waited;
    Stopwatch still;
    wxPoint place;
    while (window && still.GetElapsedMs() < 150 && waited.ElapsedSeconds() < 1) {
        while (gtk_events_pending())
            gtk_main_iteration();
        wxMilliSleep(5);
        if (window && window->GetPosition() != place) {
            place = window->GetPosition();
            still.Start();
        }
    }
}

/// An older modal dialog that stays on top would cover the new one, and take no clicks itself. So the new one
/// belongs to it for as long as it is shown.
void KeepAboveOlderDialog(GtkWindow* dialog)
{
    GtkWidget* const older = gtk_grab_get_current();
    if (!older || !GTK_IS_WINDOW(older) || GTK_WINDOW(older) == dialog ||
        !gtk_window_get_modal(GTK_WINDOW(older)))
        return;
    gtk_window_set_transient_for(dialog, GTK_WINDOW(older));
    const auto handOn = +[](GtkWindow* hidden, GtkWindow* newer) {
        if (gtk_window_get_transient_for(newer) == hidden)
            gtk_window_set_transient_for(newer, gtk_window_get_transient_for(hidden));
    };
    g_signal_connect_object(older, "hide", G_CALLBACK(handOn), dialog, GConnectFlags{});
}

/// Window managers bring each window to the front that is clicked, also one that a modal dialog blocks. If it
/// covered the dialog, the program would seem frozen, so the dialog follows it.
class BlockedWindows : public wxEventFilter
{
public:
    static void Watch() { [[maybe_unused]] static const auto* const watch = new BlockedWindows; }

private:
    BlockedWindows() { wxEvtHandler::AddFilter(this); }

    int FilterEvent(wxEvent& event) override
    {
        if (event.GetEventType() != wxEVT_ACTIVATE || !static_cast<wxActivateEvent&>(event).GetActive())
            return Event_Skip;
        const auto* const window = dynamic_cast<wxTopLevelWindow*>(event.GetEventObject());
        if (!window || !window->GetHandle())
            return Event_Skip;
        GtkWindowGroup* const group = gtk_window_get_group(GTK_WINDOW(window->GetHandle()));
        GtkWidget* const dialog = gtk_window_group_get_current_grab(group);
        if (dialog && dialog != window->GetHandle() && GTK_IS_WINDOW(dialog) &&
            gtk_window_get_modal(GTK_WINDOW(dialog)) && gtk_widget_get_mapped(dialog))
            gdk_window_raise(gtk_widget_get_window(dialog));
        return Event_Skip;
    }
};

/// The toolkit sends no keys while the control that has the focus is disabled or hidden.
bool TakesKeys(GtkWindow* window)
{
    GtkWidget* const focused = gtk_window_get_focus(window);
    return focused && gtk_widget_is_sensitive(focused) && gtk_widget_get_mapped(focused);
}

gboolean PassEscape(GtkWindow* window, const GdkEvent* event, QuorvaneDialog* dialog)
{
    if (event->type != GDK_KEY_PRESS || event->key.keyval != GDK_KEY_Escape || TakesKeys(window))
        return FALSE;
    wxKeyEvent escape(wxEVT_CHAR_HOOK);
    escape.m_keyCode = WXK_ESCAPE;
    return dialog->ProcessWindowEvent(escape);
}

/// When somebody has last typed outside of modal dialogs. Buttons, menus and clicks end the typing: they may
/// have asked for the dialog that opens a moment later.
class TypingWatch : public wxEventFilter
{
public:
    static TypingWatch& Get()
    {
        static auto& watch = *new TypingWatch;
        return watch;
    }

    double lastKey = never; ///< Stopwatch::NowMs

private:
    static constexpr double never = -1e9;

    TypingWatch() { wxEvtHandler::AddFilter(this); }

    int FilterEvent(wxEvent& event) override
    {
        const wxEventType type = event.GetEventType();
        if (type == wxEVT_BUTTON || type == wxEVT_MENU || type == wxEVT_LEFT_DOWN)
            lastKey = never;
        else if (type == wxEVT_CHAR_HOOK && IsText(static_cast<wxKeyEvent&>(event)) &&
                 !IsInModalDialog(event.GetEventObject()))
            lastKey = Stopwatch::NowMs();
        return Event_Skip;
    }

    static bool IsText(const wxKeyEvent& event)
    {
        const wxChar character = event.GetUnicodeKey();
        return !event.HasModifiers() && character >= WXK_SPACE && character != WXK_DELETE;
    }

    static bool IsInModalDialog(wxObject* typedInto)
    {
        const auto* const dialog =
            dynamic_cast<wxDialog*>(wxGetTopLevelParent(dynamic_cast<wxWindow*>(typedInto)));
        return dialog && dialog->IsModal();
    }
};

/// Whoever types does not stop at once when a dialog opens by itself. What still comes, until there is a
/// pause, must not answer it before anybody has read it.
gboolean PassOverTyping(GtkWidget* dialog, const GdkEvent* event, gpointer)
{
    constexpr double pause = 1000;
    if (event->type != GDK_KEY_PRESS)
        return FALSE;
    if (double& lastKey = TypingWatch::Get().lastKey; Stopwatch::NowMs() - lastKey < pause) {
        lastKey = Stopwatch::NowMs();
        return TRUE;
    }
    g_signal_handlers_disconnect_by_func(dialog, reinterpret_cast<gpointer>(PassOverTyping), nullptr);
    return FALSE;
}

/// Not in the middle of a key or a click, which has then asked for the dialog.
bool OpensByItself()
{
    GdkEvent* const cause = gtk_get_current_event();
    if (cause)
        gdk_event_free(cause);
    return !cause;
}

} // namespace

QuorvaneDialog::QuorvaneDialog(wxWindow* parent, int id, std::string_view title, Leave leave, long moreStyles)
    : wxDialog(parent, id, Translated(title), wxDefaultPosition, wxDefaultSize, GetStyle(leave) | moreStyles),
      column(new wxBoxSizer(wxVERTICAL)), leave(leave)
{
    TypingWatch::Get();
    BlockedWindows::Watch();
    SetIcons(ResourceBase::IconsFromResource("../Images/Quorvane.ico"));
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(column, wxSizerFlags(1).Expand().Border());
    SetSizer(row);

    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent& event) {
        if (this->leave == Leave::ByButtons && event.CanVeto())
            event.Veto();
        else
            End(wxID_CANCEL);
    });
    endLater.Bind(wxEVT_TIMER, [this](wxTimerEvent&) {
        if (IsModal())
            EndModal(endCode);
    });
    g_signal_connect(GetHandle(), "event", G_CALLBACK(PassEscape), this);
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& event) {
        const bool escape = event.GetKeyCode() == WXK_ESCAPE && !event.HasAnyModifiers();
        if (escape && this->leave == Leave::Freely && !FindWindow(wxID_CANCEL) && !FindWindow(wxID_OK))
            Close();
        else
            event.Skip();
    });
}

int QuorvaneDialog::ShowModal()
{
    opening = true;
    endedEarly.reset();
    WaitUntilPlaced(GetParentForModalDialog());
    opening = false;
    if (endedEarly)
        return *endedEarly;
    if (centred)
        Centre();
    becomesModal = true;
    loopLevel = gtk_main_level() + 1;
    return wxDialog::ShowModal();
}

bool QuorvaneDialog::Show(bool show)
{
    // Only here: the toolkit's ShowModal sets the parent just before.
    if (std::exchange(becomesModal, false) && show) {
        KeepAboveOlderDialog(GTK_WINDOW(GetHandle()));
        if (OpensByItself())
            g_signal_connect(GetHandle(), "event", G_CALLBACK(PassOverTyping), nullptr);
    }
    if (!show)
        StopWaitingToShow(*this);
    return wxDialog::Show(show);
}

/// The toolkit only ever leaves the innermost main loop. While another one runs inside this dialog's, it
/// would leave that, and this dialog would never return.
void QuorvaneDialog::EndModal(int code)
{
    constexpr int milliseconds = 50;
    if (opening) {
        endedEarly = code;
    } else if (gtk_main_level() > loopLevel) {
        endCode = code;
        endLater.StartOnce(milliseconds);
    } else {
        wxDialog::EndModal(code);
    }
}

wxWindow* QuorvaneDialog::MakeLogo()
{
    return new wxStaticBitmap(this, wxID_STATIC, GetLogo(*this));
}

void QuorvaneDialog::AddLogo(int border)
{
    GetSizer()->Insert(0, MakeLogo(), wxSizerFlags().Border(wxALL, border));
}

wxStaticText* QuorvaneDialog::AddHeader(std::string_view text, int width)
{
    auto* header = new wxStaticText(this, wxID_STATIC, wxString());
    header->SetFont(MakeFont(10, true));
    header->SetLabelText(WrapText(*header, Translated(text), ScaledForText(width)));
    column->Add(header, wxSizerFlags().Border());
    return header;
}

wxStaticText* QuorvaneDialog::AddText(std::string_view text, int width)
{
    auto* label = new wxStaticText(this, wxID_STATIC, wxString());
    const auto wrap = [&](int pixels) {
        label->SetLabelText(WrapText(*label, Translated(text), ScaledForText(pixels)));
        return label->GetBestSize();
    };
    const int room = wxDisplay(this).GetClientArea().height / 2;
    if (wrap(width).y <= room) {
        column->Add(label, wxSizerFlags().Border());
        return label;
    }
    const wxSize size = wrap(std::max(width, 500));
    auto* box = new wxScrolledWindow(this, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxVSCROLL);
    gtk_scrolled_window_set_overlay_scrolling(GTK_SCROLLED_WINDOW(box->GetHandle()), FALSE);
    label->Reparent(box);
    box->SetSizer(new wxBoxSizer(wxVERTICAL));
    box->GetSizer()->Add(label, wxSizerFlags().Border(wxRIGHT, 10));
    box->SetScrollRate(0, label->GetCharHeight());
    box->SetMinSize(
        wxSize(size.x + 10 + wxSystemSettings::GetMetric(wxSYS_VSCROLL_X, this), std::min(size.y, room)));
    column->Add(box, wxSizerFlags(1).Expand().Border());
    return label;
}

void QuorvaneDialog::AddGap(int height)
{
    column->AddSpacer(height);
}

wxBoxSizer* QuorvaneDialog::GetButtonRow()
{
    if (!buttons) {
        buttons = new wxBoxSizer(wxHORIZONTAL);
        const auto& items = column->GetChildren();
        // Beside a tall logo the buttons stand at the bottom, unless there is something that fills the room.
        if (std::none_of(items.begin(), items.end(),
                         [](wxSizerItem* item) { return item->GetProportion() > 0; }))
            column->AddStretchSpacer();
        column->Add(buttons, wxSizerFlags().Right().Border(wxTOP));
    }
    return buttons;
}

wxButton* QuorvaneDialog::AddButton(int id, std::string_view label, std::function<void()> action)
{
    auto* button = new wxButton(this, id, Translated(label));
    button->Bind(wxEVT_BUTTON, [this, id, action = std::move(action)](wxCommandEvent&) {
        if (action)
            action();
        else
            End(id);
    });
    if (label == "Cancel" || label == "&Cancel")
        SetEscapeId(button->GetId());
    GetButtonRow()->Add(button, wxSizerFlags().Centre().Border());
    return button;
}

void QuorvaneDialog::AddButtonGap(int width)
{
    GetButtonRow()->AddSpacer(width);
}

/// The toolkit's SetFocus would make other windows believe that they have lost the focus, also when this one
/// comes by itself and leaves them the keyboard.
static void FocusWithinDialog(wxWindow& control)
{
    gtk_widget_grab_focus(control.GetHandle());
}

void QuorvaneDialog::SetDefaultButton(wxButton* button)
{
    button->SetDefault();
    FocusWithinDialog(*button);
}

void QuorvaneDialog::KeepTakingKeys(wxWindow& control)
{
    if (!TakesKeys(GTK_WINDOW(GetHandle())))
        FocusWithinDialog(control);
}

void QuorvaneDialog::Fit()
{
    FitTextFields(*this);
    GetSizer()->SetSizeHints(this);
}

void QuorvaneDialog::FitAndCentre()
{
    Fit();
    Centre();
    centred = true;
}
