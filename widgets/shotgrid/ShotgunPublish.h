#pragma once

#include "common/shotgrid/ShotgunClient.h"
#include "common/shotgrid/ShotgunExportList.h"
#include "common/shotgrid/ShotgunPublisher.h"
#include "widgets/boxes/QuorvaneDialog.h"

#include <functional>
#include <vector>

class EditNoteDialog;
class PublishNoteGrid;
class SessionController;
class ShotgunAttachUsers;

/// Shows the session's notes as they will go to ShotGrid, lets the user change and address them, and
/// publishes them. Notes that have failed stay in it.
class ShotgunPublish : public QuorvaneDialog
{
public:
    /// `onPublished`: all notes were, or some.
    ShotgunPublish(wxWindow* parent, SessionController& controller, ShotgunSite& site,
                   std::function<void()> onPublished);

    void ShowInstance(std::vector<ShotgunExportNote> notes);
    void ShowAgain(); ///< with the notes as the user has left them
    void UpdateSummary();
    void OnLoggedOut(); ///< ends a publish without a word, and hides; the notes stay for the next log-in
    bool IsPublishing() const { return isPublishing; } ///< the user may have closed the window meanwhile
    void TellFailure();
    void ForgetSession() { list.ForgetSession(); }

private:
    // Of one note, which is copied: replies arrive while a menu is open at `position` in the grid.
    void ChooseStatus(ShotgunExportNote note, const wxPoint& position);
    void ChooseTarget(ShotgunExportNote note, const wxPoint& position);
    void EditNote(int serial);
    void LinkUsers(int serial);

    void HideEditors();
    void OnPublish();
    void FinishPublish(bool allPublished, bool hadWork);

    SessionController& controller;
    ShotgunSite& site;
    const std::function<void()> onPublished;
    ShotgunClient client;
    ShotgunExportList list;
    ShotgunPublisher publisher{list, site};
    bool isPublishing = false;
    int editedSerial = 0;

    wxStaticText *summaryLabel, *updatingLabel;
    PublishNoteGrid* grid;
    wxButton* publishButton;
    EditNoteDialog* editor;
    ShotgunAttachUsers* users;
};
