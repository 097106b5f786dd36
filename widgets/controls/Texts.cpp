#include "widgets/controls/Texts.h"

#include "common/foundations/Text.h"

#include <wx/fontutil.h>
#include <wx/textentry.h>
#include <wx/translation.h>
#include <wx/window.h>

#include <gtk/gtk.h>

#include <memory>

wxString ToWx(std::string_view text)
{
    const std::string valid = ToValidUtf8(text);
    return wxString::FromUTF8Unchecked(valid.data(), valid.size());
}

std::string FromWx(const wxString& text)
{
    return text.utf8_string();
}

std::string GetTyped(const wxTextEntry& field)
{
    return TrimWhiteSpace(FromWx(field.GetValue()));
}

wxString Translated(std::string_view text)
{
    // An empty key stands for the catalogue's own description.
    return text.empty() ? wxString() : wxGetTranslation(ToWx(text));
}

wxString WrapText(const wxWindow& window, const wxString& text, int width)
{
    const std::string source = FromWx(text);
    const std::unique_ptr<PangoLayout, decltype(&g_object_unref)> layout(
        gtk_widget_create_pango_layout(window.GetHandle(), nullptr), &g_object_unref);
    pango_layout_set_font_description(layout.get(), window.GetFont().GetNativeFontInfo()->description);
    pango_layout_set_width(layout.get(), width * PANGO_SCALE);
    pango_layout_set_wrap(layout.get(), PANGO_WRAP_WORD_CHAR);
    pango_layout_set_text(layout.get(), source.data(), static_cast<int>(source.size()));

    std::string lines;
    for (const GSList* at = pango_layout_get_lines_readonly(layout.get()); at; at = at->next) {
        const auto* line = static_cast<const PangoLayoutLine*>(at->data);
        std::string_view part(source.data() + line->start_index, line->length);
        if (at->next && part.ends_with(' '))
            part.remove_suffix(1);
        lines.append(part);
        if (at->next)
            lines += '\n';
    }
    return ToWx(lines);
}
