#pragma once

#include <wx/panel.h>

#include <functional>

class NoteThreadGrid;
class ResizebleStaticBitmap;
class ShotgunClient;
class ShotgunSite;
class wxButton;
class wxStaticText;
struct ShotgunVersion;

/// The browser's page of one Version, with its notes.
class ShotgunVersionPanel : public wxPanel
{
public:
    ShotgunVersionPanel(wxWindow* parent, ShotgunClient& client, const ShotgunSite& site,
                        std::function<void()> openEntity, std::function<void()> add);

    void ShowVersion(const ShotgunVersion& version);
    void SetAddButton(const char* label, bool isEnabled);

private:
    ShotgunClient& client;
    const ShotgunSite& site;
    ResizebleStaticBitmap *versionImage, *creatorImage;
    wxStaticText *nameText, *dateText, *creatorText, *descriptionText, *statusText;
    wxButton *entityButton, *addButton;
    NoteThreadGrid* noteGrid;
};
