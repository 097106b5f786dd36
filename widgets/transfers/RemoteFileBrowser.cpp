/*
 * Lists one server folder at a time and adds picked files to the session as remote movies.
 * StartListing is the hub: it points the account at a folder, replaces the browser object and
 * starts it, after which status signals lead through ShowStatus to the list, the status line and
 * the enabled controls. The account's URL is the shown folder, and file URLs are built from it, so
 * it must be right before files are added. Row numbers of the list index the entries, so the two
 * must change together. Links take a detour: they are listed as folders first and settled once the
 * outcome is known.
 */
#include "widgets/transfers/RemoteFileBrowser.h"

#include "common/foundations/Text.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/SessionState.h"
#include "common/transfer/FileTransferAccount.h"
#include "common/transfer/TransferKinds.h"
#include "widgets/boxes/AddMovieListFeedbackDialog.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/transfers/RunTransferDialog.h"

#include <wx/bmpbuttn.h>
#include <wx/listctrl.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <array>
#include <ctime>
#include <utility>

namespace
{

// Shared by the Cancel button and the dialog's escape id, so that Escape acts as that button.
constexpr int cancelId = 10189;

/// The folder with that path on the URL's server. The path is taken as it stands, "%" and "?" included.
URL AtFolder(URL url, const std::string& path)
{
    // Adds the outer slashes where they lack: "a/b" becomes "/a/b/", and an empty path becomes
    // "/".
    url.directory = (path.starts_with('/') ? "" : "/") + path;
    if (!url.directory.ends_with('/'))
        url.directory += '/';
    url.fileName.clear();
    return url;
}

std::string FormatLocalTime(time_t time)
{
    tm parts{};
    std::array<char, 64> text{};
    // A time of 0 stands for no time. The buffer starts zeroed, so this case and a failed
    // conversion both give an empty text.
    if (time != 0 && localtime_r(&time, &parts))
        std::strftime(text.data(), text.size(), "%H:%M %d-%m-%Y", &parts);
    return text.data();
}

wxString DescribeStatus(const IRemoteBrowser& browser)
{
    const std::string error = browser.GetErrorText();
    switch (browser.GetStatus()) {
    case RemoteBrowserStatus::Connecting:
        return Translated("Connecting...");
    case RemoteBrowserStatus::Authorizing:
        return Translated("Authorizing...");
    // A listing can succeed and still carry an error, so the text decides what is shown.
    case RemoteBrowserStatus::Listed: // with an error when files could not be deleted before
        return error.empty() ? wxString() : Translated("Error...") + ToWx(error);
    case RemoteBrowserStatus::Finished:
        return Translated("Finished...");
    case RemoteBrowserStatus::Error:
    case RemoteBrowserStatus::NoSuchFolder:
        return Translated("Error...") + ToWx(error);
    case RemoteBrowserStatus::NotStartedYet:
        break;
    }
    return Translated("NotStartedYet...");
}

} // namespace

RemoteFileBrowser::RemoteFileBrowser(wxWindow* parent, const std::shared_ptr<SessionController>& controller,
                                     const FileTransferAccount& account)
    : QuorvaneDialog(parent, 10146, "File Transfer", Leave::ByButtons, wxRESIZE_BORDER),
      SessionControllerContainer(controller), account(account.Clone()),
      history(AtFolder(account.url, account.url.directory))
{
    column->Add(MakeTopRow(), wxSizerFlags().Expand());
    MakeList();
    column->Add(list, wxSizerFlags(1).Expand().Border());
    column->Add(MakeBottomRow(), wxSizerFlags().Expand());
    SetEscapeId(cancelId);
    FitAndCentre();

    // The signal is shared by the browsers of the whole program, and one that this dialog has
    // replaced may still report. Only the current one may change the display.
    connection = SignalCentre::GetInstance().RemoteBrowserStatus.Connect(
        [this](const std::shared_ptr<IRemoteBrowser>& changed) {
            if (changed == browser)
                ShowStatus();
        });
    // Comes last, since it writes to the path field, the list and the status line, and the signal
    // must already be connected to follow the progress.
    StartListing(AtFolder(account.url, account.url.directory));
}

RemoteFileBrowser::~RemoteFileBrowser()
{
    // The constructor has started a listing, so there is a browser here. It may still be at work
    // when the dialog goes.
    browser->Cancel();
}

// -- Controls -----------------------------------------------------------------------------------------------

wxButton* RemoteFileBrowser::Connect(wxButton* button, std::function<void()> action)
{
    button->Bind(wxEVT_BUTTON, [action = std::move(action)](wxCommandEvent&) { action(); });
    return button;
}

wxSizer* RemoteFileBrowser::MakeTopRow()
{
    // Back and Forward call StartListing directly rather than GoTo, because moving within the
    // history must not add to it.
    back =
        Connect(new wxBitmapButton(this, 10004, ResourceBase::BitmapFromResource("../Images/BackIcon.png")),
                [this] { StartListing(history.Back()); });
    forward = Connect(
        new wxBitmapButton(this, 10005, ResourceBase::BitmapFromResource("../Images/ForwardIcon.png")),
        [this] { StartListing(history.Forward()); });
    path = new wxTextCtrl(this, 10214, wxString(), wxDefaultPosition, wxSize(ScaledForText(440), -1),
                          wxTE_PROCESS_ENTER);
    path->Bind(wxEVT_TEXT_ENTER, [this](wxCommandEvent&) { GoToTypedPath(); });
    browse = Connect(new wxButton(this, 10007, Translated("Browse")), [this] { OnBrowse(); });
    remove = Connect(new wxButton(this, 10230, Translated("Delete")), [this] { OnDelete(); });

    auto* row = new wxBoxSizer(wxHORIZONTAL);
    for (wxWindow* const control : std::array<wxWindow*, 5>{back, forward, path, browse, remove})
        row->Add(control, wxSizerFlags(control == path ? 1 : 0).Expand().Border());
    return row;
}

void RemoteFileBrowser::MakeList()
{
    list = new wxListView(this, 10000, wxDefaultPosition, wxSize(ScaledForText(750), ScaledForText(380)),
                          wxLC_REPORT | wxBORDER_THEME);
    for (const auto& [label, width] : {std::pair("Filename/Foldername", 400), std::pair("Size", 100),
                                       std::pair("Kind", 70), std::pair("Modification Time", 160)})
        list->AppendColumn(Translated(label), wxLIST_FORMAT_LEFT, ScaledForText(width));
    list->Bind(wxEVT_LIST_ITEM_SELECTED, [this](wxListEvent&) { UpdateControls(); });
    list->Bind(wxEVT_LIST_ITEM_DESELECTED, [this](wxListEvent&) { UpdateControls(); });
    list->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent& event) { OnItemActivated(event.GetIndex()); });
    // The browser does the sorting. If that changes the order of its entries, FillList sees the
    // difference and fills the rows again.
    list->Bind(wxEVT_LIST_COL_CLICK, [this](wxListEvent& event) {
        browser->Sort(event.GetColumn());
        ShowStatus();
    });
}

wxSizer* RemoteFileBrowser::MakeBottomRow()
{
    status = new wxStaticText(this, 10002, wxString(), wxDefaultPosition, wxDefaultSize,
                              wxST_ELLIPSIZE_END | wxST_NO_AUTORESIZE);
    // With no minimum width, a long error text is cut with an ellipsis instead of widening the
    // dialog. The tooltip has the full text.
    status->SetMinSize(wxSize(0, status->GetCharHeight()));
    wxButton* const cancel = // also while a server does not answer
        Connect(new wxButton(this, cancelId, Translated("Cancel")), [this] { End(wxID_CANCEL); });
    download =
        Connect(new wxButton(this, 10190, Translated("Download")), [this] { AddFiles(GetSelectedFiles()); });

    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(status, wxSizerFlags(1).CentreVertical().Border());
    row->Add(cancel, wxSizerFlags().Border());
    row->Add(download, wxSizerFlags().Border());
    return row;
}

// -- Listing ------------------------------------------------------------------------------------------------

void RemoteFileBrowser::GoTo(const URL& folder)
{
    history.Add(folder);
    StartListing(folder);
}

/// Nobody knows where a link leads, so it is listed as a folder first.
void RemoteFileBrowser::OpenEntry(const RemoteFileEntry& entry)
{
    if (entry.kind == RemoteFileEntry::File) {
        AddFiles({entry.name});
    } else if (entry.kind == RemoteFileEntry::Link) {
        // Must be set before StartListing, whose call of ShowStatus schedules SettleLink only if a
        // link is open.
        openedLink = account->url.Child(entry.name, false);
        StartListing(account->url.Child(entry.name, true));
    } else {
        GoTo(account->url.Child(entry.name, true));
    }
}

// Decides what an opened link was, once its listing is over. For a link "x" in "/a/": if "/a/x/"
// was listed, it was a folder and enters the history; if there is no such folder, "/a/" is listed
// again and "x" is added as a file; after another error the account goes back to "/a/". Several
// calls may be queued for one link, and the first that finds the listing over empties openedLink,
// so the later ones return at once.
void RemoteFileBrowser::SettleLink()
{
    if (openedLink.IsEmpty() || IsBusy())
        return;
    URL folder = std::exchange(openedLink, {});
    // Taking the file name out leaves the URL of the folder that holds the link.
    const std::string name = std::exchange(folder.fileName, "");
    if (browser->GetStatus() == RemoteBrowserStatus::Listed) {
        // GoTo would have recorded the folder before it was known to be one. The controls were
        // updated before this entry was made, so Back needs another update.
        history.Add(account->url);
        UpdateControls();
    } else if (browser->GetStatus() == RemoteBrowserStatus::NoSuchFolder) {
        // Sets the account's URL back to the link's folder, from which AddFiles then builds the
        // file's URL. In the other order the name would be appended to the link itself.
        StartListing(folder);
        AddFiles({name});
    } else { // the error stays to be read, and Browse lists the link's folder again
        account->url = folder;
        path->ChangeValue(ToWx(folder.directory));
    }
}

void RemoteFileBrowser::GoToTypedPath()
{
    GoTo(AtFolder(account->url, FromWx(path->GetValue())));
}

// Makes the given folder the shown one and lists it with a new browser. The history is left to the
// caller. Names to delete refer to files in this same folder.
void RemoteFileBrowser::StartListing(const URL& folder, const std::vector<std::string>& namesToDelete)
{
    account->url = folder;
    path->ChangeValue(ToWx(folder.directory));
    browser = CreateRemoteBrowser(account);
    // The deletion is requested ahead of the listing, so a Listed status can also carry the error
    // of a failed deletion.
    if (!namesToDelete.empty())
        browser->DeleteFiles(namesToDelete);
    browser->Refresh();
    list->SetFocus(); // the other controls are disabled meanwhile
    ShowStatus();
}

void RemoteFileBrowser::ShowStatus()
{
    const wxString text = DescribeStatus(*browser);
    status->SetLabelText(text);
    status->SetToolTip(text);
    FillList();
    UpdateControls();
    // Deferred because settling can start another listing or end the dialog, and ShowStatus is
    // itself called from within StartListing and from signals.
    if (!openedLink.IsEmpty())
        CallAfter([this] { SettleLink(); }); // it may end the dialog
}

void RemoteFileBrowser::FillList()
{
    std::vector<RemoteFileEntry> listed = browser->GetEntries();
    // Status changes often come without new entries. Leaving the rows alone then keeps the user's
    // selection and scroll position.
    if (listed == entries)
        return;
    list->DeleteAllItems();
    entries = std::move(listed);
    for (long row = 0; const RemoteFileEntry& entry : entries) {
        // Indexed by the entry's kind, so the order must match the enumerators of RemoteFileEntry.
        static constexpr const char* kinds[] = {"File", "Folder", "Link"};
        list->InsertItem(row, ToWx(entry.name));
        list->SetItem(row, 1, ToWx(entry.kind == RemoteFileEntry::File ? FormatByteSize(entry.size) : "--"));
        list->SetItem(row, 2, Translated(kinds[entry.kind]));
        list->SetItem(row++, 3, ToWx(FormatLocalTime(entry.time)));
    }
}

bool RemoteFileBrowser::IsBusy() const
{
    const RemoteBrowserStatus now = browser->GetStatus();
    return now == RemoteBrowserStatus::Connecting || now == RemoteBrowserStatus::Authorizing;
}

void RemoteFileBrowser::UpdateControls()
{
    const bool isReady = !IsBusy();
    bool hasFile = false;
    // One selected entry that is not a folder is enough, and links count as files here, just as in
    // GetSelectedFiles. The search stops at the first.
    for (long row = list->GetFirstSelected(); row >= 0 && !hasFile; row = list->GetNextSelected(row))
        hasFile = entries.at(static_cast<size_t>(row)).kind != RemoteFileEntry::Folder;
    back->Enable(isReady && history.CanGoBack());
    forward->Enable(isReady && history.CanGoForward());
    path->Enable(isReady);
    browse->Enable(isReady);
    remove->Enable(isReady && hasFile);
    download->Enable(isReady && hasFile);
}

// -- Commands -----------------------------------------------------------------------------------------------

std::vector<std::string> RemoteFileBrowser::GetSelectedFiles() const
{
    std::vector<std::string> names;
    for (long row = list->GetFirstSelected(); row >= 0; row = list->GetNextSelected(row))
        if (const RemoteFileEntry& entry = entries.at(static_cast<size_t>(row));
            entry.kind != RemoteFileEntry::Folder)
            names.push_back(entry.name);
    return names;
}

// Acts on the first selected row. Without a selection the typed path is opened; with a file
// selected the shown folder is listed again, whatever the path field says; a folder or link is
// opened.
void RemoteFileBrowser::OnBrowse()
{
    const long row = list->GetFirstSelected();
    if (row < 0) {
        GoToTypedPath();
        return;
    }
    const RemoteFileEntry& entry = entries.at(static_cast<size_t>(row));
    // The copy keeps the argument apart from the account's URL, which StartListing overwrites.
    if (entry.kind == RemoteFileEntry::File)
        GoTo(URL(account->url));
    else
        OpenEntry(entry);
}

/// Later, since the list is still at work on the row.
void RemoteFileBrowser::OnItemActivated(long row)
{
    // The entry is copied, since the entries may have been replaced by the time this runs. If
    // another listing has begun meanwhile, the entry belongs to an old folder and the activation
    // is dropped.
    CallAfter([this, entry = entries.at(static_cast<size_t>(row)), listed = browser] {
        if (listed == browser)
            OpenEntry(entry);
    });
}

void RemoteFileBrowser::OnDelete()
{
    const std::vector<std::string> names = GetSelectedFiles();
    // Lists the same folder again with the names to delete, so the rows are renewed from the
    // server rather than edited here.
    if (!names.empty() && QuorvaneQuestionBox("Are you sure you want to delete these files?", "Delete files.",
                                              this, "Yes", "No")
                                  .answer == QuorvaneQuestionBox::First)
        StartListing(URL(account->url), names);
}

// Adds the named files of the shown folder to the play list and ends the dialog if at least one
// was accepted. Of three names with two refused, the feedback names the two and the dialog ends
// with OK. If all three are refused, it stays open for another choice.
void RemoteFileBrowser::AddFiles(const std::vector<std::string>& names)
{
    if (!CheckMayAddMedia(*GetSessionController())) { // the right may have gone meanwhile
        End(wxID_CANCEL);
        return;
    }
    std::vector<std::string> groups, duplicates, unusable;
    // Without a current group the list stays empty, and the files are added to no group.
    if (const std::string group = GetSessionState()->playList.GetCurrentGroupName(); !group.empty())
        groups.push_back(group);
    for (const std::string& name : names) {
        // Every file gets its own copy of the account, because its URL must name that file while
        // the dialog's account goes on naming the folder.
        const std::shared_ptr<FileTransferAccount> copy = account->Clone();
        copy->url = account->url.Child(name, false);
        // A name that yields no local file name cannot be stored here, so it is reported as
        // unusable and never reaches the session. A refusal by AddRemoteMovie is reported as a
        // duplicate.
        const std::string localName = LocalFileName(name);
        if (localName.empty())
            unusable.push_back(name);
        else if (!GetSessionController()->GetOperations().AddRemoteMovie(localName, copy, groups))
            duplicates.push_back(name);
    }
    const size_t refused = duplicates.size() + unusable.size();
    if (refused > 0)
        AddMovieListFeedbackDialog(this, duplicates, unusable).ShowModal();
    if (refused < names.size())
        End(wxID_OK);
}

void ShowRemoteFileBrowser(wxWindow* parent, const std::shared_ptr<SessionController>& controller,
                           const FileTransferAccount& account)
{
    // Lives on the stack, so its destructor cancels the current listing as soon as the modal run
    // returns.
    RemoteFileBrowser dialog(parent, controller, account);
    RunTransferDialog(dialog, *controller);
}
