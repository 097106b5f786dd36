#pragma once

#include <wx/dialog.h>
#include <wx/timer.h>
#include <wx/weakref.h>

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

class wxBoxSizer;
class wxButton;
class wxSizer;
class wxStaticText;

/// The base of the program's dialogs. It gives them the program's icon, says what may end them, and builds
/// the usual layout: the logo on the left, beside it a column of header, texts and controls, at its end a row
/// of buttons.
///
///     ExampleDialog::ExampleDialog(wxWindow* parent)
///         : QuorvaneDialog(parent, 10046, "Example", Leave::Freely)
///     {
///         AddLogo();
///         AddHeader("Would you like an example?");
///         AddText("It takes a few lines.");
///         AddButton(wxID_CANCEL, "&Cancel");
///         SetDefaultButton(AddButton(wxID_OK, "&OK"));
///         FitAndCentre();
///     }
///
/// Dialogs with a layout of their own put it into `column`, or set a sizer and call `Fit` and `Centre`
/// themselves. Fixed texts are given as they stand in the program, and are shown translated. Commands of a
/// dialog's controls do not reach its parent.
class QuorvaneDialog : public wxDialog
{
public:
    /// What ends the dialog beside its buttons. Escape presses the button "Cancel", or else wxID_CANCEL or
    /// wxID_OK, in every case. The close box, and `Close` in an action, only end the dialog with wxID_CANCEL:
    /// no button's action runs. Never take that for consent.
    enum class Leave {
        ByButtons,  ///< nothing; it has no close box, and the window manager's close is refused
        ByCloseBox, ///< its close box
        Freely,     ///< its close box, and Escape, which does the same without such a button
    };

    int ShowModal() override; ///< in front of the modal dialogs that are open
    bool Show(bool show = true) override;
    /// Also while ShowModal is still about to show the dialog. A dialog that another one covers ends after
    /// that one.
    void EndModal(int code) override;

protected:
    QuorvaneDialog(wxWindow* parent, int id, std::string_view title, Leave leave, long moreStyles = 0);

    // -- Layout, from top to bottom. Widths are for 96 dots per inch and grow with the texts.

    void AddLogo(int border = 5);
    wxWindow* MakeLogo();                                            ///< the logo alone, for another place
    wxStaticText* AddHeader(std::string_view text, int width = 300); ///< bold
    /// Texts that leave no room for the buttons on the screen are put into a box that scrolls.
    wxStaticText* AddText(std::string_view text, int width = 250);
    void AddGap(int height);
    /// In a row at the end of the column, from left to right. Without an action the button ends the dialog
    /// with its id.
    wxButton* AddButton(int id, std::string_view label, std::function<void()> action = nullptr);
    void AddButtonGap(int width);
    void SetDefaultButton(wxButton* button); ///< Enter presses it, and it has the focus at first

    /// Keys reach nobody while the control that has the focus is disabled or hidden. Then `control` gets it,
    /// also in a dialog that is not in use at the moment.
    void KeepTakingKeys(wxWindow& control);

    void Fit() override; ///< to the content, which is then the least size
    void FitAndCentre();

    /// Ends the modal run with the code, or hides a dialog that is not modal.
    void End(int code) { EndDialog(code); }

    wxBoxSizer* const column;

private:
    wxBoxSizer* GetButtonRow();

    const Leave leave;
    wxBoxSizer* buttons = nullptr;
    bool centred = false;
    bool opening = false;
    bool becomesModal = false;
    std::optional<int> endedEarly;
    unsigned loopLevel = 0; ///< of the modal run, among the main loops that run in one another
    wxTimer endLater;
    int endCode = 0;
};

/// The one window of a kind: `static inline OneWindow<ExampleDialog> instance;` in its class. Empty while
/// there is none; look at it anew after everything that runs events, since the window may be gone by then.
template <class Window> class OneWindow
{
public:
    Window* Get() const { return static_cast<Window*>(window.get()); }
    Window* operator->() const { return Get(); }
    explicit operator bool() const { return Get() != nullptr; }

    /// Shows the window, made from the arguments when there is none, in front of the others.
    template <class... Arguments> Window& Open(Arguments&&... arguments)
    {
        if (!window)
            window = new Window(std::forward<Arguments>(arguments)...);
        window->Show();
        window->Raise();
        return *Get();
    }

private:
    wxWeakRef<wxWindow> window;
};
