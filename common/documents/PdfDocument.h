#pragma once

#include "common/foundations/TextOrder.h"

#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

/// Lines of text and pictures that flow down A4 pages. Sizes are points; there is no way back to an earlier
/// page. Text is UTF-8. It is set in Helvetica; words with letters that Windows-1252 lacks get an embedded
/// font of the same look, which has the Latin, Greek, Cyrillic and Hebrew alphabets. Words in others, such as
/// Arabic and Japanese, are drawn in this machine's fonts, and cannot be searched. One thread at a time.
class PdfDocument
{
public:
    /// `fullResolution` false: pictures keep only one pixel for each point, and the file is small.
    explicit PdfDocument(bool fullResolution);
    ~PdfDocument();
    PdfDocument(const PdfDocument&) = delete;
    PdfDocument& operator=(const PdfDocument&) = delete;

    void NewPage();
    void ReserveHeight(int height);                         ///< a gap
    void SetLeftMargin(int points) { leftMargin = points; } ///< of what follows

    /// Wrapped at blanks. Empty lines take no room.
    void WriteText(std::string_view text, int size);

    /// As wide as the page allows and at most three quarters of its height. Nothing happens for a file that
    /// cannot be read.
    void AddImage(const std::string& path);
    /// Whether AddImage stays on this page when `heightAbove` is written first. False when it cannot be read.
    bool ImageFitsOnPage(const std::string& path, int heightAbove = 0) const;
    bool HasImage(const std::string& path) const { return placedImages.contains(path); }

    bool Save(const std::string& path); ///< whole or not at all; the document has ended with it

private:
    struct Library;
    struct Size {
        int width = 0, height = 0;
    };
    void NewPageForLine(int height);
    std::vector<size_t> FindLineEnds(std::u32string_view paragraph, int size) const;
    using Characters = std::vector<TextOrder::Character>; ///< as they stand, from left to right
    void WriteLine(std::u32string_view paragraph, const Characters& line, int size);
    void WriteWord(std::u32string_view paragraph, const Characters& word, int size);
    void DrawWord(std::u32string_view paragraph, const Characters& word, int size);
    float Measure(const std::string& text, int size) const;
    Size GetDisplaySize(Size pixels) const;
    bool Fits(int height) const;

    const std::unique_ptr<Library> library;
    const bool fullResolution;
    int leftMargin;
    int cursorX = 0;
    int cursorY = 0; ///< from the lower edge: the last baseline, or the lower edge of the last picture
    std::set<std::string> placedImages;
};
