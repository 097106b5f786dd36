#pragma once

#include <string>

/// Typing into a text box of the movie window.
class ITextKeys
{
public:
    /// The keyboard goes to that text box until StopTyping, or until the picture loses the focus or the box
    /// goes.
    virtual void StartTyping(const std::string& textBoxId) = 0;
    virtual bool StopTyping() = 0; ///< false: no text box was open on the shown frame
    /// The user wanted a text box where none can be made now, and may begin to type: that runs no shortcuts.
    virtual void NoteRefusedTextBox() = 0;

protected:
    ~ITextKeys() = default;
};
