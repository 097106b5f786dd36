// The part of Windows.h that chooses from menus and lists and answers dialogs.

#include "common/foundations/Timing.h"
#include "tests/support/Windows.h"

#include <gtest/gtest.h>
#include <wx/bookctrl.h>
#include <wx/button.h>
#include <wx/choice.h>
#include <wx/dialog.h>
#include <wx/frame.h>
#include <wx/listbox.h>
#include <wx/menu.h>
#include <wx/modalhook.h>

#include <gtk/gtk.h>

#include <algorithm>
#include <list>
#include <set>

namespace
{

// In the order of construction; only the front one may take a dialog. The pointers are not owned:
// each InDialog enters itself and leaves when it is served or destroyed.
std::list<const InDialog*> waitingForDialogs;
/// The uppermost first. The toolkit's list of windows lacks its own file dialogs.
std::list<wxDialog*> modalDialogs;
// Dialogs whose `act` is still running. It runs event loops, in which the next InDialog's timer
// would otherwise take the same dialog.
std::set<const wxDialog*> dialogsInHand;
// A counter and not a flag, so that several DialogsEndByThemselves can overlap.
int dialogsMayPass = 0;

bool IsBusyBox(wxDialog& dialog)
{
    // A busy box has child controls, but no button other than "Stop Waiting". The toolkit's own
    // file dialogs, which may have no children here, must not count as one, hence the test for
    // emptiness.
    const auto isAnswer = [](wxWindow& control) {
        return dynamic_cast<wxButton*>(&control) && control.GetLabel() != L"Stop Waiting";
    };
    return !dialog.GetChildren().empty() && FindControls(dialog, isAnswer).empty();
}

/// The title and the texts, with blanks for the line breaks that wrapping has put in.
std::string Describe(wxDialog& dialog)
{
    // A title "Warning" with the text "Really\nquit?" becomes "Warning Really quit? ", with a
    // blank at the end from the last line break.
    std::string text = dialog.GetTitle().utf8_string() + "\n" + GetShownTexts(dialog);
    std::ranges::replace(text, '\n', ' ');
    return text;
}

wxDialog* FindReadyDialog()
{
    for (wxDialog* dialog : modalDialogs) {
        // The watch enters a dialog before it is modal, and keys and clicks reach it only once it
        // has the focus, so both are checked again at each tick.
        if (dialog->IsModal() && !dialogsInHand.contains(dialog) &&
            gtk_window_has_toplevel_focus(GTK_WINDOW(dialog->GetHandle())))
            return dialog;
    }
    return nullptr;
}

class DialogWatch : public wxModalDialogHook
{
    int Enter(wxDialog* dialog) override
    {
        // wxID_NONE lets the dialog appear. Any other value becomes the result of ShowModal
        // without showing it, so an unexpected dialog fails the test but does not block it.
        if (!waitingForDialogs.empty() || dialogsMayPass > 0 || IsBusyBox(*dialog)) {
            modalDialogs.push_front(dialog);
            return wxID_NONE;
        }
        ADD_FAILURE() << "nobody expects this dialog: " << Describe(*dialog);
        return wxID_CANCEL;
    }
    void Exit(wxDialog* dialog) override { modalDialogs.remove(dialog); }
};

std::vector<GtkWidget*> GetEntries(GtkWidget* menu)
{
    std::vector<GtkWidget*> entries;
    GList* const children = gtk_container_get_children(GTK_CONTAINER(menu));
    for (const GList* at = children; at; at = at->next) {
        if (!GTK_IS_SEPARATOR_MENU_ITEM(at->data))
            entries.push_back(GTK_WIDGET(at->data));
    }
    // Frees only the list; the entries still belong to the menu.
    g_list_free(children);
    return entries;
}

std::string GetText(GtkWidget* entry)
{
    GtkWidget* const label = gtk_bin_get_child(GTK_BIN(entry));
    return GTK_IS_LABEL(label) ? gtk_label_get_text(GTK_LABEL(label)) : "";
}

GtkWidget* FindEntry(GtkWidget* menu, const std::vector<std::string>& path, Caller caller)
{
    GtkWidget* entry = nullptr;
    for (const std::string& text : path) {
        // An entry without a submenu leaves `menu` null. If the path goes on, the empty list leads
        // to the "no menu entry" failure. An empty path skips the loop and gives null, which
        // InPopupMenu uses to close a menu without a choice.
        const std::vector<GtkWidget*> entries = menu ? GetEntries(menu) : std::vector<GtkWidget*>();
        const auto found = std::ranges::find(entries, text, GetText);
        if (found == entries.end())
            FailAndEnd("there is no menu entry \"" + text + "\"", caller);
        entry = *found;
        if (!gtk_widget_get_sensitive(entry))
            FailAndEnd("the menu entry \"" + text + "\" is disabled", caller);
        menu = gtk_menu_item_get_submenu(GTK_MENU_ITEM(entry));
        if (menu)
            gtk_widget_show(menu); // some get their entries only then
    }
    return entry;
}

void SendChoice(wxWindow& list, wxEventType type, int index, const wxString& text)
{
    wxCommandEvent event(type, list.GetId());
    event.SetEventObject(&list);
    event.SetInt(index);
    // wxCommandEvent::IsSelection reads this value: 1 stands for selecting, 0 for deselecting.
    event.SetExtraLong(1);
    event.SetString(text);
    list.HandleWindowEvent(event);
}

void ChoosePath(wxDialog& dialog, const std::string& path, Caller caller)
{
    if (!GTK_IS_FILE_CHOOSER(dialog.GetHandle()))
        FailAndEnd("this dialog asks for no file: " + Describe(dialog), caller);
    GtkFileChooser* const chooser = GTK_FILE_CHOOSER(dialog.GetHandle());
    const auto choose = [&] {
        // When saving, the file need not exist, so folder and name are set apart: "/tmp/a/b.txt"
        // gives "/tmp/a" and "b.txt".
        if (gtk_file_chooser_get_action(chooser) == GTK_FILE_CHOOSER_ACTION_SAVE) {
            gtk_file_chooser_set_current_folder(chooser, path.substr(0, path.rfind('/')).c_str());
            gtk_file_chooser_set_current_name(chooser, path.substr(path.rfind('/') + 1).c_str());
        } else {
            gtk_file_chooser_set_filename(chooser, path.c_str());
        }
    };
    const auto isChosen = [&] {
        gchar* const chosen = gtk_file_chooser_get_filename(chooser);
        const bool same = chosen && chosen == path;
        g_free(chosen);
        return same;
    };
    // The chooser reads folders in the background, and forgets what it is told at the wrong moment.
    const auto repeatUntil = [&](const auto& act, const auto& isDone) {
        act();
        Stopwatch sinceLast;
        WaitFor(
            [&] {
                // Acts again whenever more than 3 seconds have passed without success. WaitFor
                // sets the limit for the whole and ends the program when it is reached.
                if (!isDone() && sinceLast.ElapsedSeconds() > 3) {
                    act();
                    sinceLast = Stopwatch();
                }
                return isDone();
            },
            caller);
    };
    // The default button may be pressed only when the chooser reports the wanted path; before that
    // it would accept another one or none.
    repeatUntil(choose, isChosen);
    repeatUntil([&] { gtk_window_activate_default(GTK_WINDOW(chooser)); }, [&] { return !dialog.IsModal(); });
}

} // namespace

void ChooseFromMenuBar(wxFrame& frame, const std::vector<std::string>& path, Caller caller)
{
    wxMenuBar& bar = *frame.GetMenuBar();
    // Entries may be brought up to date only when their menu opens.
    if (const int index = bar.FindMenu(wxString::FromUTF8(path.front())); index != wxNOT_FOUND) {
        wxMenuEvent opening(wxEVT_MENU_OPEN, 0, bar.GetMenu(index));
        wxMenu::ProcessMenuEvent(bar.GetMenu(index), opening, &frame);
    }
    // Activates the entry without opening the menu on the screen. If its handler shows a modal
    // dialog, this call returns only after that has ended, so an InDialog must be there
    // beforehand.
    gtk_menu_item_activate(GTK_MENU_ITEM(FindEntry(bar.GetHandle(), path, caller)));
}

void ChooseItem(wxWindow& list, const std::string& text, Caller caller)
{
    const wxString wanted = wxString::FromUTF8(text);
    if (!list.IsEnabled())
        FailAndEnd("the list with \"" + text + "\" is disabled", caller);
    if (auto* book = dynamic_cast<wxBookCtrlBase*>(&list)) {
        for (size_t page = 0; page < book->GetPageCount(); ++page) {
            if (book->GetPageText(page) == wanted) {
                // SetSelection of a book sends the page events itself, unlike that of a list
                // below.
                book->SetSelection(page);
                return;
            }
        }
    }
    auto* items = dynamic_cast<wxItemContainerImmutable*>(&list);
    const int index = items ? items->FindString(wanted, true) : wxNOT_FOUND;
    if (index == wxNOT_FOUND)
        FailAndEnd("there is no entry \"" + text + "\"", caller);
    // The toolkit hears of the change through GTK's own signal, so no event is made by hand.
    if (GTK_IS_COMBO_BOX(list.GetHandle())) {
        gtk_combo_box_set_active(GTK_COMBO_BOX(list.GetHandle()), index);
        return;
    }
    // This changes the selection silently, so the event that a user's click would cause is sent
    // afterwards. Whatever is not a list box is treated as a radio box.
    items->SetSelection(index);
    SendChoice(list, dynamic_cast<wxListBox*>(&list) ? wxEVT_LISTBOX : wxEVT_RADIOBOX, index, wanted);
}

InPopupMenu::InPopupMenu(std::vector<std::string> path, Caller caller) : caller(caller)
{
    timer.Bind(wxEVT_TIMER, [this, path = std::move(path)](wxTimerEvent&) {
        // An open popup menu holds GTK's grab. The code that opens it waits in a loop of its own,
        // so the timer has to be started before.
        GtkWidget* const menu = gtk_grab_get_current();
        if (!menu || !GTK_IS_MENU(menu))
            return;
        timer.Stop();
        done = true;
        // Disabled entries are kept in parentheses: "Copy" and a disabled "Paste" give "Copy" and
        // "(Paste)".
        for (GtkWidget* entry : GetEntries(menu))
            entries.push_back(gtk_widget_get_sensitive(entry) ? GetText(entry) : "(" + GetText(entry) + ")");
        if (GtkWidget* entry = FindEntry(menu, path, this->caller))
            gtk_menu_shell_activate_item(GTK_MENU_SHELL(menu), entry, true);
        else
            gtk_menu_shell_deactivate(GTK_MENU_SHELL(menu));
    });
    timer.Start(10);
}

InPopupMenu::~InPopupMenu()
{
    if (!done)
        ADD_FAILURE_AT(caller.file_name(), static_cast<int>(caller.line())) << "no menu was opened";
}

InDialog::InDialog(std::function<void(wxDialog&)> act, Caller caller) : caller(caller)
{
    waitingForDialogs.push_back(this);
    timer.Bind(wxEVT_TIMER, [this, act = std::move(act)](wxTimerEvent&) {
        // Only the front waiter looks, so several answers are used in the order in which they were
        // made.
        wxDialog* const dialog = waitingForDialogs.front() == this ? FindReadyDialog() : nullptr;
        if (!dialog || (!takesBusyBoxes && IsBusyBox(*dialog)))
            return;
        // All this comes before `act`, which runs event loops: the timer must not fire again, and
        // the next waiter must be in front for a dialog that this one opens.
        timer.Stop();
        done = true;
        waitingForDialogs.remove(this);
        dialogsInHand.insert(dialog);
        act(*dialog);
        dialogsInHand.erase(dialog);
        // If `act` has left the dialog open, it is ended here, so that the ShowModal around this
        // handler can return.
        if (dialog->IsModal())
            dialog->EndModal(wxID_ABORT);
    });
    timer.Start(10);
}

InDialog::~InDialog()
{
    // Does nothing after a served dialog. Otherwise it keeps a dangling pointer out of the list.
    waitingForDialogs.remove(this);
    if (!done)
        ADD_FAILURE_AT(caller.file_name(), static_cast<int>(caller.line())) << "no dialog was shown";
}

AnswerDialog::AnswerDialog(const std::string& text, const std::string& button, Caller caller)
    : InDialog(
          [=](wxDialog& dialog) {
              // Describe has blanks for line breaks, so the wanted text needs the same to match.
              std::string wanted = text;
              std::ranges::replace(wanted, '\n', ' ');
              if (Describe(dialog).find(wanted) == std::string::npos)
                  FailAndEnd("the dialog does not say \"" + text + "\"", caller);
              Click(FindButton(dialog, button, caller));
              // Without this wait InDialog would find the dialog still modal and end it with
              // wxID_ABORT instead of the button's result.
              WaitFor([&] { return !dialog.IsModal(); }, caller);
          },
          caller)
{
    // The base class has already started its timer, but that fires only from an event loop, so not
    // before this line.
    takesBusyBoxes = false;
}

AnswerFileDialog::AnswerFileDialog(const std::string& path, Caller caller)
    : InDialog([=](wxDialog& dialog) { ChoosePath(dialog, path, caller); }, caller)
{
    takesBusyBoxes = false;
}

DialogsEndByThemselves::DialogsEndByThemselves()
{
    ++dialogsMayPass;
}

DialogsEndByThemselves::~DialogsEndByThemselves()
{
    --dialogsMayPass;
}

void WatchForUnexpectedDialogs()
{
    // Allocated and never destroyed, so the hook stays registered until the process ends.
    static DialogWatch& watch = *new DialogWatch;
    watch.Register();
}
