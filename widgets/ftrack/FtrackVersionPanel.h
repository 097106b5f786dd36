#pragma once

#include <wx/panel.h>

class FtrackClient;
class NoteThreadGrid;
class ResizebleStaticBitmap;
class wxStaticText;
struct FtrackVersion;

/// The browser's page of one version: its picture, who made it when, and the client's notes.
class FtrackVersionPanel : public wxPanel
{
public:
    FtrackVersionPanel(wxWindow* parent, FtrackClient& client);
    void ShowVersion(const FtrackVersion& version);

private:
    FtrackClient& client;
    ResizebleStaticBitmap* thumbnailBitmap;
    wxStaticText *nameText, *dateText, *userText, *statusText;
    NoteThreadGrid* noteGrid;
};
