#pragma once

#include "widgets/preferences/PreferencesPage.h"

/// Thumbnails, autosave, saved passwords, the output card, the interface and the search for files.
class GeneralPage : public PreferencesPage
{
public:
    explicit GeneralPage(wxWindow* dialog);

    void Commit() override;

private:
    void AddPlaylistGroup();
    void AddAutosaveGroup();
    void AddPasswordsGroup();
    void AddOutputGroup();
    void Fill() override;

    void StoreNumbers();
    void ChooseAutosaveFolder();
    void DeleteSavedPasswords();
    void SwitchVideoOutput();
    void OnVerticalSync();

    wxSpinCtrl *thumbnailFrame, *autosaveInterval;
    wxChoice *autosaveType, *videoMode;
    wxStaticText* autosaveFolder;
    wxButton *chooseFolder, *deletePasswords;
    wxCheckBox* videoOutput;
};
