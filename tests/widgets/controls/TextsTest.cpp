/*
 * Checks that ToWx and FromWx give back the same text and that WrapText breaks text to a pixel
 * width without losing letters.
 */
#include "widgets/controls/Texts.h"

#include <gtest/gtest.h>
#include <wx/dcclient.h>
#include <wx/frame.h>

namespace
{

TEST(Texts, CrossTheBorderWithoutLoss)
{
    for (const std::string text : {"", "plain", "é ü ß", "日本語", "😀 and more", "a\nb"})
        EXPECT_EQ(FromWx(ToWx(text)), text);
    // Bytes that are not UTF-8 are read as Windows-1252.
    EXPECT_EQ(FromWx(ToWx("caf\xE9 \x80")), "café €");
}

class WrappedTexts : public testing::TestWithParam<const char*>
{
};

TEST_P(WrappedTexts, KeepTheirLettersAndFitTheWidth)
{
    wxFrame window(nullptr, wxID_ANY, wxString());
    const wxString text = ToWx(GetParam());
    const wxString lines = WrapText(window, text, 250);

    wxClientDC dc(&window);
    dc.SetFont(window.GetFont());
    // The text has to be too wide at first, or the check of the wrapped lines would prove nothing.
    EXPECT_GT(dc.GetMultiLineTextExtent(text).x, 250);
    EXPECT_LE(dc.GetMultiLineTextExtent(lines).x, 250);
    // Takes out spaces as well as breaks, since a break may replace a space or be added inside a
    // word.
    const auto withoutBreaks = [](wxString all) {
        all.Replace(ToWx("\n"), wxString());
        all.Replace(ToWx(" "), wxString());
        return all;
    };
    EXPECT_EQ(withoutBreaks(lines), withoutBreaks(text));
}

// Some of these have no spaces to break at, such as the path and the Japanese sentence.
INSTANTIATE_TEST_SUITE_P(
    All, WrappedTexts,
    testing::Values(
        "A header that says at some length what has happened, and what could not be done.",
        "/projects/northern-lights/sequences/020/shots/020_010/renders/compositing/final.mov",
        "2026-12-24_final_for_review_with_the_director_and_the_whole_of_the_lighting_department",
        "このセッションには保存されていない描画が含まれています。メディアを削除する前に保存しますか？",
        "Tom & Jerry & Tom & Jerry & Tom & Jerry & Tom & Jerry & Tom & Jerry & Tom & Jerry"));

TEST(Texts, KeepTheirOwnLines)
{
    wxFrame window(nullptr, wxID_ANY, wxString());
    // A break the text brings along stays, blank line and final break included.
    EXPECT_EQ(FromWx(WrapText(window, ToWx("One.\n\nTwo.\n"), 250)), "One.\n\nTwo.\n");
    EXPECT_EQ(FromWx(WrapText(window, wxString(), 250)), "");
}

} // namespace
