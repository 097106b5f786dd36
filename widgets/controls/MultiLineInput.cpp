#include "widgets/controls/MultiLineInput.h"

#include "widgets/controls/LatinKey.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"

#include <wx/settings.h>
#include <wx/utils.h>

#include <gtk/gtk.h>

#include <algorithm>

namespace
{

GtkTextView* GetView(const wxTextCtrl& control)
{
    return GTK_TEXT_VIEW(gtk_bin_get_child(GTK_BIN(control.GetHandle())));
}

GtkTextBuffer* GetBuffer(const wxTextCtrl& control)
{
    return gtk_text_view_get_buffer(GetView(control));
}

/// Where the first letter will stand.
void DrawHint(const MultiLineInput& input, cairo_t* cairo)
{
    GtkTextView* const view = GetView(input);
    GtkTextIter start;
    gtk_text_buffer_get_start_iter(GetBuffer(input), &start);
    GdkRectangle place;
    gtk_text_view_get_iter_location(view, &start, &place);
    int x = 0, y = 0;
    gtk_text_view_buffer_to_window_coords(view, GTK_TEXT_WINDOW_WIDGET, place.x, place.y, &x, &y);
    const wxColour ground = wxSystemSettings::GetColour(wxSYS_COLOUR_WINDOW);
    const wxColour colour = ReadableOn(ground, wxColour(128, 128, 128));
    PangoLayout* const text = gtk_widget_create_pango_layout(GTK_WIDGET(view), input.hint.utf8_str());
    cairo_set_source_rgb(cairo, colour.Red() / 255.0, colour.Green() / 255.0, colour.Blue() / 255.0);
    cairo_move_to(cairo, x, y);
    pango_cairo_show_layout(cairo, text);
    g_object_unref(text);
}

/// The letters of a word are one step, and so are those that a held Backspace takes away.
bool GoesOn(const std::vector<wxString>& steps, const wxString& text)
{
    if (steps.size() < 2)
        return false;
    const wxString& last = steps.back();
    const size_t before = steps[steps.size() - 2].length();
    const bool isTyped = last.length() > before && text.length() == last.length() + 1;
    const bool isDeleted = last.length() < before && text.length() + 1 == last.length();
    return isDeleted || (isTyped && text.Freq(L' ') == last.Freq(L' '));
}

} // namespace

MultiLineInput::MultiLineInput(wxWindow* parent, int id, int mostCharacters, const wxSize& size)
    : wxTextCtrl(parent, id, wxString(), wxDefaultPosition, size, wxTE_MULTILINE | wxTE_PROCESS_ENTER),
      mostCharacters(mostCharacters)
{
    gtk_text_view_set_left_margin(GetView(*this), 6);
    gtk_text_view_set_top_margin(GetView(*this), 2);

    // The toolkit's own limit works for single lines only.
    const auto limit =
        +[](GtkTextBuffer* buffer, GtkTextIter* place, const char* text, int bytes, MultiLineInput* input) {
            const int room = input->mostCharacters - gtk_text_buffer_get_char_count(buffer);
            if (!input->limited || g_utf8_strlen(text, bytes) <= room)
                return;
            g_signal_stop_emission_by_name(buffer, "insert-text");
            wxBell();
            if (room > 0)
                gtk_text_buffer_insert(buffer, place, text,
                                       static_cast<int>(g_utf8_offset_to_pointer(text, room) - text));
        };
    g_signal_connect(GetBuffer(*this), "insert-text", G_CALLBACK(limit), this);
    const auto keep = +[](GtkTextBuffer*, MultiLineInput* input) { input->KeepStep(); };
    g_signal_connect(GetBuffer(*this), "end-user-action", G_CALLBACK(keep), this);

    // The toolkit's own hint goes as soon as the field has the focus.
    const auto draw = +[](GtkWidget*, cairo_t* cairo, const MultiLineInput* input) -> gboolean {
        if (!input->hint.empty() && input->IsEmpty() && !input->isComposing && input->IsEnabled())
            DrawHint(*input, cairo);
        return false;
    };
    g_signal_connect_after(GetView(*this), "draw", G_CALLBACK(draw), this);
    const auto compose =
        +[](GtkTextView*, const char* begun, MultiLineInput* input) { input->isComposing = *begun != 0; };
    g_signal_connect(GetView(*this), "preedit-changed", G_CALLBACK(compose), this);

    Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& event) {
        if ((event.GetModifiers() & ~wxMOD_SHIFT) != wxMOD_CONTROL || GetLatinKey(event) != 'Z' ||
            !IsEditable()) {
            event.Skip();
            return;
        }
        KeepStep(); // a line broken by Alt+Enter
        if (event.ShiftDown() && step + 1 < steps.size())
            ShowStep(step + 1);
        else if (!event.ShiftDown() && step > 0)
            ShowStep(step - 1);
    });

    Bind(wxEVT_CHAR, [this](wxKeyEvent& event) {
        if (event.GetKeyCode() != WXK_RETURN && event.GetKeyCode() != WXK_NUMPAD_ENTER)
            event.Skip();
        else if (event.AltDown() && IsEditable())
            WriteText(L"\n");
        else if (!event.AltDown() && entered)
            entered();
    });
}

MultiLineInput::~MultiLineInput()
{
    g_signal_handlers_disconnect_by_data(GetBuffer(*this), this);
    g_signal_handlers_disconnect_by_data(GetView(*this), this);
}

std::string MultiLineInput::GetText() const
{
    return FromWx(GetValue());
}

void MultiLineInput::ShowText(const std::string& text)
{
    steps = {ToWx(text)};
    step = 0;
    if (text == GetText())
        return;
    limited = false;
    ChangeValue(steps.front());
    limited = true;
}

void MultiLineInput::KeepStep()
{
    constexpr size_t mostSteps = 100;
    const wxString text = GetValue();
    if (text == steps[step])
        return;
    steps.resize(step + 1);
    if (GoesOn(steps, text))
        steps.back() = text;
    else
        steps.push_back(text);
    if (steps.size() > mostSteps)
        steps.erase(steps.begin());
    step = steps.size() - 1;
}

/// The caret goes behind what has changed.
void MultiLineInput::ShowStep(size_t number)
{
    const std::wstring before = GetValue().ToStdWstring(), text = steps[number].ToStdWstring();
    const auto end = std::mismatch(text.rbegin(), text.rend(), before.rbegin(), before.rend()).first;
    step = number;
    limited = false;
    SetValue(text);
    limited = true;
    SetInsertionPoint(text.rend() - end);
}
