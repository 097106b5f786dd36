#pragma once

#include "common/annotations/MovieIndex.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct DrawingCamera;
struct FrameIdentifier;
struct Keyword;
template <class T> struct QVBox2;
template <class T> struct QVPoint;

/// A line on its way out. Its fields are written one after another as the keyword's row in the table says,
/// whatever the locale of the process.
class WrittenLine
{
public:
    template <class... Values> explicit WrittenLine(const Keyword& keyword, const Values&... values)
        : WrittenLine(keyword)
    {
        (Add(values), ...);
    }

    std::string GetText() const { return text + "\r\n"; }

    const Keyword& GetKeyword() const { return keyword; }

private:
    explicit WrittenLine(const Keyword& keyword);

    void Add(bool value);
    void Add(int value);
    void Add(uint32_t value);
    void Add(MovieIndex movie) { Add(movie.ToNumber()); }
    void Add(int64_t value);
    void Add(float value);
    void Add(const std::string& value);
    void Add(const std::vector<MovieIndex>& movies);
    void Add(const std::vector<std::string>& items); ///< as they are

    void Add(const FrameIdentifier& place);
    void Add(const QVPoint<float>& point);
    void Add(const QVBox2<float>& box);
    void Add(const DrawingCamera& camera);

    char Begin();

    const Keyword& keyword;
    size_t field = 0;
    std::string text;
};
