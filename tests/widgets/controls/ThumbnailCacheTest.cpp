/*
 * Checks that ThumbnailCache asks for a picture once, shares it between addresses that differ only
 * after the question mark, and asks again after a cancelled download.
 */
#include "widgets/controls/ThumbnailCache.h"

#include "common/foundations/GuiQueue.h"

#include <gtest/gtest.h>
#include <wx/mstream.h>

namespace
{

std::string MakePng(int width, int height)
{
    wxMemoryOutputStream stream;
    wxImage(width, height).SaveFile(stream, wxBITMAP_TYPE_PNG);
    std::string bytes(stream.GetSize(), '\0');
    stream.CopyTo(bytes.data(), bytes.size());
    return bytes;
}

TEST(ThumbnailCache, FetchesEachPictureOnceAndAgainAfterACancel)
{
    ThumbnailCache cache;
    std::vector<ThumbnailSource::Deliver> downloads;
    const auto get = [&](const std::string& url) {
        return cache.Get({url, [&](auto deliver) { downloads.push_back(deliver); }}, nullptr);
    };
    EXPECT_FALSE(get("https://host/a.png?sig=1").IsOk());
    EXPECT_FALSE(get("https://host/a.png?sig=2").IsOk());
    ASSERT_EQ(downloads.size(), 1u);

    // Dropping the deliver callback unused counts as a cancel, so the next Get starts a new
    // download.
    downloads.clear();
    get("https://host/a.png");
    ASSERT_EQ(downloads.size(), 1u);
    downloads[0](MakePng(40, 20));
    downloads.clear();
    // The delivered bytes may become a picture only later, so the queue has to run until Get
    // returns it.
    ASSERT_TRUE(
        GuiQueue::RunUntil([&] { return get("https://host/a.png?3").IsOk(); }, std::chrono::seconds(60)));
    EXPECT_EQ(get("https://host/a.png").GetSize(), wxSize(40, 20));
    EXPECT_TRUE(downloads.empty());
}

} // namespace
