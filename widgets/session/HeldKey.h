#pragma once

#include <wx/eventfilter.h>

#include <optional>
#include <utility>

class wxKeyEvent;

/// Tells a key that is held down from one that is pressed again: wxGTK leaves IsAutoRepeat undefined in the
/// char hook, through which shortcuts arrive.
class HeldKey : private wxEventFilter
{
public:
    HeldKey();
    ~HeldKey() override;

    /// Once for each press: true when the key was not let go since the last one.
    bool Press(const wxKeyEvent& event);

private:
    int FilterEvent(wxEvent& event) override;

    std::optional<std::pair<int, int>> key; ///< its code, and its letter: only Latin ones have a code
};
