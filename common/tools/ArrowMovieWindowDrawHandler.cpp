/*
 * Draws an arrow that starts as a point at the press and whose second corner follows the pointer.
 * The entry is added by the first drag that is more than a click, then edited in the display store
 * by its id, and finished or deleted at the release. The calls are tied together by arrowId: the
 * press and the release clear it, and while it is set no second arrow is begun.
 */
#include "common/tools/ArrowMovieWindowDrawHandler.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "common/tools/TextBoxes.h"

ToolCursor ArrowMovieWindowDrawHandler::MovieMouseDown(SessionController&, const ToolPoint& point)
{
    start = point.stored;
    arrowId.clear();
    return ToolCursor::Arrow;
}

void ArrowMovieWindowDrawHandler::BeginArrow(SessionController& controller)
{
    const QVBox2<float> box{start.x, start.y, start.x, start.y};
    const uint32_t colour = Preferences::GetInstance()->LineColour;
    auto arrow = std::make_unique<ArrowDisplayEntry>(controller.GetState()->ownUserId.Copy(), box, colour, 0);
    arrowId = AddDrawing(controller, std::move(arrow)).objectId;
}

ToolCursor ArrowMovieWindowDrawHandler::MovieMouseDrag(SessionController& controller, const ToolPoint& point)
{
    if (arrowId.empty() && IsClick(start, point.stored))
        return ToolCursor::Arrow;
    if (arrowId.empty())
        BeginArrow(controller);
    {
        // The store is locked for this block only and let go before ShowChange. When the entry is
        // missing, arrowId stays set, so the rest of the drag draws nothing.
        const LockedStore store = controller.GetState()->GetDisplayStore();
        auto* const arrow = store->Edit<ArrowDisplayEntry>(arrowId);
        if (!arrow) // somebody has cleared the frame
            return ToolCursor::Arrow;
        arrow->box.x2 = point.stored.x;
        arrow->box.y2 = point.stored.y;
        arrow->flags = point.modifiers;
    }
    ShowChange(controller);
    return ToolCursor::Cross;
}

ToolCursor ArrowMovieWindowDrawHandler::MovieModifiersChanged(SessionController& controller, int modifiers)
{
    {
        const LockedStore store = controller.GetState()->GetDisplayStore();
        auto* const arrow = store->Edit<ArrowDisplayEntry>(arrowId);
        if (!arrow)
            return ToolCursor::Cross;
        arrow->flags = modifiers;
    }
    ShowChange(controller);
    return ToolCursor::Cross;
}

ToolCursor ArrowMovieWindowDrawHandler::MovieMouseUp(SessionController& controller, const ToolPoint& point)
{
    // Makes the place of the release the arrow's end. A drag that has come back to the press is
    // deleted like a click, and the attaching comes before FinishDrawing, so the link is made by
    // then.
    MovieMouseDrag(controller, point);
    const auto* const arrow = EntryAs<ArrowDisplayEntry>(controller.GetState()->FindDisplayEntry(arrowId));
    if (arrow && !IsClick(start, point.stored) && AttachToTextBox(controller, *arrow))
        FinishDrawing(controller, *arrow);
    else
        DeleteDrawing(controller, arrowId); // nobody else has it
    arrowId.clear();
    controller.GetView().OnSessionChange(SessionChange::Picture);
    return ToolCursor::Arrow;
}

bool ArrowMovieWindowDrawHandler::AttachToTextBox(SessionController& controller,
                                                  const ArrowDisplayEntry& arrow) const
{
    const auto findTextBox = [&](QVPoint<float> stored) {
        return FindTextBox(controller, GetPicture(), GetPicture().Mirror(stored)).id;
    };
    const std::string first = findTextBox({arrow.box.x1, arrow.box.y1});
    const std::string second = findTextBox({arrow.box.x2, arrow.box.y2});
    const bool isInside = !first.empty() && first == second;
    // Only the end that attaches counts: an arrow from empty ground into a box stays free, but
    // with Reversed set it belongs to that box.
    const std::string& textBoxId = arrow.flags & ArrowDisplayEntry::Reversed ? second : first;
    if (textBoxId.empty())
        return true;

    SessionState& state = *controller.GetState();
    // The box's old arrow goes first, even when the new one lies inside the box and the false
    // below makes the caller delete that, too.
    RemoveDrawing(controller, state.FindDisplayEntry(textBoxId)->linkId);
    if (isInside)
        return false;
    const LockedStore store = state.GetDisplayStore();
    auto* const textBox = store->Edit<TextDisplayEntry>(textBoxId);
    auto* const attached = store->Edit<ArrowDisplayEntry>(arrow.objectId);
    // Each of the two entries holds the other's id. The attached end keeps its x and takes its y
    // from the box.
    textBox->linkId = attached->objectId;
    attached->linkId = textBoxId;
    attached->SetAttachingEnd({attached->GetAttachingEnd().x, textBox->GetArrowPoint().y});
    store->MoveToTop(textBoxId);
    return true;
}
