#pragma once

#include "common/session/DrawingTool.h"
#include "widgets/controls/CommandId.h"
#include "widgets/movie/OverlayLayout.h"

/// What menus, buttons and the overlay know of a drawing tool. MovieInput makes the tool itself.
struct ToolEntry {
    DrawingTool tool;
    CommandId command; ///< chooses it
    OverlayControl control;
    const char* name; ///< in menus; it is translated there
    const char* picture;
    const char* overlayPicture; ///< of Images/controls
    bool hasBrush;              ///< it draws as thick as the user chose, and a ring shows that
};

/// In the order of the menus. The mask is moved from its own window, and so it is no tool that one chooses.
inline constexpr ToolEntry toolTable[] = {
    // clang-format off
    {Tool_Pencil, Command_PencilTool, OverlayControl::Pencil, "Pencil", "../Images/PencilIcon.png", "tools-draw-inactive", true},
    {Tool_Arrow, Command_ArrowTool, OverlayControl::Arrow, "Arrow", "../Images/ArrowIcon.png", "tools-draw-arrow-inactive", false},
    {Tool_Circle, Command_CircleTool, OverlayControl::Circle, "Circle", "../Images/CircleIcon.png", "tools-draw-circle-inactive", false},
    {Tool_Text, Command_TextTool, OverlayControl::Text, "Text", "../Images/TextIcon.png", "tools-draw-text-inactive", false},
    {Tool_Zoom, Command_ZoomTool, OverlayControl::Zoom, "Zoom", "../Images/ZoomIcon.png", "tools-draw-zoom-inactive", false},
    {Tool_Eraser, Command_EraserTool, OverlayControl::Eraser, "Eraser", "../Images/EraseIcon.png", "tools-draw-eraser-inactive", true},
    // clang-format on
};

/// Null for a tool that nobody chooses.
constexpr const ToolEntry* FindTool(DrawingTool tool)
{
    for (const ToolEntry& entry : toolTable)
        if (entry.tool == tool)
            return &entry;
    return nullptr;
}

constexpr bool HasBrush(DrawingTool tool)
{
    const ToolEntry* const entry = FindTool(tool);
    return entry && entry->hasBrush;
}
