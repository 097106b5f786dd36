/*
 * Shows the user's scripts as a list and lets the user edit, add, remove, reorder and drop them.
 * The vector in Preferences is the single store: the number of a row is the index of its script
 * there. An edit goes from a control's event through an action made by Edit to the selected
 * script, and from there back to the option controls. Adding, removing and moving change the
 * vector first and then rebuild the rows through FillScriptList. Pointers to scripts are fetched
 * anew for each action, because the vector moves its elements when it grows or shrinks.
 */
#include "widgets/preferences/ScriptsPage.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "common/scripts/UserScript.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/Texts.h"
#include "widgets/preferences/PreferencesHost.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/choice.h>
#include <wx/clipbrd.h>
#include <wx/dnd.h>
#include <wx/listctrl.h>
#include <wx/menu.h>
#include <wx/radiobox.h>
#include <wx/sizer.h>
#include <wx/spinctrl.h>
#include <wx/statline.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <algorithm>

static constexpr int copyUrlCommand = 11760;

// Hands out the vector itself, so a change made through it is a change in Preferences. A reference
// to one of its elements holds only until the next emplace_back, insert or erase.
static std::vector<UserScript>& GetScripts()
{
    return Preferences::GetInstance().userScripts;
}

std::string GetScriptUrl(const std::string& name)
{
    std::string encoded = UrlEncode(name);
    ReplaceAll(encoded, "/", "%2F"); // only what follows the last slash names the script
    return "quorvane://script/" + encoded;
}

/// Takes files from the desktop, and the list's own rows.
class ScriptsPage::DropTarget : public wxDropTarget
{
public:
    // One composite object accepts both formats; files are the preferred one when a source offers
    // both.
    explicit DropTarget(ScriptsPage& page) : page(page)
    {
        data->Add(files, true);
        data->Add(new wxTextDataObject);
        SetDataObject(data);
    }

    wxDragResult OnData(wxCoord x, wxCoord y, wxDragResult proposed) override
    {
        // GetData comes first: it copies what was dropped into the composite, and until then there
        // is no received format to ask for.
        if (!GetData())
            return wxDragNone;
        if (data->GetReceivedFormat() == wxDF_FILENAME) {
            std::vector<std::string> paths;
            for (const wxString& path : files->GetFilenames())
                paths.push_back(FromWx(path));
            page.AddDroppedScripts(paths);
            return wxDragCopy;
        }
        // A dropped row is only noted here; OnScriptDrag moves it when the drag is over. A drop
        // below the last row counts as one on it: with 4 rows and no hit, dropRow becomes 3. In an
        // empty list it becomes -1, which OnScriptDrag takes for no drop.
        int flags = 0;
        const long row = page.list->HitTest(wxPoint(x, y), flags);
        page.dropRow = row != wxNOT_FOUND ? row : page.list->GetItemCount() - 1;
        return proposed;
    }

private:
    ScriptsPage& page;
    wxDataObjectComposite* const data = new wxDataObjectComposite; ///< the toolkit owns both
    wxFileDataObject* const files = new wxFileDataObject;
};

// -- Layout

ScriptsPage::ScriptsPage(wxWindow* dialog) : PreferencesPage(dialog)
{
    wxSizer& group = AddGroup("Scripts");
    MakeList();
    // The fields have a sizer of their own, so that FillScriptFields can switch them off together
    // while the list and the buttons beneath stay usable.
    details = new wxBoxSizer(wxVERTICAL);
    details->Add(MakeFields(), wxSizerFlags().Expand());
    details->Add(MakeIncludedElements(), wxSizerFlags().Expand().Border(wxTOP, 10));
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(list, wxSizerFlags().Expand().Border());
    row->Add(details, wxSizerFlags(1).Border());
    group.Add(row, wxSizerFlags().Expand());
    group.Add(new wxStaticLine(this), wxSizerFlags().Expand());

    auto* buttons = new wxBoxSizer(wxHORIZONTAL);
    buttons->Add(MakePictureButton("../Images/AddIcon.png", "Add script", [this] { OnAddScript(); }));
    // Kept as a member because FillScriptFields enables it only while a script is selected.
    remove =
        MakePictureButton("../Images/RemoveIcon.png", "Remove selected script", [this] { OnRemoveScript(); });
    buttons->Add(remove);
    buttons->AddStretchSpacer();
    buttons->Add(MakeButton("Debug Log", [] { preferencesHost.showScriptLog(); }));
    group.Add(buttons, wxSizerFlags().Expand().Border());
}

void ScriptsPage::MakeList()
{
    list = new wxListView(this, wxID_ANY, wxDefaultPosition, wxSize(ScaledForText(170), -1),
                          wxLC_REPORT | wxLC_SINGLE_SEL | wxBORDER_THEME);
    list->AppendColumn(L"Scripts Menu", wxLIST_FORMAT_LEFT, ScaledForText(170) - 4);
    list->SetDropTarget(new DropTarget(*this));
    list->Bind(wxEVT_LIST_ITEM_SELECTED, [this](wxListEvent&) { FillScriptFields(); });
    // Deselecting one row is often the first half of selecting another. CallAfter puts the refill
    // behind the event, so that it reads the selection when the change is complete and the fields
    // are not emptied in between.
    list->Bind(wxEVT_LIST_ITEM_DESELECTED,
               [this](wxListEvent&) { CallAfter([this] { FillScriptFields(); }); });
    list->Bind(wxEVT_LIST_BEGIN_DRAG, [this](wxListEvent& drag) { OnScriptDrag(drag.GetIndex()); });
    list->Bind(wxEVT_CONTEXT_MENU, [this](wxContextMenuEvent&) { ShowScriptListMenu(); });
}

// The action looks up the selected script each time it runs, so it can be bound once and outlive
// changes to the vector. Without a selection it does nothing. FillOptions follows the change
// because one option can enable or alter others.
PreferencesPage::Action ScriptsPage::Edit(std::function<void(UserScript&)> change)
{
    return [this, change] {
        if (UserScript* const script = GetSelectedScript()) {
            change(*script);
            FillOptions();
        }
    };
}

wxSizer* ScriptsPage::MakeFields()
{
    // Renaming also writes the row's text directly; rebuilding the list would refill the field in
    // which the user is typing. The selected row exists here, as Edit has just found its script.
    name = MakeField("Name:", 300, Edit([this](UserScript& script) {
                         script.SetName(FromWx(name->GetValue()));
                         list->SetItemText(list->GetFirstSelected(), name->GetValue());
                     }));
    command = MakeField("Command:", 300,
                        Edit([this](UserScript& script) { script.SetCommand(FromWx(command->GetValue())); }),
                        wxTE_MULTILINE);
    triggerOnEvent = MakeCheckBox("Trigger on event", Edit([this](UserScript& script) {
                                      script.SetTriggerEventEnabled(triggerOnEvent->GetValue());
                                  }));
    blocking = MakeCheckBox("Block Execution",
                            Edit([this](UserScript& script) { script.SetBlocking(blocking->GetValue()); }));
    event = MakeChoice(
        "Event",
        {"Going online", "Changing active media file", "Saving session", "Open from URL", "Periodically"},
        Edit([this](UserScript& script) {
            // The entries count from 0 and TriggerEvent from 1: "Going online" is stored as 1,
            // "Periodically" as 5. FillOptions subtracts the 1 again, so the order of the texts
            // has to stay that of the enumeration.
            script.SetTriggerEvent(static_cast<TriggerEvent>(event->GetSelection() + 1));
        }));
    every = MakeLabel("Every");
    periodicTime =
        MakeSpin("Every", 1, 59,
                 Edit([this](UserScript& script) { script.SetPeriodicTime(periodicTime->GetValue()); }));
    minutes = MakeLabel("minutes");
    inIntegrationsMenu = MakeCheckBox("Add to integrations menu", Edit([this](UserScript& script) {
                                          script.SetAddToIntegrationsMenu(inIntegrationsMenu->GetValue());
                                      }));
    subMenuName = MakeField("Submenu Name:", 150, Edit([this](UserScript& script) {
                                script.SetSubMenuName(FromWx(subMenuName->GetValue()));
                            }));

    auto* grid = new wxFlexGridSizer(2, 4, 8);
    grid->AddGrowableCol(1);
    // Fills one line of the two-column grid with a label and a row of controls. The comparison
    // with `growing` becomes the proportion, 1 or 0, so that control takes the spare width;
    // without one, the controls keep their size.
    const auto add = [&](const char* label, std::initializer_list<wxWindow*> controls,
                         wxWindow* growing = nullptr) {
        grid->Add(MakeLabel(label), wxSizerFlags().Right().CentreVertical());
        auto* row = new wxBoxSizer(wxHORIZONTAL);
        for (wxWindow* control : controls)
            row->Add(control, wxSizerFlags(control == growing).CentreVertical().Border(wxRIGHT, 8));
        grid->Add(row, wxSizerFlags().Expand());
    };
    add("Name:", {name}, name);
    add("Command:", {command}, command);
    add("", {triggerOnEvent, blocking});
    add("", {event, every, periodicTime, minutes});
    add("", {inIntegrationsMenu});
    add("", {MakeLabel("Submenu Name:"), subMenuName}, subMenuName);
    return grid;
}

// The index of the chosen entry goes to `set` as a number, and the callers cast it to MediaScope.
// The three entries therefore have to stand in the order of that enumeration, with `nothing` as 0.
wxRadioBox* ScriptsPage::MakeScopeBox(const char* title, const char* nothing,
                                      std::function<void(UserScript&, int)> set)
{
    const wxString entries[] = {Translated(nothing), Translated("Active media file"),
                                Translated("All media files")};
    auto* box = new wxRadioBox(this, wxID_ANY, Translated(title), wxDefaultPosition, wxDefaultSize, 3,
                               entries, 1, wxRA_SPECIFY_COLS);
    // The handler may keep the pointer to the box, since it is bound to that same box and goes
    // with it.
    box->Bind(wxEVT_RADIOBOX, [chosen = Edit([box, set](UserScript& script) {
                                   set(script, box->GetSelection());
                               })](wxCommandEvent&) { chosen(); });
    return box;
}

wxSizer* ScriptsPage::MakeIncludedElements()
{
    drawingsScope =
        MakeScopeBox("Include drawings for:", "Include no drawings", [](UserScript& script, int scope) {
            script.SetDrawingsScope(static_cast<MediaScope>(scope));
        });
    framesScope = MakeScopeBox("Save frames for:", "Don't save frames", [](UserScript& script, int scope) {
        script.SetSaveFramesScope(static_cast<MediaScope>(scope));
    });
    // Ticking the box first widens both scopes to all media files, and the refill in Edit then
    // shows that in the two radio boxes. Unticking it does not restore the scopes that were set
    // before.
    includePdf = MakeCheckBox("Include PDF", Edit([this](UserScript& script) {
                                  if (includePdf->GetValue()) {
                                      script.SetSaveFramesScope(AllMediaFilesScope);
                                      script.SetDrawingsScope(AllMediaFilesScope);
                                  }
                                  script.SetIncludePDF(includePdf->GetValue());
                              }));

    wxStaticText* const title = MakeLabel("Included Elements");
    title->SetFont(GetFont().Bold().Scaled(0.9f));
    auto* heading = new wxBoxSizer(wxHORIZONTAL);
    heading->Add(title, wxSizerFlags().Border(wxRIGHT));
    heading->Add(new wxStaticLine(this), wxSizerFlags(1).CentreVertical());
    auto* block = new wxBoxSizer(wxVERTICAL);
    block->Add(heading, wxSizerFlags().Expand());
    AddRow(*block,
           {MakeNote("Including fewer elements can speed up script execution for large sessions.", 480)});
    AddRow(*block, {drawingsScope, framesScope});
    AddRow(*block, {MakeNote("Including the PDF will require all annotated frames to be\nsaved, for larger "
                             "sessions this may take some time.",
                             480)});
    AddRow(*block, {includePdf});
    return block;
}

// -- What is shown

static void EnableAll(wxSizer& sizer, bool enabled)
{
    // Goes down through nested sizers, since the controls stand in rows inside the grid and the
    // blocks. Spacers are neither window nor sizer and are passed over.
    for (wxSizerItem* item : sizer.GetChildren()) {
        if (item->IsWindow())
            item->GetWindow()->Enable(enabled);
        else if (item->IsSizer())
            EnableAll(*item->GetSizer(), enabled);
    }
}

// Null when no row is selected, for which the list reports -1, or when the row has no script in
// the vector. The pointer is good until the vector changes, so don't keep it.
UserScript* ScriptsPage::GetSelectedScript() const
{
    const long row = list->GetFirstSelected();
    return row >= 0 && size_t(row) < GetScripts().size() ? &GetScripts()[size_t(row)] : nullptr;
}

void ScriptsPage::Fill()
{
    FillScriptList(list->GetFirstSelected());
}

void ScriptsPage::FillScriptList(long selected)
{
    // Rebuilds the rows from the vector, then selects `selected` or, if that is past the end, the
    // last row.
    list->DeleteAllItems();
    for (const UserScript& script : GetScripts())
        list->InsertItem(list->GetItemCount(), ToWx(script.GetName()));
    // After the last of 3 scripts is removed, row 2 is asked for and min(2, 1) selects row 1. When
    // none is left, the result is -1 and nothing is selected.
    if (selected = std::min<long>(selected, list->GetItemCount() - 1); selected >= 0) {
        list->Select(selected);
        list->Focus(selected);
    }
    // Needed also when no row was selected, as there is then no selection event to empty and
    // disable the fields.
    FillScriptFields();
}

void ScriptsPage::FillScriptFields()
{
    const UserScript* const selected = GetSelectedScript();
    // Without a selection a default script supplies the values, so the lines below need no test
    // for null.
    const UserScript script = selected ? *selected : UserScript();
    // Comes before FillOptions, which disables single controls again. In the other order, the
    // minutes would be enabled for a script that doesn't run periodically.
    EnableAll(*details, selected);
    remove->Enable(selected);
    // ChangeValue, unlike SetValue, raises no text event, so filling the fields does not run their
    // edit actions.
    name->ChangeValue(ToWx(script.GetName()));
    command->ChangeValue(ToWx(script.GetCommand()));
    subMenuName->ChangeValue(ToWx(script.GetSubMenuName()));
    FillOptions();
}

/// All but the texts, in which the user may be typing.
void ScriptsPage::FillOptions()
{
    // Runs after each action made by Edit. Setting these controls from code raises no event, so a
    // refill does not set off another edit.
    const UserScript* const selected = GetSelectedScript();
    const UserScript script = selected ? *selected : UserScript();
    triggerOnEvent->SetValue(script.IsTriggerEventEnabled());
    blocking->SetValue(script.IsBlocking());
    event->SetSelection(script.GetTriggerEvent() - 1);
    event->Enable(script.IsTriggerEventEnabled());
    periodicTime->SetValue(script.GetPeriodicTime());
    // The three read as one phrase, "Every 5 minutes", and are enabled together.
    for (wxWindow* control : std::initializer_list<wxWindow*>{every, periodicTime, minutes})
        control->Enable(script.GetTriggerEvent() == PeriodicEvent);
    inIntegrationsMenu->SetValue(script.IsInIntegrationsMenu());
    subMenuName->Enable(script.IsInIntegrationsMenu());
    drawingsScope->SetSelection(script.GetDrawingsScope());
    // The default script may allow the change as well, so the selection is tested too.
    drawingsScope->Enable(selected && script.CanChangeDrawingsScope());
    framesScope->SetSelection(script.GetSaveFramesScope());
    includePdf->SetValue(script.IncludesPDF());
}

/// A number that is still being typed has raised no event.
void ScriptsPage::Commit()
{
    // Takes the number as it stands in the control and writes it past Edit, since no control has
    // to be refilled now.
    if (UserScript* const script = GetSelectedScript())
        script->SetPeriodicTime(periodicTime->GetValue());
}

// -- The list

void ScriptsPage::OnAddScript()
{
    // The new script goes to the end and its row is selected, so that its name can be edited at
    // once: with 3 scripts before, that is row 3.
    GetScripts().emplace_back().SetName("New Script");
    FillScriptList(long(GetScripts().size()) - 1);
}

void ScriptsPage::OnRemoveScript()
{
    if (!GetSelectedScript())
        return;
    // The row number is kept for the new selection: the script that followed moves up into it, and
    // FillScriptList falls back to the last row when there was none.
    const long row = list->GetFirstSelected();
    GetScripts().erase(GetScripts().begin() + row);
    FillScriptList(row);
}

void ScriptsPage::AddDroppedScripts(const std::vector<std::string>& paths)
{
    // Appends one script per file, in the order of the paths. A file "render.py" becomes the
    // script "render" with the command "python" followed by the path, each in quotes so that
    // blanks don't split them. Extensions other than rb and py get the third program.
    for (const std::string& path : paths) {
        const std::string file = GetFileNameFromPath(path), extension = GetFileExtension(path);
        const std::string program = extension == "rb"   ? "ruby"
                                    : extension == "py" ? "python"
                                                        : "COMMAND_PROCESSOR";
        UserScript& script = GetScripts().emplace_back();
        // Without a dot rfind returns npos, and substr then takes the whole file name.
        script.SetName(file.substr(0, file.rfind('.')));
        script.SetCommand("\"" + program + "\" \"" + path + "\"");
    }
    // Keeps the present selection; the new rows appear below it.
    Fill();
}

void ScriptsPage::OnScriptDrag(long row)
{
    // Reset before the drag, so that a value from an earlier one can't count. It stays -1 when the
    // text is dropped somewhere else, and then nothing is moved.
    dropRow = -1;
    wxTextDataObject text(list->GetItemText(row));
    // Returns when the drag has ended; DropTarget::OnData has set dropRow by then if the drop was
    // on this list.
    const wxDragResult result = wxDropSource(text, list).DoDragDrop(wxDrag_DefaultMove);
    std::vector<UserScript>& scripts = GetScripts();
    if (result != wxDragMove || dropRow < 0 || size_t(std::max(row, dropRow)) >= scripts.size())
        return;
    // A copy is needed, because erase moves the following scripts into its place. The script ends
    // up at the row it was dropped on, in both directions: in A B C D, row 0 dropped on 2 gives B
    // C A D, and row 3 dropped on 1 gives A D B C. After the erase, dropRow is at most the end,
    // where insert is still valid.
    const UserScript moved = scripts[size_t(row)];
    scripts.erase(scripts.begin() + row);
    scripts.insert(scripts.begin() + dropRow, moved);
    FillScriptList(dropRow);
}

void ScriptsPage::ShowScriptListMenu()
{
    const UserScript* const script = GetSelectedScript();
    if (!script)
        return;
    // Made before the menu opens: the menu handles events while it waits, and the script pointer
    // is not used after that.
    const std::string url = GetScriptUrl(script->GetName());
    wxMenu menu;
    menu.Append(copyUrlCommand, Translated("&Copy Script URL"));
    if (GetPopupMenuSelectionFromUser(menu) != copyUrlCommand)
        return;
    // The locker opens the clipboard and closes it at the end of the statement; if it can't be
    // opened, nothing is copied. The clipboard takes over the data object.
    if (const wxClipboardLocker clipboard; !!clipboard)
        wxTheClipboard->SetData(new wxTextDataObject(ToWx(url)));
}
