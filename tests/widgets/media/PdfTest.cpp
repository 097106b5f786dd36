#include "widgets/media/MediaPDF.h"

#include "common/session/MovieListEntry.h"
#include "tests/support/EncryptedFile.h"
#include "tests/support/TestHome.h"
#include "tests/widgets/media/PdfFixtures.h"
#include "widgets/media/ImageFile.h"
#include "widgets/media/MediaProbe.h"

#include <gtest/gtest.h>

namespace
{

constexpr int red = 0xff0000;
constexpr int white = 0xffffff;

/// From the upper left corner.
int GetPixel(const MediaFrameBuffer& buffer, int x, int y)
{
    const unsigned char* pixel = buffer.planes[0].data + x * BytesPerPixel(buffer.format) +
                                 (buffer.bottomUp ? buffer.height - 1 - y : y) * buffer.planes[0].pitch;
    return pixel[2] << 16 | pixel[1] << 8 | pixel[0];
}

struct Pdf : testing::Test {
    Pdf() { entry.thumbnailPath = home / "thumbnail.png"; }
    bool Open(const std::string& document, int page = 0)
    {
        home.Put("a.pdf", document);
        media.Open(home / "a.pdf", page, {}, entry);
        return media.IsOpen();
    }
    std::pair<int, int> GetSize() const { return {media.GetWidth(), media.GetHeight()}; }

    const TestHome home;
    MovieListEntry entry;
    MediaPDF media;
};

TEST_F(Pdf, APageIsDrawnForTheWidthOfTheWindow)
{
    ASSERT_TRUE(Open(MakePdf({{}})));
    const struct {
        int window, width, height, square;
    } cases[] = {
        {1224, 1224, 1584, 200}, {300, 612, 792, 100}, {10000, 3060, 3960, 500}, {918, 918, 1188, 150}};
    for (const auto& test : cases) {
        media.SetFrameDirty(false);
        media.SetViewWidth(test.window);
        EXPECT_TRUE(media.IsFrameDirty());
        ASSERT_EQ(GetSize(), std::pair(test.width, test.height));
        EXPECT_EQ(GetPixel(media.GetFrameBuffer(), test.square - 2, test.height - 2), red);
        EXPECT_EQ(GetPixel(media.GetFrameBuffer(), test.square + 1, test.height - 2), white);
    }
    media.SetViewWidth(200);
    media.SetFrameDirty(false);
    media.SetViewWidth(400);
    EXPECT_FALSE(media.IsFrameDirty()) << "the scale is the same";
}

TEST_F(Pdf, PagesAreFrames)
{
    ASSERT_TRUE(Open(MakePdf({{}, {.rotation = 90}, {100000, 100}, {200, 300}}), 1));
    EXPECT_EQ(media.GetFrameCount(), 4);
    EXPECT_EQ(media.GetFrameBuffer().frame, 1);
    EXPECT_EQ(GetSize(), std::pair(792, 612));
    EXPECT_EQ(GetPixel(media.GetFrameBuffer(), 50, 50), red) << "turned clockwise";
    media.Play(0, 2);
    EXPECT_EQ(media.GetWidth(), 16384);
    media.SetCurrentFrame(20);
    media.SetCurrentFrame(-1);
    EXPECT_EQ(media.GetCurrentFrame(), 3);
    EXPECT_EQ(GetSize(), std::pair(200, 300));
}

TEST_F(Pdf, IsProbedPlainAndEncrypted)
{
    const EncryptionKeys keys{"vector", "key"};
    home.Put("a.pdf", MakePdf({{}, {}, {}}));
    ASSERT_TRUE(EncryptFile(keys, home / "a.pdf", home / "secret.pdf"));
    MediaProbe probe([&] { return keys; });
    for (const bool isSecret : {false, true}) {
        ASSERT_TRUE(probe.Probe(home / (isSecret ? "secret.pdf" : "a.pdf"), entry));
        EXPECT_EQ(entry.mediaKind, isSecret ? MediaKind_EncryptedPdf : MediaKind_Pdf);
        EXPECT_EQ(std::tuple(entry.width, entry.height, entry.totalFrames, entry.outFrame),
                  std::tuple(612, 792, 3, 2));
        const MediaFrameBuffer thumbnail = MakeFrameBuffer(
            LoadImageFile(entry.thumbnailPath, isSecret ? std::optional(keys) : std::nullopt).bitmap);
        ASSERT_EQ(std::pair(thumbnail.width, thumbnail.height), std::pair(256, 144));
        EXPECT_EQ(GetPixel(thumbnail, 71, 140), 0);
        EXPECT_EQ(GetPixel(thumbnail, 72, 140), red);
        EXPECT_EQ(GetPixel(thumbnail, 182, 140), white);
        EXPECT_EQ(GetPixel(thumbnail, 183, 140), 0);
    }
    MediaPDF secret(keys);
    secret.Open(home / "secret.pdf", 2, {}, entry);
    EXPECT_EQ(GetPixel(secret.GetFrameBuffer(), 50, 750), red);
}

TEST_F(Pdf, WhatIsNoDocumentStaysClosed)
{
    for (const std::string& text :
         {std::string(), std::string("notes"), MakePdf({}), MakePdf({{}}).substr(0, 60)}) {
        EXPECT_FALSE(Open(text));
        EXPECT_FALSE(media.Probe(home / "a.pdf", entry));
        EXPECT_EQ(entry.codecName, "");
    }
}

} // namespace
