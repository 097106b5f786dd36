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

protected:
    ~ITextKeys() = default;
};
