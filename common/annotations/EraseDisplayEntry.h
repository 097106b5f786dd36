#pragma once

#include "common/annotations/LineDisplayEntry.h"

/// A stroke of the eraser. It hides what was drawn on its frame before it and changes none of that.
class EraseDisplayEntry final : public LineDisplayEntry
{
public:
    using LineDisplayEntry::LineDisplayEntry;

    std::unique_ptr<IDisplayEntry> Clone() const override;
    void Accept(IDisplayEntryVisitor& visitor) const override;

protected:
    float GetFilterDistance() const override { return 0.005f; }
};
