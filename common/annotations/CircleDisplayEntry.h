#pragma once

#include "common/annotations/IDisplayEntry.h"

/// An ellipse around (x1, y1) that fills the box of which (x2, y2) is a corner.
class CircleDisplayEntry final : public IDisplayEntry
{
public:
    CircleDisplayEntry(std::string userName, const QVBox2<float>& box, uint32_t colour,
                       std::string objectId = "");

    std::unique_ptr<IDisplayEntry> Clone() const override;
    void Accept(IDisplayEntryVisitor& visitor) const override;
    void Flip() override;
    void Flop() override;

    QVBox2<float> box;
    uint32_t colour;
};
