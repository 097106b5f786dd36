#pragma once

#include "common/ftrack/FtrackClient.h"
#include "common/ftrack/FtrackExportList.h"
#include "common/ftrack/FtrackPublisher.h"
#include "common/ftrack/IFtrackOwner.h"
#include "widgets/boxes/QuorvaneDialog.h"

#include <functional>
#include <string>
#include <vector>

class EditNoteDialog;
class FtrackLoginPanel;
class PublishNoteGrid;
class SessionController;

/// Shows the session's notes as they will go to ftrack, lets the user change them, and publishes them.
class FtrackExport : public QuorvaneDialog, private IFtrackOwner
{
public:
    struct Events {
        std::function<void()> loggedIn;
        std::function<void(const std::string& noteId, const std::string& versionId)> noteCreated;
        std::function<void()> notesExported; ///< all of them, or some
    };
    FtrackExport(wxWindow* parent, SessionController& controller, Events events);

    void ShowInstance(std::vector<FtrackExportNote> notes);
    void OnLoginSucceeded(); ///< in whichever window
    void OnLoggedOut();      ///< since another connection was saved
    void OnLoginRefused();   ///< one that has worked so far
    void ForgetSession() { list.ForgetSession(); }

private:
    // -- IFtrackOwner
    void LoginDone(LoginResult result) override;
    void ListsChanged() override { RefreshExport(); }

    void CreateExportPanel();
    void RequestVersions();
    void RefreshExport();

    // Of one note, which is copied: replies arrive while a menu is open at `position` in the grid.
    void ChooseStatus(FtrackExportNote note, const wxPoint& position);
    void ChooseTarget(FtrackExportNote note, const wxPoint& position);
    void Edit(int serial);
    void FinishEditing(); ///< before something else is done with the notes

    void OnExport();
    void OnExportFinished(bool allExported);

    SessionController& controller;
    const Events events;
    FtrackClient client{*this};
    FtrackExportList list;
    FtrackPublisher publisher{list};
    bool isExporting = false;

    FtrackLoginPanel* loginPanel;
    wxWindow* exportPanel;
    wxStaticText* summaryText;
    PublishNoteGrid* noteGrid;
    wxButton* exportButton;
    EditNoteDialog* editNote = nullptr;
    int editedSerial = 0;
};
