// Places in a picture. They are fractions of the frame, 0 to 1 on both axes with y upwards, of the picture as
// it is stored: after the item's zoom, and neither flipped nor flopped. Whoever draws or points mirrors on
// the way to the screen and back.
#pragma once

template <class T> struct QVPoint {
    T x{}, y{};

    bool operator==(const QVPoint&) const = default;
};

/// Two points; what they mean, each drawing says.
template <class T> struct QVBox2 {
    T x1{}, y1{}, x2{}, y2{};

    bool operator==(const QVBox2&) const = default;
};
