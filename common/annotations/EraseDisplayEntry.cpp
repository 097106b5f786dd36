#include "common/annotations/EraseDisplayEntry.h"

#include "common/annotations/IDisplayEntryVisitor.h"

std::unique_ptr<IDisplayEntry> EraseDisplayEntry::Clone() const
{
    return std::make_unique<EraseDisplayEntry>(*this);
}

void EraseDisplayEntry::Accept(IDisplayEntryVisitor& visitor) const
{
    visitor.Visit(*this);
}
