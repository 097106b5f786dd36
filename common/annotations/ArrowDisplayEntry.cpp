#include "common/annotations/ArrowDisplayEntry.h"

#include "common/annotations/IDisplayEntryVisitor.h"

ArrowDisplayEntry::ArrowDisplayEntry(std::string userName, const QVBox2<float>& box, uint32_t colour,
                                     int flags, std::string objectId)
    : IDisplayEntry(std::move(userName), std::move(objectId)), box(box), colour(colour), flags(flags)
{
}

std::unique_ptr<IDisplayEntry> ArrowDisplayEntry::Clone() const
{
    return std::make_unique<ArrowDisplayEntry>(*this);
}

void ArrowDisplayEntry::Accept(IDisplayEntryVisitor& visitor) const
{
    visitor.Visit(*this);
}

void ArrowDisplayEntry::Flip()
{
    box.x1 = 1 - box.x1;
    box.x2 = 1 - box.x2;
}

void ArrowDisplayEntry::Flop()
{
    box.y1 = 1 - box.y1;
    box.y2 = 1 - box.y2;
}

QVPoint<float> ArrowDisplayEntry::GetAttachingEnd() const
{
    return flags & Reversed ? QVPoint<float>{box.x2, box.y2} : QVPoint<float>{box.x1, box.y1};
}

void ArrowDisplayEntry::SetAttachingEnd(QVPoint<float> point)
{
    (flags & Reversed ? box.x2 : box.x1) = point.x;
    (flags & Reversed ? box.y2 : box.y1) = point.y;
}
