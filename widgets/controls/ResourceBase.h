#pragma once

#include <wx/bitmap.h>
#include <wx/iconbndl.h>
#include <wx/image.h>

#include <string>

/// The pictures that are built into the program, by their path: "../Images/Arrow.png", with or without "../".
/// A missing one is logged, and a transparent picture of 16 x 16 takes its place, so that the window still
/// opens.
class ResourceBase
{
public:
    /// In the dark theme, the form that is drawn for it where there is one. On a screen of double scale a
    /// small picture has twice as many pixels each way: lay it out by `GetLogicalSize`.
    static wxBitmap BitmapFromResource(const std::string& path);
    /// The form for the present theme of a picture that `BitmapFromResource` gave earlier. Any other picture
    /// comes back as it is.
    static wxBitmap InCurrentTheme(const wxBitmap& picture);
    /// At double scale a button gives back a reduced copy of its picture. This finds the built-in one that it
    /// was made from, which takes a moment. Any other picture comes back as it is.
    static wxBitmap FindOriginal(const wxBitmap& copy);
    static wxIconBundle IconsFromResource(const std::string& path); ///< in all its sizes
    /// The caller's own copy, to be changed at will; not `IsOk` when there is no such picture.
    static wxImage NewImageFromResource(const std::string& path);
};
