#include "common/documents/TextOutlines.h"

#include <cairo-ft.h>
#include <pango/pangocairo.h>

#include <cmath>
#include <cstdint>
#include <vector>

struct TextOutlines::Layout {
    template <auto free> struct Free {
        void operator()(auto* object) const { free(object); }
    };
    std::unique_ptr<cairo_surface_t, Free<cairo_surface_destroy>> surface{
        cairo_recording_surface_create(CAIRO_CONTENT_ALPHA, nullptr)};
    std::unique_ptr<cairo_t, Free<cairo_destroy>> cairo{cairo_create(surface.get())};
    std::unique_ptr<PangoLayout, Free<g_object_unref>> pango{pango_cairo_create_layout(cairo.get())};
};

TextOutlines::TextOutlines(const std::string& text, int size, bool runsLeft)
    : layout(std::make_unique<Layout>())
{
    PangoLayout* const pango = layout->pango.get();
    PangoFontDescription* const font = pango_font_description_from_string("Liberation Sans, Arial, Sans");
    pango_font_description_set_absolute_size(font, double{PANGO_SCALE} * size);
    pango_layout_set_font_description(pango, font);
    pango_font_description_free(font);
    pango_context_set_base_dir(pango_layout_get_context(pango),
                               runsLeft ? PANGO_DIRECTION_RTL : PANGO_DIRECTION_LTR);
    pango_layout_set_auto_dir(pango, false);
    pango_layout_set_single_paragraph_mode(pango, true);
    pango_layout_set_text(pango, text.data(), static_cast<int>(text.size()));
}

TextOutlines::~TextOutlines() = default;

float TextOutlines::GetWidth() const
{
    int width = 0;
    pango_layout_get_size(layout->pango.get(), &width, nullptr);
    return static_cast<float>(width) / PANGO_SCALE;
}

/// Whole numbers from the letter's own origin: the same letter gives the same bytes, which a document packs
/// well. With all digits, and each in its place on the page, a thousand notes took 40 MB.
static void DrawPath(HPDF_Page page, const cairo_path_t& path, float x, float baseline)
{
    constexpr float unit = 0.02f; // of a point
    HPDF_Page_GSave(page);
    HPDF_Page_Concat(page, unit, 0, 0, unit, x, baseline);
    for (int step = 0; step < path.num_data; step += path.data[step].header.length) {
        const cairo_path_data_t* const data = &path.data[step];
        const auto left = [&](int point) {
            return std::round(static_cast<float>(data[point].point.x) / unit);
        };
        const auto up = [&](int point) {
            return std::round(static_cast<float>(-data[point].point.y) / unit);
        };
        switch (data->header.type) {
        case CAIRO_PATH_MOVE_TO:
            HPDF_Page_MoveTo(page, left(1), up(1));
            break;
        case CAIRO_PATH_LINE_TO:
            HPDF_Page_LineTo(page, left(1), up(1));
            break;
        case CAIRO_PATH_CURVE_TO:
            HPDF_Page_CurveTo(page, left(1), up(1), left(2), up(2), left(3), up(3));
            break;
        case CAIRO_PATH_CLOSE_PATH:
            HPDF_Page_ClosePath(page);
            break;
        }
    }
    HPDF_Page_Fill(page);
    HPDF_Page_GRestore(page);
}

/// Signs such as ✅, which are bright pictures: as outlines, some would be a black box and others empty.
static bool IsColoured(PangoFont* font)
{
    cairo_scaled_font_t* const scaled = pango_cairo_font_get_scaled_font(PANGO_CAIRO_FONT(font));
    const FT_Face face = cairo_ft_scaled_font_lock_face(scaled);
    const bool isColoured = face && FT_HAS_COLOR(face);
    if (face)
        cairo_ft_scaled_font_unlock_face(scaled);
    return isColoured;
}

/// On white, as the paper is.
static void DrawPicture(HPDF_Doc document, HPDF_Page page, PangoFont* font, PangoGlyphString& glyph, float x,
                        float baseline)
{
    constexpr int sharpness = 4; // pixels of a point, for printers
    PangoRectangle ink;
    pango_glyph_string_extents(&glyph, font, &ink, nullptr);
    pango_extents_to_pixels(&ink, nullptr);
    const int width = ink.width * sharpness;
    const int height = ink.height * sharpness;
    const std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)> surface(
        cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height), &cairo_surface_destroy);
    const std::unique_ptr<cairo_t, decltype(&cairo_destroy)> cairo(cairo_create(surface.get()),
                                                                   &cairo_destroy);
    cairo_set_source_rgb(cairo.get(), 1, 1, 1);
    cairo_paint(cairo.get());
    cairo_scale(cairo.get(), sharpness, sharpness);
    cairo_set_source_rgb(cairo.get(), 0, 0, 0);
    cairo_move_to(cairo.get(), -ink.x, -ink.y);
    pango_cairo_show_glyph_string(cairo.get(), font, &glyph);
    cairo_surface_flush(surface.get());

    std::vector<HPDF_BYTE> colours;
    for (int y = 0; y < height; ++y) {
        const auto* const row = reinterpret_cast<const uint32_t*>(
            cairo_image_surface_get_data(surface.get()) + y * cairo_image_surface_get_stride(surface.get()));
        for (int column = 0; column < width; ++column) {
            for (const int shift : {16, 8, 0})
                colours.push_back(static_cast<HPDF_BYTE>(row[column] >> shift));
        }
    }
    if (colours.empty())
        return;
    const HPDF_Image image = HPDF_LoadRawImageFromMem(document, colours.data(), static_cast<HPDF_UINT>(width),
                                                      static_cast<HPDF_UINT>(height), HPDF_CS_DEVICE_RGB, 8);
    HPDF_Page_DrawImage(page, image, x + static_cast<float>(ink.x),
                        baseline - static_cast<float>(ink.y + ink.height), static_cast<float>(ink.width),
                        static_cast<float>(ink.height));
}

void TextOutlines::Draw(HPDF_Doc document, HPDF_Page page, int x, int baseline) const
{
    cairo_t* const cairo = layout->cairo.get();
    int left = 0;
    const PangoLayoutLine* const line = pango_layout_get_line_readonly(layout->pango.get(), 0);
    for (const GSList* run = line->runs; run; run = run->next) {
        const auto* const item = static_cast<const PangoGlyphItem*>(run->data);
        PangoFont* const font = item->item->analysis.font;
        const bool isColoured = IsColoured(font);
        for (int index = 0; index < item->glyphs->num_glyphs; ++index) {
            PangoGlyphString glyph = *item->glyphs;
            glyph.num_glyphs = 1;
            glyph.glyphs += index;
            const float place = static_cast<float>(x) + static_cast<float>(left) / PANGO_SCALE;
            left += glyph.glyphs->geometry.width;
            if (isColoured) {
                DrawPicture(document, page, font, glyph, place, static_cast<float>(baseline));
                continue;
            }
            cairo_new_path(cairo);
            cairo_move_to(cairo, 0, 0);
            pango_cairo_glyph_string_path(cairo, font, &glyph);
            const std::unique_ptr<cairo_path_t, Layout::Free<cairo_path_destroy>> path(
                cairo_copy_path(cairo));
            if (path->num_data > 0)
                DrawPath(page, *path, place, static_cast<float>(baseline));
        }
    }
}
