#include "widgets/boxes/LegalText.h"

#include "Resources/EmbeddedFiles.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"

#include <wx/textctrl.h>

wxTextCtrl* MakeLegalText(wxWindow* parent, const std::string& path)
{
    return new wxTextCtrl(parent, wxID_ANY, ToWx(FindData(path)), wxDefaultPosition,
                          wxSize(ScaledForText(600), ScaledForText(400)), wxTE_MULTILINE | wxTE_READONLY);
}
