#include "widgets/boxes/AddMovieListFeedbackDialog.h"

#include "common/foundations/Text.h"

namespace
{

constexpr size_t shown = 9;

/// The first names, one a line, and how many more there are.
std::string ListNames(const std::vector<std::string>& names, const char* kind)
{
    std::string text;
    for (size_t i = 0; i < names.size() && i < shown; ++i)
        text += (i ? "\n" : "") + names[i];
    if (names.size() > shown)
        text += FormatText("\n  (%zu more %s files follow)", names.size() - shown, kind);
    return text;
}

} // namespace

AddMovieListFeedbackDialog::AddMovieListFeedbackDialog(wxWindow* parent,
                                                       const std::vector<std::string>& duplicates,
                                                       const std::vector<std::string>& invalid)
    : QuorvaneDialog(parent, 10039, "Add Media", Leave::ByCloseBox)
{
    AddLogo();
    AddHeader(duplicates.empty() ? "Invalid files detected."
              : invalid.empty()  ? "Duplicate files detected."
                                 : "Duplicate and invalid files detected.");
    if (!duplicates.empty()) {
        AddText("The following media already exists in the playlist and have not been added again", 400);
        AddText(ListNames(duplicates, "duplicate"), 1000);
    }
    if (!invalid.empty()) {
        AddText("Quorvane was unable to load the following files:", 400);
        AddText(ListNames(invalid, "invalid"), 1000);
    }
    SetDefaultButton(AddButton(wxID_OK, "&OK"));
    FitAndCentre();
}
