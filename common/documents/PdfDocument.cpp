#include "common/documents/PdfDocument.h"

#include "Resources/EmbeddedFiles.h"
#include "common/documents/TextOutlines.h"
#include "common/foundations/AppPaths.h"
#include "common/foundations/ComposeText.h"
#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/foundations/TextOrder.h"

#include <FreeImage.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include <hpdf.h>

#include <algorithm>
#include <cstdint>
#include <optional>
#include <set>
#include <vector>

namespace
{

constexpr float pageWidth = 595.276f;
constexpr float pageHeight = 841.89f;
constexpr int margin = 20; // on all four sides
constexpr float rightEdge = pageWidth - margin;
constexpr int roomBelowImage = 15;

using Picture = std::unique_ptr<FIBITMAP, decltype(&FreeImage_Unload)>;

Picture Own(FIBITMAP* bitmap)
{
    return {bitmap, FreeImage_Unload};
}

Picture LoadPicture(const std::string& path, int flags)
{
    const FREE_IMAGE_FORMAT format = FreeImage_GetFileType(path.c_str());
    return Own(format == FIF_UNKNOWN ? nullptr : FreeImage_Load(format, path.c_str(), flags));
}

HPDF_Image EmbedPixels(HPDF_Doc document, FIBITMAP* bitmap)
{
    const unsigned width = FreeImage_GetWidth(bitmap);
    const unsigned height = FreeImage_GetHeight(bitmap);
    std::vector<HPDF_BYTE> rows;
    rows.reserve(size_t{width} * height * 3);
    for (unsigned row = height; row-- > 0;) {
        const BYTE* pixel = FreeImage_GetScanLine(bitmap, static_cast<int>(row));
        for (unsigned column = 0; column < width; ++column, pixel += 3)
            rows.insert(rows.end(), {pixel[FI_RGBA_RED], pixel[FI_RGBA_GREEN], pixel[FI_RGBA_BLUE]});
    }
    return HPDF_LoadRawImageFromMem(document, rows.data(), width, height, HPDF_CS_DEVICE_RGB, 8);
}

/// A JPEG file goes in as it is: the same pixels in a fraction of the room. Null for other files.
HPDF_Image EmbedJpeg(HPDF_Doc document, const std::string& path)
{
    if (FreeImage_GetFileType(path.c_str()) != FIF_JPEG)
        return nullptr;
    const std::string data = ReadWholeFile(path).value_or("");
    const HPDF_Image image = HPDF_LoadJpegImageFromMem(
        document, reinterpret_cast<const HPDF_BYTE*>(data.data()), static_cast<HPDF_UINT>(data.size()));
    HPDF_ResetError(document);
    return image;
}

/// The font of the notes on pictures, for texts in UTF-8. The library reads fonts only from files. Null when
/// it cannot be had.
HPDF_Font EmbedFont(HPDF_Doc document)
{
    const std::string path = JoinPath(GetTempDirectory(), "notes.ttf");
    if (HPDF_GetError(document) != HPDF_OK || !WriteWholeFile(path, FindData("Resources/Arial.ttf")))
        return nullptr;
    HPDF_UseUTFEncodings(document);
    const char* const name = HPDF_LoadTTFontFromFile(document, path.c_str(), HPDF_TRUE);
    const HPDF_Font font = name ? HPDF_GetFont(document, name, "UTF-8") : nullptr;
    HPDF_ResetError(document);
    return font;
}

std::set<char32_t> ListEmbeddedLetters()
{
    std::set<char32_t> letters;
    const std::string_view data = FindData("Resources/Arial.ttf");
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    if (FT_Init_FreeType(&library) != 0)
        return letters;
    if (FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte*>(data.data()),
                           static_cast<FT_Long>(data.size()), 0, &face) == 0) {
        FT_UInt glyph = 0;
        constexpr FT_ULong last = 0xffff; // that the library takes
        for (FT_ULong letter = FT_Get_First_Char(face, &glyph); glyph != 0 && letter <= last;
             letter = FT_Get_Next_Char(face, letter, &glyph))
            letters.insert(static_cast<char32_t>(letter));
    }
    FT_Done_FreeType(library); // with its face
    return letters;
}

bool HasEmbeddedLetters(const std::string& text)
{
    static const std::set<char32_t> letters = ListEmbeddedLetters();
    return std::ranges::all_of(ToCharacters(text),
                               [](char32_t character) { return letters.contains(character); });
}

void OnLibraryError(HPDF_STATUS error, HPDF_STATUS detail, void*)
{
    LogLine(FormatText("ERROR: error_no=%04X, detail_no=%u", static_cast<unsigned>(error),
                       static_cast<unsigned>(detail)));
}

} // namespace

/// The library's functions do nothing when they are given a null document or page.
struct PdfDocument::Library {
    ~Library() { HPDF_Free(document); }

    struct Encoded {
        HPDF_Font font;
        std::string bytes;
    };
    /// For the built-in font where that has all the letters. Nothing when the embedded one lacks some, too.
    std::optional<Encoded> Encode(const std::string& text)
    {
        const std::string western = ToWindows1252(text);
        if (std::ranges::count(western, '?') == std::ranges::count(text, '?'))
            return Encoded{font, western};
        if (!HasEmbeddedLetters(text))
            return std::nullopt;
        if (!embeddedFont)
            embeddedFont = EmbedFont(document);
        return *embeddedFont ? Encoded{*embeddedFont, text} : Encoded{font, western};
    }

    HPDF_Doc document = HPDF_New(OnLibraryError, nullptr);
    HPDF_Font font = nullptr;
    std::optional<HPDF_Font> embeddedFont; ///< once it was needed
    HPDF_Page page = nullptr;
};

PdfDocument::PdfDocument(bool fullResolution)
    : library(std::make_unique<Library>()), fullResolution(fullResolution), leftMargin(margin)
{
    HPDF_SetCompressionMode(library->document, HPDF_COMP_ALL);
    library->font = HPDF_GetFont(library->document, "Helvetica", "WinAnsiEncoding");
    NewPage();
}

PdfDocument::~PdfDocument() = default;

bool PdfDocument::Save(const std::string& path)
{
    const HPDF_Doc document = library->document;
    if (!document || HPDF_GetError(document) != HPDF_OK || HPDF_SaveToStream(document) != HPDF_OK)
        return false;
    HPDF_UINT32 size = HPDF_GetStreamSize(document);
    std::string data(size, '\0');
    HPDF_ReadFromStream(document, reinterpret_cast<HPDF_BYTE*>(data.data()), &size);
    HPDF_FreeDoc(document); // the library cannot write a document twice
    library->font = nullptr;
    library->embeddedFont = nullptr;
    library->page = nullptr;
    return size == data.size() && WriteWholeFile(path, data);
}

// -- Pages

void PdfDocument::NewPage()
{
    NewPageForLine(margin);
}

void PdfDocument::NewPageForLine(int height)
{
    library->page = HPDF_AddPage(library->document);
    HPDF_Page_SetSize(library->page, HPDF_PAGE_SIZE_A4, HPDF_PAGE_PORTRAIT);
    cursorX = leftMargin;
    cursorY = static_cast<int>(pageHeight - static_cast<float>(height + margin));
}

/// A gap never begins a page, which might stay empty: what follows it does.
void PdfDocument::ReserveHeight(int height)
{
    cursorY = std::max(cursorY - height, margin);
}

// -- Text

void PdfDocument::WriteText(std::string_view text, int size)
{
    for (const std::string& line : SplitStringOnAny(ComposeText(text), "\n\r")) {
        const std::u32string paragraph = ToCharacters(line);
        const TextOrder order(paragraph);
        size_t begin = 0;
        for (const size_t end : FindLineEnds(paragraph, size)) {
            WriteLine(paragraph, order.GetLine(begin, end), size);
            begin = end;
        }
    }
}

/// A line ends before the word that does not fit any more. Words that are wider than a whole line are cut, as
/// are Japanese sentences, which have no blanks.
std::vector<size_t> PdfDocument::FindLineEnds(std::u32string_view paragraph, int size) const
{
    constexpr size_t longestWord = 1000; // more than any line holds, and less than the library's limit
    const int room = static_cast<int>(rightEdge) - leftMargin;
    std::vector<size_t> ends;
    int x = 0;
    const auto makeRoom = [&](size_t begin, int width) {
        if (x > 0 && x + width > room) {
            ends.push_back(begin);
            x = 0;
        }
    };
    size_t begin = 0;
    while ((begin = paragraph.find_first_not_of(U" \t", begin)) != paragraph.npos) {
        const size_t end = std::min(paragraph.find_first_of(U" \t", begin), paragraph.size());
        const std::u32string word(paragraph.substr(begin, end - begin));
        const int width = word.size() < longestWord
                              ? static_cast<int>(Measure(FromCharacters(word), size) + 0.5f)
                              : room + 1;
        if (width <= room) {
            makeRoom(begin, width);
            x += width;
        }
        for (; width > room && begin < end; ++begin) {
            const std::string letter = FromCharacters(paragraph.substr(begin, 1));
            const int letterWidth = static_cast<int>(Measure(letter, size)) + 1;
            makeRoom(begin, letterWidth);
            x += letterWidth;
        }
        x += size / 3;
        begin = end;
    }
    ends.push_back(paragraph.size());
    return ends;
}

void PdfDocument::WriteLine(std::u32string_view paragraph, const Characters& line, int size)
{
    cursorX = leftMargin;
    if (cursorY > size + margin)
        cursorY -= size;
    else
        NewPageForLine(size);
    const auto isBlank = [](const TextOrder::Character& character) {
        return character.character == U' ' || character.character == U'\t';
    };
    for (auto begin = line.begin(); (begin = std::find_if_not(begin, line.end(), isBlank)) != line.end();) {
        const auto end = std::find_if(begin, line.end(), isBlank);
        WriteWord(paragraph, {begin, end}, size);
        cursorX += size / 3;
        begin = end;
    }
}

void PdfDocument::WriteWord(std::u32string_view paragraph, const Characters& word, int size)
{
    std::u32string shown;
    for (const TextOrder::Character& character : word)
        shown += character.character;
    const std::string text = FromCharacters(shown);
    const auto encoded = library->Encode(text);
    if (!encoded)
        return DrawWord(paragraph, word, size);
    const HPDF_Page page = library->page;
    HPDF_Page_BeginText(page);
    HPDF_Page_SetFontAndSize(page, encoded->font, static_cast<HPDF_REAL>(size));
    HPDF_Page_TextOut(page, static_cast<HPDF_REAL>(cursorX), static_cast<HPDF_REAL>(cursorY),
                      encoded->bytes.c_str());
    HPDF_Page_EndText(page);
    cursorX += static_cast<int>(Measure(text, size) + 0.5f);
}

/// Letters join in the order in which they are read.
void PdfDocument::DrawWord(std::u32string_view paragraph, const Characters& word, int size)
{
    for (auto begin = word.begin(); begin != word.end();) {
        const int level = begin->level;
        const auto end = std::ranges::find_if_not(
            begin, word.end(), [=](int other) { return other == level; }, &TextOrder::Character::level);
        std::u32string read;
        for (auto character = begin; character != end; ++character)
            read += paragraph[character->index];
        const bool runsLeft = level % 2;
        if (runsLeft)
            std::ranges::reverse(read);
        const TextOutlines outlines(FromCharacters(read), size, runsLeft);
        outlines.Draw(library->document, library->page, cursorX, cursorY);
        cursorX += static_cast<int>(outlines.GetWidth() + 0.5f);
        begin = end;
    }
}

float PdfDocument::Measure(const std::string& text, int size) const
{
    const auto encoded = library->Encode(text);
    if (!encoded)
        return TextOutlines(text, size, false).GetWidth();
    const HPDF_TextWidth measured =
        HPDF_Font_TextWidth(encoded->font, reinterpret_cast<const HPDF_BYTE*>(encoded->bytes.data()),
                            static_cast<HPDF_UINT>(encoded->bytes.size()));
    return static_cast<float>(measured.width) * static_cast<float>(size) / 1000;
}

// -- Pictures

PdfDocument::Size PdfDocument::GetDisplaySize(Size pixels) const
{
    const int widest = static_cast<int>(rightEdge) - leftMargin;
    const int highest = static_cast<int>(0.75f * pageHeight);
    const auto scale = [](int side, int to, int from) {
        return std::max(static_cast<int>(int64_t{side} * to / from), 1);
    };
    Size shown = pixels;
    if (shown.width > widest)
        shown = {widest, scale(pixels.height, widest, pixels.width)};
    if (shown.height > highest)
        shown = {scale(pixels.width, highest, pixels.height), highest};
    return shown;
}

bool PdfDocument::Fits(int height) const
{
    return cursorY - height - roomBelowImage > margin;
}

bool PdfDocument::ImageFitsOnPage(const std::string& path, int heightAbove) const
{
    const Picture header = LoadPicture(path, FIF_LOAD_NOPIXELS);
    return header && Fits(heightAbove + GetDisplaySize({static_cast<int>(FreeImage_GetWidth(header.get())),
                                                        static_cast<int>(FreeImage_GetHeight(header.get()))})
                                            .height);
}

void PdfDocument::AddImage(const std::string& path)
{
    Picture picture = LoadPicture(path, 0);
    if (picture)
        picture = Own(FreeImage_ConvertTo24Bits(picture.get()));
    if (!picture || HPDF_GetError(library->document) != HPDF_OK)
        return;
    const Size pixels{static_cast<int>(FreeImage_GetWidth(picture.get())),
                      static_cast<int>(FreeImage_GetHeight(picture.get()))};
    const Size shown = GetDisplaySize(pixels);
    HPDF_Image image = nullptr;
    if (!fullResolution && (pixels.width > shown.width || pixels.height > shown.height))
        picture = Own(FreeImage_Rescale(picture.get(), shown.width, shown.height, FILTER_CATMULLROM));
    else
        image = EmbedJpeg(library->document, path);
    if (!image && picture)
        image = EmbedPixels(library->document, picture.get());
    if (!image) {
        HPDF_ResetError(library->document); // or the library would refuse all that follows
        return;
    }
    if (!Fits(shown.height))
        NewPage();
    cursorX = leftMargin;
    cursorY -= shown.height;
    HPDF_Page_DrawImage(library->page, image, static_cast<HPDF_REAL>(cursorX),
                        static_cast<HPDF_REAL>(cursorY), static_cast<HPDF_REAL>(shown.width),
                        static_cast<HPDF_REAL>(shown.height));
    placedImages.insert(path);
}
