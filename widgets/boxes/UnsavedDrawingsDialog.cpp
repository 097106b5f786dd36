/*
 * Fills a box with one question and three buttons whose ids are its results; Save is the default
 * button, and a gap sets Cancel apart from the other two.
 */
#include "widgets/boxes/UnsavedDrawingsDialog.h"

UnsavedDrawingsDialog::UnsavedDrawingsDialog(wxWindow* parent)
    : QuorvaneDialog(parent, wxID_ANY, "Unsaved Drawings", Leave::Freely)
{
    AddLogo(15);
    AddText("This media file contains drawings that have not been saved.\n\nDo you wish to save them before "
            "removing "
            "this media file?",
            500);
    AddGap(5);
    AddButton(wxID_CANCEL, "&Cancel");
    AddButtonGap(5);
    AddButton(DontSave, "Don't Save");
    SetDefaultButton(AddButton(Save, "&Save"));
    FitAndCentre();
}
