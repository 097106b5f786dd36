#pragma once

#include <wx/panel.h>

#include <functional>
#include <string>
#include <vector>

class SessionFrame;
class wxCheckBox;
class wxChoice;
class wxStaticBoxSizer;
class wxStaticText;

/// The part of the grading panel that chooses the OpenColorIO configuration and what is used of it. Nothing
/// of this is sent to the others.
class OcioSection : public wxPanel
{
public:
    OcioSection(wxWindow* parent, SessionFrame& frame);

    void UpdateControls();

private:
    /// A list of the configuration's names. An entry "None" after them stands for the empty name.
    struct NameChoice {
        wxChoice* choice = nullptr;
        std::vector<std::string> names;

        void Show(const std::vector<std::string>& listed, const std::string& chosen);
    };
    void AddChoice(NameChoice& list, const char* label, std::function<void(const std::string&)> chosen);
    void SelectConfig();
    void ClearConfig();
    void UseConfigPath(const std::string& path);
    void OnApplyToAllMovies(bool on);

    SessionFrame& frame;
    wxStaticBoxSizer* box;
    wxStaticText* configPath;
    NameChoice colourSpaces, looks, views, displays;
    wxCheckBox* applyToAll;
};
