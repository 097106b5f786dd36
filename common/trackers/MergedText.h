#pragma once

#include <string>

/// The text of a tracker's note that another note is merged into. Others write there too: between the time
/// when the user saw it and the time when it is sent, and between one try to send it and the next.
class MergedText
{
public:
    /// What is to be written there now. `text`: the user's own, followed by what the note held when they
    /// `saw` it, unless they have edited it since. `now`: what it holds.
    std::string Update(std::string text, const std::string& seen, std::string now);

private:
    std::string before, written; ///< by an earlier try, whose answer may have been lost
};
