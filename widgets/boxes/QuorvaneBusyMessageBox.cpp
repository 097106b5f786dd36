#include "widgets/boxes/QuorvaneBusyMessageBox.h"

#include <wx/gauge.h>
#include <wx/sizer.h>

QuorvaneBusyMessageBox::QuorvaneBusyMessageBox(const std::string& message, const std::string& header,
                                               wxWindow* parent)
    : QuorvaneDialog(parent, 10046, "Quorvane", Leave::ByButtons)
{
    AddLogo();
    AddHeader(header);
    AddText(message);
    auto* gauge = new wxGauge(this, 10134, 100);
    gauge->SetValue(1);
    column->Add(gauge, wxSizerFlags().Expand().Border());
    AddGap(5);
    Fit();

    pulse.SetOwner(this);
    Bind(wxEVT_TIMER, [gauge](wxTimerEvent&) { gauge->Pulse(); });
    pulse.Start(50);
}

void QuorvaneBusyMessageBox::LetUserStopWaiting()
{
    AddButton(wxID_CANCEL, "Stop Waiting");
    Fit();
}

void QuorvaneBusyMessageBox::AddWayOut(const char* button, std::function<void()> action)
{
    AddButton(wxID_ANY, button, std::move(action));
    Fit();
}
