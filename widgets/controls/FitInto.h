#pragma once

#include <wx/gdicmn.h>

#include <algorithm>
#include <cstdint>

/// The largest size of the picture's proportions that the box has room for; at least a pixel each way.
inline wxSize FitInto(const wxSize& picture, const wxSize& box)
{
    const int64_t wide = int64_t{picture.x} * box.y, high = int64_t{picture.y} * box.x;
    const wxSize fitted = wide > high ? wxSize(box.x, static_cast<int>(high / picture.x))
                                      : wxSize(static_cast<int>(wide / picture.y), box.y);
    return wxSize(std::max(1, fitted.x), std::max(1, fitted.y));
}
