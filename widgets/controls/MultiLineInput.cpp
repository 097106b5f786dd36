#include "widgets/controls/MultiLineInput.h"

#include "widgets/controls/Texts.h"

#include <wx/utils.h>

#include <gtk/gtk.h>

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
}

std::string MultiLineInput::GetText() const
{
    return FromWx(GetValue());
}

void MultiLineInput::ShowText(const std::string& text)
{
    if (text == GetText())
        return;
    limited = false;
    ChangeValue(ToWx(text));
    limited = true;
}
