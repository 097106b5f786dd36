#include "widgets/boxes/QuorvaneDialog.h"

#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"

#include <wx/button.h>
#include <wx/display.h>
#include <wx/scrolwin.h>
#include <wx/settings.h>
#include <wx/sizer.h>
#include <wx/statbmp.h>
#include <wx/stattext.h>

namespace
{

long GetStyle(QuorvaneDialog::Leave leave)
{
    return leave == QuorvaneDialog::Leave::ByButtons ? wxCAPTION : wxCAPTION | wxSYSTEM_MENU | wxCLOSE_BOX;
}

} // namespace

QuorvaneDialog::QuorvaneDialog(wxWindow* parent, int id, std::string_view title, Leave leave, long moreStyles)
    : wxDialog(parent, id, Translated(title), wxDefaultPosition, wxDefaultSize, GetStyle(leave) | moreStyles),
      column(new wxBoxSizer(wxVERTICAL)), leave(leave)
{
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
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& event) {
        const bool escape = event.GetKeyCode() == WXK_ESCAPE && !event.HasAnyModifiers();
        if (escape && this->leave == Leave::Freely && !FindWindow(wxID_CANCEL) && !FindWindow(wxID_OK))
            End(wxID_CANCEL);
        else
            event.Skip();
    });
}

void QuorvaneDialog::AddLogo(int border)
{
    auto* logo =
        new wxStaticBitmap(this, wxID_STATIC, ResourceBase::BitmapFromResource("../Images/AboutLogo.png"));
    GetSizer()->Insert(0, logo, wxSizerFlags().Border(wxALL, border));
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
    label->SetLabelText(WrapText(*label, Translated(text), ScaledForText(width)));
    const int room = wxDisplay(this).GetClientArea().height / 2;
    const wxSize size = label->GetBestSize();
    if (size.y <= room) {
        column->Add(label, wxSizerFlags().Border());
        return label;
    }
    auto* box = new wxScrolledWindow(this, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxVSCROLL);
    label->Reparent(box);
    box->SetSizer(new wxBoxSizer(wxVERTICAL));
    box->GetSizer()->Add(label);
    box->SetScrollRate(0, label->GetCharHeight());
    box->SetMinSize(wxSize(size.x + wxSystemSettings::GetMetric(wxSYS_VSCROLL_X, this), room));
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
    GetButtonRow()->Add(button, wxSizerFlags().Centre().Border());
    return button;
}

void QuorvaneDialog::AddButtonGap(int width)
{
    GetButtonRow()->AddSpacer(width);
}

void QuorvaneDialog::SetDefaultButton(wxButton* button)
{
    button->SetDefault();
    button->SetFocus();
}

void QuorvaneDialog::Fit()
{
    GetSizer()->SetSizeHints(this);
}

void QuorvaneDialog::FitAndCentre()
{
    Fit();
    Centre();
}
