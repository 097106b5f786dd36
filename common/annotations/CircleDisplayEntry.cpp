#include "common/annotations/CircleDisplayEntry.h"

#include "common/annotations/IDisplayEntryVisitor.h"

CircleDisplayEntry::CircleDisplayEntry(std::string userName, const QVBox2<float>& box, uint32_t colour,
                                       std::string objectId)
    : IDisplayEntry(std::move(userName), std::move(objectId)), box(box), colour(colour)
{
}

std::unique_ptr<IDisplayEntry> CircleDisplayEntry::Clone() const
{
    return std::make_unique<CircleDisplayEntry>(*this);
}

void CircleDisplayEntry::Accept(IDisplayEntryVisitor& visitor) const
{
    visitor.Visit(*this);
}

void CircleDisplayEntry::Flip()
{
    box.x1 = 1 - box.x1;
    box.x2 = 1 - box.x2;
}

void CircleDisplayEntry::Flop()
{
    box.y1 = 1 - box.y1;
    box.y2 = 1 - box.y2;
}
