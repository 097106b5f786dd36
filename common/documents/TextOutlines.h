#pragma once

#include <hpdf.h>

#include <memory>
#include <string>

/// The shapes of a piece of text in whatever fonts of this machine have its letters: Arabic ones join, and
/// the marks of Hindi and Thai stand where they belong. For letters that a document has no font for, and for
/// coloured signs, which are pictures there.
class TextOutlines
{
public:
    /// `text` is in the order in which it is read, and runs in one direction. It is UTF-8.
    TextOutlines(const std::string& text, int size, bool runsLeft);
    ~TextOutlines();

    float GetWidth() const;
    void Draw(HPDF_Doc document, HPDF_Page page, int x, int baseline) const;

private:
    struct Layout;
    const std::unique_ptr<Layout> layout;
};
