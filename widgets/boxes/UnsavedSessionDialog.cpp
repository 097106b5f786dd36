/*
 * Fills a box with a question, an explanation and three buttons whose ids are its results; Save is
 * the default button, and a gap sets Don't Save apart from the other two.
 */
#include "widgets/boxes/UnsavedSessionDialog.h"

UnsavedSessionDialog::UnsavedSessionDialog(wxWindow* parent)
    : QuorvaneDialog(parent, wxID_ANY, "Unsaved Session", Leave::Freely)
{
    AddLogo(15);
    AddHeader("Would you like to save this session?");
    AddText("If you save this session, the playlist, all drawings and all markers will be saved.  You can "
            "load the "
            "file into a new session at a later date.");
    AddGap(5);
    AddButton(DontSave, "Don't Save");
    AddButtonGap(5);
    AddButton(wxID_CANCEL, "&Cancel");
    SetDefaultButton(AddButton(Save, "&Save"));
    FitAndCentre();
}
