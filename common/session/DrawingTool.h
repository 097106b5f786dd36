#pragma once

/// What the pointer does in the picture.
enum DrawingTool : int { Tool_Eraser, Tool_Zoom, Tool_Pencil, Tool_Arrow, Tool_Circle, Tool_Text, Tool_Mask };
