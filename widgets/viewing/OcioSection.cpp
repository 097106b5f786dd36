#include "widgets/viewing/OcioSection.h"

#include "common/colour/OcioInterface.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/viewing/Grading.h"
#include "widgets/viewing/ToolWindow.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/choice.h>
#include <wx/filedlg.h>
#include <wx/sizer.h>
#include <wx/statbox.h>
#include <wx/stattext.h>

#include <algorithm>
#include <iterator>

static constexpr int width = 300;

/// As much of the text's end as fits into the label.
static wxString KeepEnd(const wxWindow& label, wxString text)
{
    const auto fits = [&](const wxString& shown) {
        return label.GetTextExtent(shown).x <= label.GetMinWidth();
    };
    if (fits(text))
        return text;
    while (!text.empty() && !fits(wxS("..") + text))
        text.erase(0, 1);
    return wxS("..") + text;
}

OcioSection::OcioSection(wxWindow* parent, SessionFrame& frame)
    : wxPanel(parent), frame(frame), box(new wxStaticBoxSizer(wxVERTICAL, this, Translated("OCIO")))
{
    wxWindow* const inside = box->GetStaticBox();
    configPath = MakeValueLabel(inside, width);
    configPath->SetLabel(Translated("Non Selected"));
    box->Add(configPath, wxSizerFlags().Border());
    auto* const buttons = new wxBoxSizer(wxHORIZONTAL);
    buttons->Add(MakeButton(inside, "Select", [this] { SelectConfig(); }), wxSizerFlags().Border());
    buttons->Add(MakeButton(inside, "Clear", [this] { ClearConfig(); }), wxSizerFlags().Border());
    box->Add(buttons);

    AddChoice(colourSpaces, "Input Colour Space:", [&frame](const std::string& name) {
        SetColourSpace(frame, name, false);
    });
    AddChoice(looks, "Look:", [&frame](const std::string& name) { SetLook(frame, name); });
    AddChoice(views, "Output Colour Space:", [&frame](const std::string& name) {
        GetOcioConfiguration().SetView(name);
        ShowOcioChange(frame);
    });
    AddChoice(displays, "Display:", [&frame](const std::string& name) {
        GetOcioConfiguration().SetDisplay(name);
        ShowOcioChange(frame);
    });
    applyToAll = MakeCheckBox(inside, "Apply to all movies", [this](bool on) { OnApplyToAllMovies(on); });
    box->Add(applyToAll, wxSizerFlags().Border());
    SetSizer(box);
}

void OcioSection::AddChoice(NameChoice& list, const char* label,
                            std::function<void(const std::string&)> chosen)
{
    wxWindow* const inside = box->GetStaticBox();
    box->Add(MakeLabel(inside, label), wxSizerFlags().Border(wxLEFT | wxTOP));
    list.choice = MakeChoice(inside, label, {"None"}, [this, &list, chosen](int index) {
        chosen(index < std::ssize(list.names) ? list.names[index] : "");
        UpdateControls();
    });
    list.choice->SetMinSize(wxSize(ScaledForText(width), -1));
    box->Add(list.choice, wxSizerFlags().Border());
}

void OcioSection::NameChoice::Show(const std::vector<std::string>& listed, const std::string& chosen)
{
    const auto find = [&](const std::string& name) {
        return std::ranges::find(listed, name) - listed.begin();
    };
    const auto none = find("None"); // a configuration may have a name like that of its own
    if (listed != names) {
        names = listed;
        choice->Clear();
        for (const std::string& name : names)
            choice->Append(ToWx(name));
        if (none == std::ssize(names))
            choice->Append(Translated("None"));
    }
    choice->SetSelection(static_cast<int>(find(chosen) < std::ssize(names) ? find(chosen) : none));
}

void OcioSection::UpdateControls()
{
    const OcioInterface& ocio = GetOcioConfiguration();
    const wxString path =
        ocio.IsConfigChosen() ? ToWx(Preferences::GetInstance()->OcioConfigPath) : wxString();
    configPath->SetLabelText(path.empty() ? Translated("Not Set") : KeepEnd(*configPath, path));
    configPath->SetToolTip(path);

    const MovieIndex movie = frame.GetDisplayedMovieIndex();
    std::string colourSpace, look;
    {
        const LockedEntry item = frame.GetSessionState()->playList.GetLockedEntry(movie);
        colourSpace = ocio.GetColourSpaceOf(*item);
        look = item->ocioLook;
    }
    colourSpaces.Show(ocio.GetColourSpaces(), colourSpace);
    looks.Show(ocio.GetLooks(), look);
    views.Show(ocio.GetViews(), ocio.GetView());
    displays.Show(ocio.GetDisplays(), ocio.GetDisplay());
    applyToAll->SetValue(GetGrading(frame).applyColourGradingLUTToAllMovies);
    Enable(frame.HasCurrentMovie());
}

void OcioSection::SelectConfig()
{
    wxFileDialog dialog(this, Translated("Select config file"), wxString(), wxString(),
                        Translated("All files (*.*)") + wxS("|*"), wxFD_OPEN | wxFD_FILE_MUST_EXIST);
    if (dialog.ShowModal() != wxID_OK)
        return;
    const std::string path = FromWx(dialog.GetPath());
    const std::string refusal = GetOcioConfiguration().LoadConfig(path);
    if (refusal.empty())
        UseConfigPath(path);
    else
        TellUnreadableConfig(path, refusal, GetParent());
}

void OcioSection::ClearConfig()
{
    GetOcioConfiguration().ClearConfig();
    UseConfigPath("");
}

void OcioSection::UseConfigPath(const std::string& path)
{
    Preferences::GetInstance().Set(&ApplicationPreferences::OcioConfigPath, path);
    ShowOcioChange(frame);
    UpdateControls();
}

void OcioSection::OnApplyToAllMovies(bool on)
{
    const MovieIndex movie = frame.GetDisplayedMovieIndex();
    const bool isMeant =
        !on || QuorvaneQuestionBox("This will apply this OCIO profile to all the movies in your playlist.\n\n"
                                   "The profiles on the other movies will be overwritten.",
                                   "Apply OCIO Profile To All Movies", GetParent(), "OK", "Cancel")
                       .answer == QuorvaneQuestionBox::First;
    if (isMeant && frame.GetDisplayedMovieIndex() == movie) // the others may have gone on meanwhile
        ShareOcioProfile(frame, on);
    UpdateControls();
}
