#pragma once

#include <wx/window.h>

#include <functional>
#include <vector>

/// The timeline: a groove with the play range, marks and the playhead. Values count from the minimum, which
/// is 1 for the first frame of a film; marks are frames, which count from 0.
///
/// It knows nothing of what it shows: whoever owns it sets range, selection, value and marks, and hears of
/// drags.
class QuorvaneSlider : public wxWindow
{
public:
    QuorvaneSlider(wxWindow* parent, int id, const wxPoint& position = wxDefaultPosition,
                   const wxSize& size = wxDefaultSize);
    ~QuorvaneSlider() override;

    void SetRange(int minimum, int maximum); ///< an empty range shows the groove alone
    void SetSelection(int start, int end);   ///< the play range
    void SetPlayRangeOnly(bool only);        ///< whether playback keeps to the selection
    void SetValue(int value);                ///< kept within the range
    int GetValue() const { return value; }

    struct Marks {
        std::vector<int> boundaries; ///< first frames of the items of a sequence, but for the first item
        std::vector<int> drawings;   ///< frames with drawings
        bool operator==(const Marks&) const = default;
    };
    void SetMarks(Marks marks);

    /// A drag: the press, each move, and the release, each with the value already set. Every press is
    /// followed by one release, also when the mouse is taken away or the slider disabled meanwhile. Pause at
    /// the value for the first two; at the release go on with `GetSpeedAfterDrag`.
    enum class Drag { Press, Move, Release };
    std::function<void(Drag)> dragged;

    /// The speed at which playback goes on after a drag that began at `speed`: 0 where that would at once run
    /// out of the range that is played, without looping.
    float GetSpeedAfterDrag(float speed, bool looping) const;

    bool AcceptsFocus() const override { return false; }

protected:
    void DoEnable(bool enable) override;

private:
    void OnPaint(wxPaintEvent& event);
    void Seek(int x);
    void EndDrag();
    template <class Value> void Change(Value& member, Value changed);

    int minimum = 0, maximum = 0, value = 0;
    int selectionStart = 0, selectionEnd = 0;
    bool playRangeOnly = true;
    bool dragging = false;
    Marks marks;
};
