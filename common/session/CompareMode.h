#pragma once

/// How an item is shown with the one that it is linked to. Protocol lines carry the numbers.
enum CompareMode : int { CompareMode_SideBySide = 0, CompareMode_Stacked = 1 };
