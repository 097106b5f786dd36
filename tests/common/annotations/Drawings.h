// Drawings for tests, all of one author.
#pragma once

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"

inline std::unique_ptr<ArrowDisplayEntry> MakeArrow(const std::string& id, const std::string& linkId = "")
{
    auto arrow = std::make_unique<ArrowDisplayEntry>("ann", QVBox2<float>{0.25f, 0.5f, 0.5f, 0.75f},
                                                     0xFF0000FF, 0, id);
    arrow->linkId = linkId;
    return arrow;
}

inline std::unique_ptr<TextDisplayEntry> MakeText(const std::string& id, const std::string& text = "note")
{
    return std::make_unique<TextDisplayEntry>("ann", QVBox2<float>{0.5f, 0.75f, 0.75f, 0.25f}, 0xFFFFFFFF, 0,
                                              text, id);
}

template <class Line = LineDisplayEntry>
std::unique_ptr<Line> MakeLine(const std::string& id, int points = 1, const DrawingCamera& camera = {})
{
    auto line = std::make_unique<Line>("ann", 0.f, 0.f, 0xFFFFFFFF, 2.f, id);
    for (int point = 1; point < points; ++point)
        line->AddPoint({point * 0.01f, 0, 1}, false);
    line->camera = camera;
    return line;
}
