#include "widgets/boxes/LocateMissingMoviesBehaviourDialog.h"

LocateMissingMoviesBehaviourDialog::LocateMissingMoviesBehaviourDialog(wxWindow* parent)
    : QuorvaneDialog(parent, 10070, "Locate Missing Media", Leave::Freely)
{
    AddLogo();
    AddText("Would you like to select a folder that will be searched\nfor the missing media, or locate each "
            "missing "
            "file manually?",
            500);
    AddGap(10);
    SetDefaultButton(AddButton(UseFolder, "Use a Folder"));
    AddButton(LocateEach, "Locate Each File");
    FitAndCentre();
}
