#include "common/graphics/FreeType.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <stdexcept>

namespace FreeType
{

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

Font::Font(std::shared_ptr<Library> library, FT_FaceRec_* face) : library(std::move(library)), face(face) {}

Font::~Font()
{
    const std::lock_guard lock(library->mutex);
    FT_Done_Face(face);
}

void Font::SetCharSize(int points)
{
    const std::lock_guard lock(mutex);
    if (FT_Set_Char_Size(face, points * 64, points * 64, 96, 96) != 0)
        throw std::runtime_error("the font does not have that size");
    glyphs.clear();
}

const Glyph& Font::GetGlyph(char32_t character)
{
    const std::lock_guard lock(mutex);
    const auto [place, isNew] = glyphs.try_emplace(character);
    Glyph& glyph = place->second;
    if (!isNew || FT_Load_Char(face, std::max(character, U' '), FT_LOAD_RENDER) != 0)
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
