#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

#include <wx/choice.h>

#include <functional>
#include <string>

class wxTextCtrl;

/// A bug report or a suggestion, sent by mail in the background. What was typed stays until it has been sent.
class ProvideFeedbackDialog : public QuorvaneDialog
{
public:
    explicit ProvideFeedbackDialog(const wxWindow& opener);
    /// On the opener's screen, but not as its child: what is typed shall outlive it.
    void PlaceBeside(const wxWindow& opener);

    enum class Result { Sent, Stored, Failed };
    /// Called on the GUI thread; `storedAs` is the file of a report that was Stored.
    using Done = std::function<void(Result result, const std::string& storedAs)>;
    /// Mails the report, or stores it where no mail account is set up. Set once at start-up.
    static inline std::function<void(const std::string& subject, const std::string& body, Done)> send;

    static inline OneWindow<ProvideFeedbackDialog> instance;

private:
    wxSizer* MakeFields();
    bool IsBug() const { return kind->GetSelection() == 0; }
    std::string MakeReport() const;
    void Submit();
    void OnDone(Result result, const std::string& storedAs);
    void UpdateSubmit();

    wxChoice* kind;
    wxTextCtrl *summary, *name, *email, *feedback;
    wxStaticText* description;
    wxButton* submit;
    bool isSending = false;
    std::string sent; ///< the last report
};

void ShowFeedbackDialog(const wxWindow& opener);
