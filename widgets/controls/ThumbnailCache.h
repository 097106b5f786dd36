#pragma once

#include <wx/image.h>
#include <wx/weakref.h>
#include <wx/window.h>

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

class ResizebleStaticBitmap;

/// Where a picture comes from.
struct ThumbnailSource {
    /// Takes the bytes of the image file; none when the download failed.
    using Deliver = std::function<void(const std::string& bytes)>;

    /// Names the picture: an address, whose query does not count, an id, or a path. Empty: there is none.
    std::string key;
    /// Starts the download; for a cancelled one `Deliver` is just dropped. Without it the key is the path of
    /// a local file.
    std::function<void(Deliver)> download;
};

/// The pictures of the trackers' windows: each is fetched and decoded once, in the background, and kept until
/// the program ends. One that failed is tried again when it is asked for some seconds later. GUI thread.
class ThumbnailCache
{
public:
    static ThumbnailCache& GetInstance();

    /// Not `IsOk` while it is not there; the window is then repainted when it arrives. Of a local file it is
    /// a small copy.
    wxImage Get(const ThumbnailSource& source, wxWindow* waiting);

    /// Puts it into the control, now or when it arrives, and until then the built-in placeholder. Only the
    /// picture that was asked for last gets there. Local files are shown in their full size.
    void ShowIn(ResizebleStaticBitmap& control, const ThumbnailSource& source,
                const std::string& placeholder);

    wxImage Find(const std::string& url) const; ///< not `IsOk` when it is not there
    void Add(const wxImage& image, const std::string& url);

private:
    struct Entry {
        wxImage image;
        std::weak_ptr<void> loading; ///< alive as long as somebody works on it
        std::chrono::steady_clock::time_point nextTry;
        std::vector<wxWeakRef<wxWindow>> waiting;
    };
    Entry& Load(const ThumbnailSource& source);
    void Arrived(const std::string& key, const wxImage& image);
    void Fulfil(const std::string& key, const wxImage& image);

    std::map<std::string, Entry> entries;
    /// A control that waits for its picture.
    struct Wish {
        wxWeakRef<wxWindow> control;
        std::string key;
    };
    std::vector<Wish> wishes;
};
