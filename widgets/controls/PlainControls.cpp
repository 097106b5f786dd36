#include "widgets/controls/PlainControls.h"

#include "widgets/controls/Texts.h"

#include <wx/choice.h>
#include <wx/stattext.h>

wxStaticText* MakeLabel(wxWindow* parent, std::string_view text)
{
    return new wxStaticText(parent, wxID_ANY, wxControl::EscapeMnemonics(Translated(text)));
}

wxChoice* MakeChoice(wxWindow* parent, std::string_view name, std::initializer_list<const char*> entries)
{
    auto* const choice = new wxChoice(parent, wxID_ANY);
    choice->SetName(Translated(name));
    for (const char* entry : entries)
        choice->Append(Translated(entry));
    if (!choice->IsEmpty())
        choice->SetSelection(0);
    return choice;
}
