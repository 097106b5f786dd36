#pragma once

#include "common/foundations/EncryptionKeys.h"

#include <wx/bitmap.h>
#include <wx/image.h>

#include <functional>
#include <map>
#include <string>
#include <vector>

/// Small pictures of image files and of the built-in images ("../Images/…"), read once and kept in the sizes
/// that were asked for. GUI thread.
///
/// The files of thumbnails in the program's temporary folder belong to it: they go with their entries. No
/// other file is ever deleted.
class PictureCache
{
public:
    /// Encrypted pictures are deciphered in memory with these keys. `onMissing` is told which file was asked
    /// for and is not there.
    explicit PictureCache(std::function<EncryptionKeys()> getKeys,
                          std::function<void(const std::string& path)> onMissing = {});
    ~PictureCache();
    PictureCache(const PictureCache&) = delete;
    PictureCache& operator=(const PictureCache&) = delete;

    enum Mode { Fitted, Exact }; ///< within the size with its own ratio, or just that size
    /// Not `IsOk` when the file cannot be read; that is tried again the next time.
    wxBitmap Get(const std::string& path, const wxSize& size, Mode mode = Fitted);
    /// The same, with an empty film frame in place of what cannot be read.
    wxBitmap GetOrPlaceholder(const std::string& path, const wxSize& size, Mode mode = Fitted);

    void Remove(const std::string& path);
    void PurgeEncrypted(); ///< those made from encrypted media, with their files
    void Clear();

private:
    struct Scaled {
        wxSize size;
        Mode mode;
        wxBitmap bitmap;
    };
    struct Entry {
        wxImage source;
        bool encrypted = false;
        std::vector<Scaled> sizes;
    };
    Entry Load(const std::string& path) const;
    static void DeleteFile(const std::string& path);

    const std::function<EncryptionKeys()> getKeys;
    const std::function<void(const std::string& path)> onMissing;
    std::map<std::string, Entry> entries;
};
