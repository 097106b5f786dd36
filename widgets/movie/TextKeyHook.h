#pragma once

#include "common/tools/ITextKeys.h"

#include <wx/event.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

class SessionController;
class TextDisplayEntry;
class wxWindow;

/// Types into a text box while the picture has the focus. The session's shortcuts rest for the keys that
/// text needs.
class TextKeyHook : public wxEvtHandler, public ITextKeys, private wxEventFilter
{
public:
    TextKeyHook(wxWindow& picture, std::shared_ptr<SessionController> controller);
    ~TextKeyHook() override;

    void StartTyping(const std::string& textBoxId) override;
    bool StopTyping() override;
    void NoteRefusedTextBox() override;
    bool IsTyping() const { return !textBoxId.empty(); }

private:
    void OnKey(wxKeyEvent& event);
    void OnCharacter(wxKeyEvent& event);
    void OnFocus(wxFocusEvent& event);
    void OnFocusLost(wxFocusEvent& event);
    int FilterEvent(wxEvent& event) override;

    using Change = std::function<void(TextDisplayEntry&)>;
    Change GetChange(const wxKeyEvent& event) const; ///< empty: the key is no command
    bool ChangeTyped(const Change& change);
    bool IsTextBoxShown() const;
    void Type(const Change& change);
    bool IsRestOfText(const wxKeyEvent& event) const;
    struct Key {
        uint32_t time = 0; ///< when it was pressed
        int code = 0;      ///< 0: it was typed into a text that is shown
        int presses = 1;   ///< in a row
        /// Until the text goes on with a letter: its author may think for a moment, or has the hand still at
        /// the mouse. Whoever presses a cursor key after the short one steps through the film.
        uint32_t longestPause = 5000;
    };
    void DropRestOfText(wxKeyEvent& event, Key pressed);

    wxWindow& picture;
    const std::shared_ptr<SessionController> controller;
    static constexpr uint32_t shortPause = 1000; // ms
    std::string textBoxId;                       ///< empty: nothing is typed
    std::optional<Key> lastKey;                  ///< of a text that its author has not ended
    uint32_t lastLetter = 0;                     ///< when it was typed, or its text box chosen
};
