#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string_view>
#include <vector>

struct FT_FaceRec_;
struct FT_LibraryRec_;

/// Text as pixels. Everything may be called on any thread.
namespace FreeType
{

class Font;

/// Opens fonts; it lives as long as they do.
class Library : public std::enable_shared_from_this<Library>
{
public:
    static std::shared_ptr<Library> Create();
    ~Library();

    /// The data stays where it is as long as the font is used. Throws std::runtime_error when it is no font.
    std::shared_ptr<Font> OpenMemoryFace(std::string_view data);

private:
    Library();
    friend class Font;

    /// One of this machine's fonts that has the character, or nullptr.
    FT_FaceRec_* OpenMachineFace(char32_t character);

    FT_LibraryRec_* library = nullptr;
    std::mutex mutex; ///< opening and closing faces
};

/// A character's picture: how much of each pixel it covers, row by row from the top.
struct Glyph {
    int width = 0, rows = 0;
    int left = 0;    ///< of the picture's left edge from the pen
    int top = 0;     ///< of its upper edge above the base line
    int advance = 0; ///< of the pen to the next character
    std::vector<unsigned char> coverage;
};

/// Where a line of text ends. Places count characters.
struct TextLine {
    size_t begin = 0, end = 0;
    size_t next = 0;   ///< the following line starts there, behind the spaces or the line's end
    int width = 0;     ///< in pixels
    bool atEnd = true; ///< it is the last line
};

class Font
{
public:
    Font(std::shared_ptr<Library> library, FT_FaceRec_* face);
    ~Font();
    Font(const Font&) = delete;
    Font& operator=(const Font&) = delete;

    void SetCharSize(int points); ///< at 96 dots per inch
    /// Stays valid until the size changes. A character that the font lacks comes from one of this machine's
    /// fonts, such as a Korean one; when none has it, it is the font's own sign for that. Tabs and other
    /// control characters, which come with pasted text, are blanks.
    const Glyph& GetGlyph(char32_t character);
    int GetAdvance(char32_t character) { return GetGlyph(character).advance; }
    /// The line that begins at that character: up to a line's end, or to the last space of what fits. A
    /// longer word is cut, and at least one character is taken, so that one can go on from there.
    TextLine BreakLine(std::u32string_view text, size_t begin, int maxWidth);

private:
    FT_FaceRec_* FindFace(char32_t character);

    const std::shared_ptr<Library> library;
    std::vector<FT_FaceRec_*> faces; ///< the font's own, then those that have what it lacks
    int size = 0;
    std::mutex mutex;
    std::map<char32_t, Glyph> glyphs;
};

} // namespace FreeType
