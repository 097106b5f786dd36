#include "widgets/boxes/LegalText.h"

#include "Resources/EmbeddedFiles.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"

#include <wx/textctrl.h>

#include <gtk/gtk.h>

wxTextCtrl* MakeLegalText(wxWindow* parent, const std::string& path)
{
    auto* const text =
        new wxTextCtrl(parent, wxID_ANY, ToWx(FindData(path)), wxDefaultPosition,
                       wxSize(ScaledForText(600), ScaledForText(400)), wxTE_MULTILINE | wxTE_READONLY);
    g_object_set(gtk_bin_get_child(GTK_BIN(text->GetHandle())), "left-margin", 6, "right-margin", 6, nullptr);
    return text;
}
