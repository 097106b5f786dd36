// Opens the program's boxes and controls for looking at them.
//
//     widget-gallery                     lists their names
//     widget-gallery NAME [TEXTS]        opens one and prints what it answered
//
// TEXTS is "plain", "long", "ampersand" or "scripts". Larger screens: GDK_SCALE=2, or Xft.dpi in the X
// resources.

#include "widgets/boxes/AboutDialog.h"
#include "widgets/boxes/AccountExpired.h"
#include "widgets/boxes/AddMovieListFeedbackDialog.h"
#include "widgets/boxes/ChangeNameDialog.h"
#include "widgets/boxes/CloseSessionConfirmationDialog.h"
#include "widgets/boxes/LegalDialog.h"
#include "widgets/boxes/LicenseAgreementDialog.h"
#include "widgets/boxes/LocateMissingMoviesBehaviourDialog.h"
#include "widgets/boxes/NewVersionDialog.h"
#include "widgets/boxes/Quorvane360VideoMessageBox.h"
#include "widgets/boxes/QuorvaneBusyMessageBox.h"
#include "widgets/boxes/QuorvaneConnectionFailed.h"
#include "widgets/boxes/QuorvaneEditBox.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/boxes/SessionRunning.h"
#include "widgets/boxes/UnsavedDrawingsDialog.h"
#include "widgets/boxes/UnsavedSessionDialog.h"
#include "widgets/boxes/UpToDateDialog.h"
#include "widgets/controls/ClickableStaticText.h"
#include "widgets/controls/ContinuousBitmapButton.h"
#include "widgets/controls/FlashingButton.h"
#include "widgets/controls/FocusAwareTextCtrl.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/QuorvaneSlider.h"
#include "widgets/controls/ResizebleStaticBitmap.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"

#include <wx/evtloop.h>
#include <wx/wx.h>

#include <cstdio>
#include <functional>
#include <map>
#include <string>
#include <vector>

// Declared by hand, so that no header of GDK has to be included for one function.
extern "C" void gdk_set_allowed_backends(const char*);

namespace
{

// What a box is filled with: its heading, its text, and a file's name for the places that show
// one.
struct Texts {
    std::string header, message, name;
};

// Any kind that is not known gives the plain texts, so a mistyped one is not reported.
Texts GetTexts(const std::string& kind)
{
    if (kind == "long") {
        std::string list = "These files could not be found on this computer:\n\n";
        // Sixty long paths without a blank, from 020_10 to 020_600. They show how a box deals with
        // more lines than fit and with words that offer no place for a break at a blank.
        for (int i = 1; i <= 60; ++i)
            list += "/projects/northern-lights/sequences/020/shots/020_" + std::to_string(i) +
                    "0/renders/compositing/2026-12-24_final_for_review_with_the_director.mov\n";
        return {
            "A header that says at some length what has happened, and what it was that could not be done.",
            list,
            "2026-12-24_final_for_review_with_the_director_and_the_whole_of_the_lighting_department.mov"};
    }
    // In the labels of wxWidgets a single & marks the next letter as a shortcut and && stands for
    // one &. A text that reaches a label without being escaped can be told by its missing signs.
    if (kind == "ampersand")
        return {"Tom & Jerry", "\"A&B.mov\" & \"C&&D.mov\" already exist. R&D will look at them.", "A&B.mov"};
    // Scripts that need other fonts, Arabic that runs from right to left, and Latin letters with
    // marks. A text that is converted with the wrong encoding shows up here at once.
    if (kind == "scripts")
        return {
            "Не удалось открыть файл «Зима».",
            "このセッションには保存されていない描画が含まれています。メディアを削除する前に保存しますか？\n\n"
            "ملف الفيديو غير موجود على هذا الكمبيوتر.\n\nΤο αρχείο δεν βρέθηκε. Żółć, Øresund, çağ.",
            "冬の旅_最終版.mov"};
    return {"Unable to open the file.", "The file \"shot_020.mov\" is not a film that Quorvane can show.",
            "shot_020.mov"};
}

wxBitmap Picture(const char* name)
{
    return ResourceBase::BitmapFromResource(std::string("../Images/") + name);
}

// The labels share one width, so the controls of all rows begin in the same column. The sizers
// belong to the one they are added to and the windows to their parent, so nothing is deleted here.
void AddRow(wxWindow* parent, wxSizer* rows, const char* label, const std::vector<wxWindow*>& controls)
{
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(
        new wxStaticText(parent, wxID_ANY, ToWx(label), wxDefaultPosition, wxSize(ScaledForText(170), -1)),
        wxSizerFlags().Centre());
    for (wxWindow* control : controls)
        row->Add(control, wxSizerFlags().Centre().Border());
    rows->Add(row, wxSizerFlags().Expand().Border());
}

// Relies on three pictures for each name: "play" needs play.png, play-down.png and
// play-disabled.png. Button can be any class with this constructor and these setters.
template <class Button>
Button* MakeButton(wxWindow* parent, int id, const std::string& name, bool enabled = true)
{
    auto* button = new Button(parent, id, Picture((name + ".png").c_str()));
    button->SetBitmapSelected(Picture((name + "-down.png").c_str()));
    button->SetBitmapDisabled(Picture((name + "-disabled.png").c_str()));
    button->Enable(enabled);
    return button;
}

QuorvaneSlider* MakeSlider(wxWindow* parent, bool playRangeOnly, bool enabled)
{
    auto* slider = new QuorvaneSlider(parent, wxID_ANY, wxDefaultPosition, wxSize(400, 16));
    slider->SetRange(1, 100);
    // The range, the selection and the value are chosen so that they can be told apart: 35 lies
    // within 20 to 70, and that within 1 to 100. Among the marks there are three side by side, and
    // some lie outside the selection.
    slider->SetSelection(20, 70);
    slider->SetPlayRangeOnly(playRangeOnly);
    slider->SetValue(35);
    slider->SetMarks({{50}, {10, 11, 12, 40, 90}});
    slider->Enable(enabled);
    // The function is kept in the slider itself, so the pointer that it holds is there whenever it
    // is called.
    slider->dragged = [slider](QuorvaneSlider::Drag step) {
        std::printf("slider %d %d\n", static_cast<int>(step), slider->GetValue());
        std::fflush(stdout);
    };
    return slider;
}

/// All controls in one window, which prints the commands that they send.
class ControlsWindow : public QuorvaneDialog
{
public:
    ControlsWindow(wxWindow* parent, const Texts& texts);
};

// Each control that reports something has a number of its own from 1001 on, by which its lines in
// the output can be told. The rows are added to the dialog's column from top to bottom.
ControlsWindow::ControlsWindow(wxWindow* parent, const Texts& texts)
    : QuorvaneDialog(parent, wxID_ANY, "Controls", Leave::Freely)
{
    AddRow(this, column, "BitmapButton",
           {MakeButton<BitmapButton>(this, 1001, "start"), MakeButton<BitmapButton>(this, 1002, "play"),
            MakeButton<BitmapButton>(this, 1003, "play", false)});
    AddRow(this, column, "ContinuousBitmapButton",
           {MakeButton<ContinuousBitmapButton>(this, 1004, "back"),
            MakeButton<ContinuousBitmapButton>(this, 1005, "forward")});
    auto* flashing = new FlashingButton(this, 1006, Picture("BuddyList.png"));
    flashing->SetFlashBitmaps(Picture("BuddyList.png"), Picture("BuddyListAlt.png"), 200);
    flashing->StartFlashing();
    AddRow(this, column, "FlashingButton", {flashing});
    AddRow(this, column, "QuorvaneSlider", {MakeSlider(this, true, true)});
    AddRow(this, column, "the whole range played", {MakeSlider(this, false, true)});
    AddRow(this, column, "disabled", {MakeSlider(this, true, false)});
    auto* link = new ClickableStaticText(this, 1007, ToWx(texts.name));
    link->SetForegroundColour(*wxBLUE);
    AddRow(this, column, "ClickableStaticText",
           {link, new ClickableStaticText(this, 1008, ToWx(texts.name), ClickableStaticText::Kind::Text)});
    AddRow(this, column, "FocusAwareTextCtrl",
           {new FocusAwareTextCtrl(this, 1010, ToWx(texts.name), wxDefaultPosition, wxSize(200, -1)),
            new FocusAwareTextCtrl(this, 1011, wxString(), wxDefaultPosition, wxSize(200, -1))});
    // The same picture in the same size twice: here as a bitmap given at once, below as an image
    // that is set later with opaque switched on.
    auto* clear = new ResizebleStaticBitmap(this, wxID_ANY, Picture("SafeStreamPreviewPreset0.png"),
                                            wxDefaultPosition, wxSize(160, 120));
    auto* opaque = new ResizebleStaticBitmap(this, wxID_ANY, wxBitmap(), wxDefaultPosition, wxSize(160, 120));
    opaque->opaque = true;
    opaque->SetImage(ResourceBase::NewImageFromResource("../Images/SafeStreamPreviewPreset0.png"));
    AddRow(this, column, "ResizebleStaticBitmap", {clear, opaque});
    // Comes after the last row, since a window can only be fitted to what it already holds.
    FitAndCentre();
    // Makes one handler for each kind of event. Command events rise from a control to its parents,
    // so it is enough to bind them at the dialog. Skip lets the event go on, or the dialog's own
    // handling of its buttons would be cut off.
    const auto report = [](const char* kind) {
        return [kind](wxCommandEvent& event) {
            std::printf("%s %d\n", kind, event.GetId());
            std::fflush(stdout);
            event.Skip();
        };
    };
    Bind(wxEVT_BUTTON, report("button"));
    Bind(wxEVT_TEXT, report("text"));
}

// Nothing else here ends the box, so a timer closes it after 60000 milliseconds with the answer 0.
// The timer is declared after the box and therefore goes first, so it cannot fire for a box that
// is gone.
int ShowBusy(wxWindow* parent, const Texts& texts)
{
    QuorvaneBusyMessageBox box("Please wait.", texts.header, parent);
    wxTimer end;
    end.Bind(wxEVT_TIMER, [&box](wxTimerEvent&) { box.EndModal(0); });
    end.StartOnce(60000);
    return box.ShowModal();
}

int ShowEdit(wxWindow* parent, const Texts& texts)
{
    QuorvaneEditBox box(texts.message, texts.header, parent);
    // The result of ShowModal is not used: the box keeps its answer itself, and the text is
    // printed whatever that was.
    box.ShowModal();
    std::printf("text \"%s\"\n", box.GetText().c_str());
    return box.answer;
}

int ShowFeedback(wxWindow* parent, const Texts& texts)
{
    std::vector<std::string> names{"first.mov", texts.name};
    // Fills up to twenty names. The number is the size before the name is added, so they run from
    // another_2.mov to another_19.mov.
    while (names.size() < 20)
        names.push_back("another_" + std::to_string(names.size()) + ".mov");
    return AddMovieListFeedbackDialog(parent, names, {texts.name}).ShowModal();
}

// This box is shown without ShowModal, so a loop of its own waits for it. The callback stores 1 or
// 0 and ends the loop, while -1 means that the callback never came. The loop is declared before
// the box, whose callback refers to it.
int Show360(wxWindow* parent, const Texts& texts)
{
    int answer = -1;
    wxEventLoop loop;
    Quorvane360VideoMessageBox box(texts.message, texts.header, parent, [&](bool enable) {
        answer = enable;
        loop.Exit();
    });
    box.Show();
    loop.Run();
    return answer;
}

// For dialogs that need nothing but a parent. The texts are ignored, so the second argument
// changes nothing for them.
template <class Dialog> int Show(wxWindow* parent, const Texts&)
{
    return Dialog(parent).ShowModal();
}

using Opener = std::function<int(wxWindow* parent, const Texts& texts)>;

// The names are the ones that the command line takes, and a map keeps them sorted for the list.
// What a function returns is printed as the answer. A new box needs an entry here and nothing
// else.
const std::map<std::string, Opener> openers{
    {"controls",
     [](wxWindow* parent, const Texts& texts) { return ControlsWindow(parent, texts).ShowModal(); }},
    {"message",
     [](wxWindow* parent, const Texts& texts) {
         // No ShowModal follows: this class is used by constructing it, as are the question boxes
         // below, whose answer is read right after the constructor.
         QuorvaneMessageBox(texts.message, texts.header, parent);
         return 0;
     }},
    {"question",
     [](wxWindow* parent, const Texts& texts) {
         return QuorvaneQuestionBox(texts.message, texts.header, parent, "Yes", "No").answer;
     }},
    {"question3",
     [](wxWindow* parent, const Texts& texts) {
         return QuorvaneQuestionBox(texts.message, texts.header, parent, "Note and Annotations", "Cancel",
                                    "Note Only")
             .answer;
     }},
    {"360", Show360},
    {"edit", ShowEdit},
    {"busy", ShowBusy},
    {"connection-failed", Show<QuorvaneConnectionFailed>},
    {"about", Show<AboutDialog>},
    {"account-expired", Show<AccountExpired>},
    {"feedback", ShowFeedback},
    {"session-running",
     [](wxWindow*, const Texts&) {
         // Needs a name, because the answer is read from the box after ShowModal has returned.
         SessionRunning box;
         box.ShowModal();
         return box.answer;
     }},
    {"change-name", Show<ChangeNameDialog>},
    {"close-session", Show<CloseSessionConfirmationDialog>},
    {"unsaved-session", Show<UnsavedSessionDialog>},
    {"unsaved-drawings", Show<UnsavedDrawingsDialog>},
    {"up-to-date",
     [](wxWindow* parent, const Texts&) {
         return UpToDateDialog(parent,
                               "The latest version is Quorvane 4.2.4.\nYou are currently running Quorvane "
                               "4.2.4.")
             .ShowModal();
     }},
    {"new-version",
     [](wxWindow* parent, const Texts&) { return NewVersionDialog(parent, "4.3.0").ShowModal(); }},
    {"legal", Show<LegalDialog>},
    {"license",
     [](wxWindow*, const Texts&) {
         return LicenseAgreementDialog(LicenseAgreementDialog::Program).ShowModal();
     }},
    {"watermark-terms",
     [](wxWindow*, const Texts&) {
         return LicenseAgreementDialog(LicenseAgreementDialog::Watermarking).ShowModal();
     }},
    {"locate", Show<LocateMissingMoviesBehaviourDialog>},
};

class Gallery : public wxApp
{
public:
    bool OnInit() override
    {
        // Must come before any picture is loaded, since wxWidgets reads PNG only with its handler
        // registered.
        wxInitAllImageHandlers();
        // Takes the place of the real preferences, so that a box which offers them has something
        // to open.
        OpenConnectionPreferences = [](wxWindow* parent) {
            QuorvaneMessageBox("The connection's settings would open here.", "Preferences", parent);
        };
        // Otherwise wxWidgets would end the program by itself once the last top-level window was
        // gone. Here ExitMainLoop decides when it ends.
        SetExitOnFrameDelete(false);
        // Put off until the main loop runs. OnInit has to return first, and ExitMainLoop needs a
        // running loop that it can end.
        CallAfter([this] {
            // The result is not compared with end(), because main lets only names from the map
            // come this far.
            const auto found = openers.find(FromWx(argv[1]));
            auto* frame =
                new wxFrame(nullptr, wxID_ANY, ToWx("Gallery"), wxDefaultPosition, wxSize(900, 700));
            frame->Show();
            // The call returns only when the box has been answered. The frame is its parent and
            // must not be destroyed before that.
            std::printf("answer %d\n", found->second(frame, GetTexts(argc > 2 ? FromWx(argv[2]) : "plain")));
            frame->Destroy();
            ExitMainLoop();
        });
        return true;
    }
};

} // namespace

// Defines what wxEntry needs to create the Gallery but no main, which leaves room for the one
// below.
wxIMPLEMENT_APP_NO_MAIN(Gallery);

int main(int argc, char** argv)
{
    // Answered before wxWidgets is started, so the names can be listed without a display.
    if (argc < 2 || !openers.contains(argv[1])) {
        for (const auto& [name, open] : openers)
            std::puts(name.c_str());
        // Gives 0 if only the list was wanted, and 1 if a name was given that is not in it.
        return argc > 1;
    }
    // Has to come before wxEntry, which starts GTK and opens the display. From then on the choice
    // would have no effect. On a Wayland desktop the windows then go through its X server.
    gdk_set_allowed_backends("x11");
    return wxEntry(argc, argv);
}
