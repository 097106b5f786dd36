// The values of the preferences that choose one of a few ways. The settings file stores their numbers, and
// the lists in the preferences' windows are in the same order.
#pragma once

/// Which copies of the session an autosave keeps.
enum AutoSaveCopies : int { AutoSaveCopies_Latest = 0, AutoSaveCopies_All = 1 };

/// Of saved frames. This one is stored as "PNG" or "JPG".
enum FrameFormat : int { FrameFormat_Png = 0, FrameFormat_Jpeg = 1 };

/// Of the pictures in a PDF of notes.
enum PdfQuality : int { PdfQuality_Reduced = 0, PdfQuality_Full = 1 };

enum PlaylistView : int { PlaylistView_MediaManager = 0, PlaylistView_Compact = 1 };

/// What the samples of floating-point pictures become when they are loaded.
enum FloatRenderType : int { FloatRenderType_Float = 0, FloatRenderType_Half = 1, FloatRenderType_Bytes = 2 };
