#include "widgets/controls/PictureCache.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/MediaCipher.h"
#include "widgets/controls/FitInto.h"
#include "widgets/controls/ResourceBase.h"

#include <wx/log.h>
#include <wx/mstream.h>

#include <algorithm>
#include <filesystem>

namespace
{

wxImage ReadImage(const std::string& data)
{
    const wxLogNull quiet; // what cannot be read may be encrypted
    wxMemoryInputStream stream(data.data(), data.size());
    wxImage image;
    image.LoadFile(stream);
    return image;
}

bool IsBuiltIn(const std::string& path)
{
    return path.starts_with("../Images/");
}

} // namespace

PictureCache::PictureCache(std::function<EncryptionKeys()> getKeys,
                           std::function<void(const std::string& path)> onMissing)
    : getKeys(std::move(getKeys)), onMissing(std::move(onMissing))
{
}

PictureCache::~PictureCache()
{
    Clear();
}

PictureCache::Entry PictureCache::Load(const std::string& path) const
{
    if (IsBuiltIn(path))
        return {ResourceBase::NewImageFromResource(path)};
    const std::optional<std::string> data = ReadWholeFile(path);
    if (!data)
        return {};
    if (const wxImage image = ReadImage(*data); image.IsOk())
        return {image};
    const EncryptionKeys keys = getKeys();
    if (keys.cipherKey.empty())
        return {};
    std::string plain(data->size(), '\0');
    MediaCipher(keys).DecryptBuffer(data->data(), data->size(), plain.data());
    return {ReadImage(plain), true};
}

wxBitmap PictureCache::Get(const std::string& path, const wxSize& size, Mode mode)
{
    auto found = entries.find(path);
    if (found == entries.end()) {
        Entry entry = path.empty() ? Entry() : Load(path);
        if (!entry.source.IsOk()) {
            if (onMissing && !path.empty())
                onMissing(path);
            return wxBitmap();
        }
        found = entries.emplace(path, std::move(entry)).first;
    }
    Entry& entry = found->second;
    for (const Scaled& scaled : entry.sizes) {
        if (scaled.size == size && scaled.mode == mode)
            return scaled.bitmap;
    }
    const wxSize target = mode == Exact ? size : FitInto(entry.source.GetSize(), size);
    const wxBitmap bitmap(entry.source.Scale(target.x, target.y, wxIMAGE_QUALITY_BILINEAR));
    if (entry.sizes.size() == 6) // a slider for the size asks for a great many
        entry.sizes.erase(entry.sizes.begin());
    entry.sizes.push_back({size, mode, bitmap});
    return bitmap;
}

wxBitmap PictureCache::GetOrPlaceholder(const std::string& path, const wxSize& size, Mode mode)
{
    const wxBitmap bitmap = Get(path, size, mode);
    return bitmap.IsOk() ? bitmap : Get("../Images/Cell.png", size, mode);
}

void PictureCache::Remove(const std::string& path)
{
    if (entries.erase(path) != 0)
        DeleteFile(path);
}

void PictureCache::PurgeEncrypted()
{
    std::erase_if(entries, [](const auto& entry) {
        if (entry.second.encrypted)
            DeleteFile(entry.first);
        return entry.second.encrypted;
    });
}

void PictureCache::Clear()
{
    for (const auto& [path, entry] : entries)
        DeleteFile(path);
    entries.clear();
}

/// Whatever path was asked for: only the program's own files go.
void PictureCache::DeleteFile(const std::string& path)
{
    const std::string folder = GetRealPath(GetTempDirectory());
    const std::string file = GetRealPath(path);
    std::error_code ignored;
    if (!folder.empty() && file.starts_with(folder + "/"))
        std::filesystem::remove(file, ignored);
}
