#pragma once

#include <string>

/// Typing into a text note of the movie window.
class ITextKeys
{
public:
    /// The keyboard goes to that note, until StopTyping, until the picture loses the focus or the note goes.
    virtual void StartTyping(const std::string& noteId) = 0;
    virtual bool StopTyping() = 0; ///< false: nobody was typing

protected:
    ~ITextKeys() = default;
};
