#include "common/annotations/MissingPart.h"

#include "common/annotations/DisplayStore.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"

#include <algorithm>
#include <cmath>

namespace
{

/// Old clients and their session files have the points with three decimals.
bool IsSamePlace(const StrokePoint& a, const StrokePoint& b)
{
    return std::abs(a.x - b.x) < 0.0006f && std::abs(a.y - b.y) < 0.0006f;
}

/// The first point is there once or twice.
std::vector<StrokePoint> GetDistinctPoints(const LineDisplayEntry& stroke)
{
    std::vector<StrokePoint> points;
    std::ranges::unique_copy(stroke.GetPoints(), std::back_inserter(points), IsSamePlace);
    return points;
}

/// From the last point that is known. Null when nothing is missing. The same rest always has the same id, so
/// that it comes only once.
std::unique_ptr<LineDisplayEntry> MakeRest(const LineDisplayEntry& stroke, const LineDisplayEntry& known)
{
    const std::vector<StrokePoint> points = GetDistinctPoints(stroke), begun = GetDistinctPoints(known);
    if (points.size() <= begun.size() || std::ranges::mismatch(begun, points, IsSamePlace).in1 != begun.end())
        return nullptr;
    const auto last = points.begin() + static_cast<std::ptrdiff_t>(begun.size()) - 1;
    const std::string id = stroke.objectId + "-rest";
    std::unique_ptr<LineDisplayEntry> rest;
    if (EntryAs<EraseDisplayEntry>(&stroke))
        rest = std::make_unique<EraseDisplayEntry>(stroke.userName, last->x, last->y, stroke.colour,
                                                   stroke.width, id);
    else
        rest = std::make_unique<LineDisplayEntry>(stroke.userName, last->x, last->y, stroke.colour,
                                                  stroke.width, id);
    rest->camera = stroke.camera;
    for (auto point = last; point != points.end(); ++point) // the first once more, with its pressure
        rest->AddPoint(*point, false);
    return rest;
}

} // namespace

std::unique_ptr<IDisplayEntry> TakeMissingPart(const DisplayStore& store,
                                               std::unique_ptr<IDisplayEntry> saved)
{
    const IDisplayEntry* const known = store.FindEntry(saved->objectId);
    if (!known)
        return saved;
    const auto* const stroke = EntryAs<LineDisplayEntry>(saved.get());
    const auto* const begun = EntryAs<LineDisplayEntry>(known);
    if (stroke && begun) {
        std::unique_ptr<IDisplayEntry> rest = MakeRest(*stroke, *begun);
        return rest ? TakeMissingPart(store, std::move(rest)) : nullptr;
    }
    const auto* const textBox = EntryAs<TextDisplayEntry>(saved.get());
    const auto* const shown = EntryAs<TextDisplayEntry>(known);
    const bool isCutOff = textBox && shown && textBox->GetText() != shown->GetText() &&
                          textBox->GetText().starts_with(shown->GetText());
    return isCutOff ? std::move(saved) : nullptr;
}
