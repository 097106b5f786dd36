#pragma once

#include "common/nim/NIMClient.h"

#include <wx/weakref.h>
#include <wx/window.h>

#include <optional>

class SessionController;

/// NIM as the session window knows it: two commands. The windows are made, and NIM's settings read, when they
/// are first needed.
class NimWindows
{
public:
    NimWindows(wxWindow* parent, SessionController& controller);
    ~NimWindows();

    void ShowBrowser();
    void ExportNotes(); ///< saves the annotated frames, and shows what would be exported
    void OnPlaylistChanged();
    void HideAll();

private:
    NIMClient& GetClient();

    wxWindow* const parent;
    SessionController& controller;
    std::optional<NIMClient> client;
    wxWeakRef<wxWindow> browser, exporter;
};
