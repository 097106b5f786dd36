#include "common/graphics/FreeType.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <span>
#include <stdexcept>

namespace FreeType
{

/// The best ones for the user's language come first. Asking for each character anew would hold the picture up
/// while a long text appears.
static const FcFontSet& GetMachineFonts()
{
    static const FcFontSet* const fonts = [] {
        FcPattern* const wanted =
            FcNameParse(reinterpret_cast<const FcChar8*>("sans-serif:scalable=true:color=false"));
        FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
        FcDefaultSubstitute(wanted);
        FcResult result{};
        FcFontSet* const found = FcFontSort(nullptr, wanted, FcTrue, nullptr, &result);
        FcPatternDestroy(wanted);
        return found ? found : FcFontSetCreate();
    }();
    return *fonts;
}

std::shared_ptr<Library> Library::Create()
{
    return std::shared_ptr<Library>(new Library);
}

Library::Library()
{
    if (FT_Init_FreeType(&library) != 0)
        throw std::runtime_error("the font library does not start");
}

Library::~Library()
{
    FT_Done_FreeType(library);
}

std::shared_ptr<Font> Library::OpenMemoryFace(std::string_view data)
{
    const std::lock_guard lock(mutex);
    FT_Face face = nullptr;
    if (FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte*>(data.data()),
                           static_cast<FT_Long>(data.size()), 0, &face) != 0)
        throw std::runtime_error("this is no font");
    return std::make_shared<Font>(shared_from_this(), face);
}

FT_Face Library::OpenMachineFace(char32_t character)
{
    const FcFontSet& fonts = GetMachineFonts();
    for (FcPattern* const font : std::span(fonts.fonts, fonts.nfont)) {
        FcCharSet* characters = nullptr;
        FcChar8* file = nullptr;
        int index = 0;
        if (FcPatternGetCharSet(font, FC_CHARSET, 0, &characters) != FcResultMatch ||
            !FcCharSetHasChar(characters, character) ||
            FcPatternGetString(font, FC_FILE, 0, &file) != FcResultMatch ||
            FcPatternGetInteger(font, FC_INDEX, 0, &index) != FcResultMatch)
            continue;
        const std::lock_guard lock(mutex);
        FT_Face face = nullptr;
        if (FT_New_Face(library, reinterpret_cast<const char*>(file), index, &face) != 0)
            continue;
        // The plain outlines of coloured signs are often empty.
        if (FT_IS_SCALABLE(face) && !FT_HAS_COLOR(face) && FT_Get_Char_Index(face, character) != 0)
            return face;
        FT_Done_Face(face);
    }
    return nullptr;
}

Font::Font(std::shared_ptr<Library> library, FT_FaceRec_* face) : library(std::move(library)), faces{face} {}

Font::~Font()
{
    const std::lock_guard lock(library->mutex);
    for (FT_Face face : faces)
        FT_Done_Face(face);
}

void Font::SetCharSize(int points)
{
    const std::lock_guard lock(mutex);
    size = points * 64;
    for (FT_Face face : faces)
        if (FT_Set_Char_Size(face, size, size, 96, 96) != 0)
            throw std::runtime_error("the font does not have that size");
    glyphs.clear();
}

FT_Face Font::FindFace(char32_t character)
{
    for (FT_Face face : faces)
        if (FT_Get_Char_Index(face, character) != 0)
            return face;
    FT_Face added = library->OpenMachineFace(character);
    if (!added)
        return faces.front();
    faces.push_back(added);
    FT_Set_Char_Size(added, size, size, 96, 96);
    return added;
}

const Glyph& Font::GetGlyph(char32_t character)
{
    const std::lock_guard lock(mutex);
    const auto [place, isNew] = glyphs.try_emplace(character);
    Glyph& glyph = place->second;
    if (!isNew)
        return glyph;
    character = std::max(character, U' ');
    FT_Face face = FindFace(character);
    // Some Chinese fonts have ready pictures of small letters, which are black and white.
    if (FT_Load_Char(face, character, FT_LOAD_RENDER | FT_LOAD_NO_BITMAP) != 0)
        return glyph;
    const FT_GlyphSlot slot = face->glyph;
    const FT_Bitmap& bitmap = slot->bitmap;
    glyph.width = static_cast<int>(bitmap.width);
    glyph.rows = static_cast<int>(bitmap.rows);
    glyph.left = slot->bitmap_left;
    glyph.top = slot->bitmap_top;
    glyph.advance = static_cast<int>(slot->advance.x >> 6);
    for (int row = 0; row < glyph.rows; ++row) {
        const unsigned char* const pixels = bitmap.buffer + row * bitmap.pitch;
        glyph.coverage.insert(glyph.coverage.end(), pixels, pixels + glyph.width);
    }
    return glyph;
}

TextLine Font::BreakLine(std::u32string_view text, size_t begin, int maxWidth)
{
    TextLine line{begin, begin, begin, 0, false};
    size_t space = begin; // the last one, and the width before it
    int widthBeforeSpace = -1;
    for (; line.end < text.size(); ++line.end) {
        const char32_t character = text[line.end];
        if (character == U'\n') {
            line.next = line.end + 1;
            return line;
        }
        if (character == U' ') {
            space = line.end;
            widthBeforeSpace = line.width;
        }
        const int advance = GetAdvance(character);
        if (line.width + advance > maxWidth && line.end > begin) {
            if (widthBeforeSpace >= 0) {
                line.end = space;
                line.width = widthBeforeSpace;
            }
            line.next = line.end;
            while (line.next < text.size() && text[line.next] == U' ')
                ++line.next;
            return line;
        }
        line.width += advance;
    }
    line.next = line.end;
    line.atEnd = true;
    return line;
}

} // namespace FreeType
