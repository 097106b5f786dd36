// The values that travel through the colour graph, and their names in texts.
#pragma once

#include <cstddef>
#include <string>

// Plain colour triples that start at zero, and a lookup that gives a type's name as text at no
// cost beyond a call.
struct TripleRGB {
    double red = 0, green = 0, blue = 0;
    // Compares the components exactly, without tolerance; a NaN makes a triple unequal even to
    // itself.
    bool operator==(const TripleRGB&) const = default;
};

struct TripleXYZ {
    double X = 0, Y = 0, Z = 0;
    bool operator==(const TripleXYZ&) const = default;
};

namespace ColourGlue
{

// Has no general body: using it for a type without a specialisation below fails at linking.
template <class T> const char* valueTypeName();
template <> inline const char* valueTypeName<int>()
{
    return "int";
}
template <> inline const char* valueTypeName<double>()
{
    return "double";
}
template <> inline const char* valueTypeName<std::string>()
{
    return "std::string";
}
template <> inline const char* valueTypeName<TripleRGB>()
{
    return "TripleRGB";
}
template <> inline const char* valueTypeName<TripleXYZ>()
{
    return "TripleXYZ";
}
template <> inline const char* valueTypeName<size_t>()
{
    return "size_t";
}

} // namespace ColourGlue
