#include "common/tools/TextBoxes.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/graphics/TextLayout.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"
#include "common/tools/MovieDrawHandler.h"

static TextBoxPart FindPart(const TextDisplayEntry& textBox, QVPoint<float> point, QVPoint<float> picture)
{
    if (!textBox.IsInBox(point, picture))
        return TextBoxPart::None;
    if (textBox.IsOnCloseIcon(point, picture))
        return TextBoxPart::CloseIcon;
    if (textBox.IsOnTitleBar(point, picture))
        return TextBoxPart::TitleBar;
    return textBox.IsOnResizeCorner(point, picture) ? TextBoxPart::ResizeCorner : TextBoxPart::Inside;
}

TextBoxHit FindTextBox(SessionController& controller, const PointedPicture& picture, QVPoint<float> shown)
{
    SessionState& state = *controller.GetState();
    const DrawingCamera camera = state.GetCamera();
    const LockedStore store = state.GetDisplayStore();
    const auto entries = store->GetFrameEntries(picture.place.movieIndex, picture.place.frame);
    for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry) {
        const auto* const stored = EntryAs<TextDisplayEntry>(*entry);
        if (!stored || stored->IsHiddenByCamera(camera))
            continue;
        TextDisplayEntry textBox = *stored;
        picture.Mirror(textBox);
        textBox.box = GetVisibleBox(textBox, picture.size);
        if (const TextBoxPart part = FindPart(textBox, shown, picture.size); part != TextBoxPart::None)
            return {part, textBox.objectId};
    }
    return {};
}

TextBoxHit FindTextBoxUnderPointer(SessionController& controller, QVPoint<float> view)
{
    const PointedPicture picture = GetPointedPicture(controller);
    return picture ? FindTextBox(controller, picture, picture.ToShown(view)) : TextBoxHit();
}

ToolCursor GetTextBoxCursor(TextBoxPart part)
{
    switch (part) {
    case TextBoxPart::TitleBar:
        return ToolCursor::OpenHand;
    case TextBoxPart::Inside:
        return ToolCursor::Text;
    case TextBoxPart::CloseIcon:
        return ToolCursor::Hand;
    default:
        return ToolCursor::Cross;
    }
}

bool EditTextBox(SessionController& controller, const std::string& id,
                 const std::function<void(TextDisplayEntry&)>& change)
{
    std::string before, after;
    const bool isThere = ChangeTextBox(controller, id, [&](TextDisplayEntry& textBox) {
        before = textBox.GetText();
        change(textBox);
        after = textBox.GetText();
    });
    if (after != before)
        controller.GetSender().SendTextUpdateText(controller.GetState()->roomAddress, id, after);
    return isThere;
}

void BringTextBoxToFront(SessionController& controller, const std::string& id)
{
    RaiseDrawing(controller, id, ChangedBy::ThisUser);
    controller.GetSender().SendMoveToTop(controller.GetState()->roomAddress, id);
}

void DeleteTextBox(SessionController& controller, const std::string& id)
{
    const IDisplayEntry* const textBox = controller.GetState()->FindDisplayEntry(id);
    if (!textBox)
        return;
    const std::string arrow = textBox->linkId;
    RemoveDrawing(controller, id);
    RemoveDrawing(controller, arrow);
}

void UpdateLinkedArrow(SessionController& controller, const TextDisplayEntry& textBox)
{
    QVBox2<float> box;
    const auto attach = [&](ArrowDisplayEntry& arrow) {
        arrow.SetAttachingEnd(textBox.GetArrowPoint());
        box = arrow.box;
    };
    if (ChangeArrow(controller, textBox.linkId, attach))
        controller.GetSender().SendArrowUpdatePosition(controller.GetState()->roomAddress, textBox.linkId,
                                                       box);
}
