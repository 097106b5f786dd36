#pragma once

#include "common/tools/MovieDrawHandler.h"
#include "common/tools/TextBoxes.h"

#include <functional>
#include <string>

class ITextKeys;

/// Makes text boxes, and moves, sizes and deletes them. A click into one puts the caret there; while one is
/// typed, a click beside it ends that and does nothing else.
class TextMovieWindowDrawHandler final : public MovieDrawHandler
{
public:
    explicit TextMovieWindowDrawHandler(ITextKeys& keys) : keys(keys) {}

private:
    ToolCursor MovieMouseMove(SessionController& controller, const ToolPoint& point) override;
    ToolCursor MovieMouseDown(SessionController& controller, const ToolPoint& point) override;
    ToolCursor MovieMouseDrag(SessionController& controller, const ToolPoint& point) override;
    ToolCursor MovieMouseUp(SessionController& controller, const ToolPoint& point) override;
    /// The title of a text box may lie there, and is the only way to bring it back. A drag from there makes
    /// one that begins at the edge: its author types on, and the letters would be shortcuts.
    bool IsUsedBesidePicture() const override { return true; }

    void AddTextBox(SessionController& controller, QVPoint<float> corner);
    void ChangeHit(SessionController& controller, const std::function<void(TextDisplayEntry&)>& change) const;
    void SetBox(SessionController& controller, const QVBox2<float>& shown);
    void PutCaret(SessionController& controller, const ToolPoint& point, bool extend) const;
    QVBox2<float> MakeBox(QVPoint<float> corner, QVPoint<float> opposite) const;

    ITextKeys& keys;
    TextBoxHit hit;     ///< of the last press
    bool isNew = false; ///< that text box was made since the press
    /// Shown places: of the pointer, or while sizing the corner that stays. While moving, where in the text
    /// box the pointer holds it.
    QVPoint<float> last;
};
