#pragma once

#include "common/annotations/IDisplayEntry.h"

/// An arrow from (x1, y1) to (x2, y2), as wide as it is long. It may be attached to a text box.
class ArrowDisplayEntry final : public IDisplayEntry
{
public:
    enum Flags {
        MirroredSide = 1, ///< the image is mirrored across the arrow's axis
        Reversed = 4,     ///< the image runs from the second point to the first
        Special = 8       ///< the second image
    };

    ArrowDisplayEntry(std::string userName, const QVBox2<float>& box, uint32_t colour, int flags,
                      std::string objectId = "");

    std::unique_ptr<IDisplayEntry> Clone() const override;
    void Accept(IDisplayEntryVisitor& visitor) const override;
    void Flip() override;
    void Flop() override;

    /// The end that stands on a text box: the first point, of a reversed arrow the second.
    QVPoint<float> GetAttachingEnd() const;
    void SetAttachingEnd(QVPoint<float> point);

    QVBox2<float> box;
    uint32_t colour;
    int flags; ///< further bits are kept and sent
};
