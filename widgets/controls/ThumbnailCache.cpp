/*
 * Fetches and decodes pictures in the background and hands them to the windows and controls that
 * asked. Load starts the work for a key; the bytes go to the decoding queue, and the image comes
 * back to Arrived on the GUI thread, which stores it, repaints waiting windows and fulfils the
 * wishes of controls. Full-size pictures of local files go straight to Fulfil and are not kept.
 */
#include "widgets/controls/ThumbnailCache.h"

#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/JobQueue.h"
#include "widgets/controls/FitInto.h"
#include "widgets/controls/ResizebleStaticBitmap.h"
#include "widgets/controls/ResourceBase.h"

#include <wx/log.h>
#include <wx/mstream.h>

#include <algorithm>
#include <utility>

namespace
{

constexpr int largestDownload = 1024, largestLocalThumbnail = 320, anySize = 1 << 16;
constexpr std::chrono::seconds pauseAfterFailure(10);

// In a path a question mark is an ordinary character, so "/a?b" stays whole, while "pic?size=2"
// becomes "pic".
std::string WithoutQuery(const std::string& url)
{
    const bool isPath = url.starts_with('/');
    return isPath ? url : url.substr(0, url.find('?'));
}

wxImage Fit(const wxImage& image, const wxSize& size)
{
    const wxSize fitted = FitInto(image.GetSize(), size);
    return image.Scale(fitted.x, fitted.y, wxIMAGE_QUALITY_HIGH);
}

wxImage Decode(const std::string& bytes, int longestSide)
{
    // Bytes that are no picture are an expected case here, so the toolkit's error messages are
    // held back.
    const wxLogNull quiet;
    wxMemoryInputStream stream(bytes.data(), bytes.size());
    wxImage image;
    if (bytes.empty() || !image.LoadFile(stream, wxBITMAP_TYPE_ANY))
        return {};
    // Pictures are only ever made smaller; a small one keeps its size.
    const bool isTooLarge = std::max(image.GetWidth(), image.GetHeight()) > longestSide;
    return isTooLarge ? Fit(image, {longestSide, longestSide}) : image;
}

/// Reads and decodes on another thread; `decoded` is called on the GUI thread.
void DecodeLater(std::function<std::string()> read, int longestSide,
                 std::function<void(const wxImage&)> decoded)
{
    static JobQueue& queue = *new JobQueue(1);
    queue.Add([read = std::move(read), longestSide, decoded = std::move(decoded)]() mutable {
        // An image counts its copies without a lock, so none may stay behind on this thread.
        auto image = std::make_shared<wxImage>(Decode(read(), longestSide));
        // Both are moved, and the lambda is mutable for that reason: a const capture would be
        // copied, and the job would keep its own copy on this thread.
        RunLater([image = std::move(image), decoded = std::move(decoded)] { decoded(*image); });
    });
}

std::function<std::string()> ReadFile(const std::string& path)
{
    // A file that can't be read gives an empty text, which Decode turns into an invalid image, so
    // all failures take the same way.
    return [path] { return IsReadable(path) ? ReadWholeFile(path).value_or("") : ""; };
}

} // namespace

ThumbnailCache& ThumbnailCache::GetInstance()
{
    static ThumbnailCache& cache = *new ThumbnailCache; // decoding may go on while the program ends
    return cache;
}

wxImage ThumbnailCache::Get(const ThumbnailSource& source, wxWindow* waiting)
{
    if (source.key.empty())
        return {};
    Entry& entry = Load(source);
    const auto isThisWindow = [&](const wxWeakRef<wxWindow>& other) { return other.get() == waiting; };
    // A window may ask again at each repaint, so it is entered only once.
    if (!entry.image.IsOk() && waiting && std::ranges::none_of(entry.waiting, isThisWindow))
        entry.waiting.emplace_back(waiting);
    return entry.image;
}

void ThumbnailCache::ShowIn(ResizebleStaticBitmap& control, const ThumbnailSource& source,
                            const std::string& placeholder)
{
    // Forgetting the control's earlier wish keeps a late picture from replacing the one asked for
    // now. Wishes of destroyed controls go at the same time.
    std::erase_if(wishes, [&](const Wish& wish) { return !wish.control || wish.control.get() == &control; });
    const bool isLocalFile = !source.download;
    // For a local file only a small copy that is already there is used, and none is started, since
    // the full size is read below anyway.
    const wxImage atHand = source.key.empty() || isLocalFile ? Find(source.key) : Load(source).image;
    control.opaque = atHand.IsOk();
    control.SetImage(atHand.IsOk() ? atHand : ResourceBase::BitmapFromResource(placeholder).ConvertToImage());
    if (source.key.empty())
        return;
    if (isLocalFile) {
        // The prefix keeps this wish apart from the small copy, whose arrival is announced under
        // the bare path and would otherwise be put into the control as well.
        const std::string fullSize = "full size of " + source.key;
        wishes.push_back({&control, fullSize});
        DecodeLater(ReadFile(source.key), anySize,
                    [this, fullSize](const wxImage& image) { Fulfil(fullSize, image); });
    } else if (!atHand.IsOk()) {
        wishes.push_back({&control, WithoutQuery(source.key)});
    }
}

wxImage ThumbnailCache::Find(const std::string& url) const
{
    const auto entry = entries.find(WithoutQuery(url));
    return entry == entries.end() ? wxImage() : entry->second.image;
}

void ThumbnailCache::Add(const wxImage& image, const std::string& url)
{
    entries[WithoutQuery(url)].image = image;
}

ThumbnailCache::Entry& ThumbnailCache::Load(const ThumbnailSource& source)
{
    const std::string key = WithoutQuery(source.key);
    Entry& entry = entries[key];
    // A new entry has the clock's epoch as its `nextTry`, so the first request is not held up.
    if (entry.image.IsOk() || !entry.loading.expired() || std::chrono::steady_clock::now() < entry.nextTry)
        return entry;
    const auto loading = std::make_shared<bool>();
    // The token travels inside `decoded` through download and decoding. If a cancelled download
    // drops its callback, the token dies with it and the next request may start at once, without
    // the pause for failures.
    entry.loading = loading;
    const auto decoded = [this, key, loading](const wxImage& image) { Arrived(key, image); };
    if (source.download)
        source.download([decoded](const std::string& bytes) {
            DecodeLater([bytes] { return bytes; }, largestDownload, decoded);
        });
    else
        DecodeLater(ReadFile(source.key), largestLocalThumbnail, decoded);
    return entry;
}

void ThumbnailCache::Arrived(const std::string& key, const wxImage& image)
{
    if (!image.IsOk()) {
        // Nothing is tried again by itself: the waiting windows and wishes stay, and the first
        // request after the pause starts the next attempt.
        entries[key].nextTry = std::chrono::steady_clock::now() + pauseAfterFailure;
        return;
    }
    Add(image, key);
    for (const wxWeakRef<wxWindow>& window : std::exchange(entries[key].waiting, {}))
        if (window)
            window->Refresh();
    Fulfil(key, image);
}

void ThumbnailCache::Fulfil(const std::string& key, const wxImage& image)
{
    for (const Wish& wish : wishes)
        if (wish.control && wish.key == key && image.IsOk()) {
            // The cast holds because only ShowIn adds wishes, and it takes no other kind of
            // control. A fulfilled wish stays in the list until ShowIn is next called for its
            // control.
            auto& control = static_cast<ResizebleStaticBitmap&>(*wish.control);
            control.opaque = true;
            control.SetImage(image);
        }
}
