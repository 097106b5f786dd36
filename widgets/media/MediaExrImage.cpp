#include "widgets/media/MediaExrImage.h"

#include "common/foundations/DiskWait.h"
#include "common/session/MovieListEntry.h"
#include "widgets/media/ExrFile.h"

#include <FreeImage.h>

#include <algorithm>
#include <numeric>

MediaExrImage::MediaExrImage(std::optional<EncryptionKeys> keys) : MediaFreeImageFrame(std::move(keys)) {}

MediaExrImage::~MediaExrImage() = default;

bool MediaExrImage::Probe(const std::string& path, MovieListEntry& entry)
{
    const std::unique_ptr<ExrFile> probed = ExrFile::Open(path, GetKeys());
    if (!probed || !Describe({probed->ReadLayer(probed->GetMainLayer()), FIF_EXR}, entry))
        return false;
    entry.lastDisplayedFrame = probed->GetMainLayer();
    return true;
}

void MediaExrImage::Open(const std::string& path, int frame, const MediaOpenOptions&, MovieListEntry& entry)
{
    Close();
    file = ExrFile::Open(path, GetKeys());
    if (!file)
        return;
    pictures.resize(file->GetLayers().size());
    const int count = GetFrameCount();
    if (!ShowLayer(std::clamp(frame, 0, count - 1)) && !ShowLayer(file->GetMainLayer())) {
        Close();
        return;
    }
    entry.totalFrames = entry.probedFrameCount = count;
    entry.outFrame = count - 1;
    std::vector<int64_t> times(pictures.size());
    std::iota(times.begin(), times.end(), 0);
    entry.frameTimes = std::move(times);
    FinishOpening(entry, frame);
}

void MediaExrImage::Close()
{
    MediaFreeImageFrame::Close();
    pictures.clear();
    file.reset();
}

std::string MediaExrImage::GetName() const
{
    return IsEncrypted() ? "ExrImage (Encrypted)" : "ExrImage";
}

void MediaExrImage::SetCurrentFrame(int frame)
{
    if (frame >= 0 && frame < GetFrameCount())
        ShowLayer(frame);
    else
        MediaFreeImageFrame::SetCurrentFrame(frame);
}

bool MediaExrImage::ShowLayer(int index)
{
    std::shared_ptr<FIBITMAP>& picture = pictures[static_cast<size_t>(index)];
    if (!picture)
        picture = WaitForDisk([&] { return file->ReadLayer(index); });
    if (picture)
        SetPicture(picture, index);
    return picture != nullptr;
}

std::vector<std::string> MediaExrImage::GetLayerNames() const
{
    std::vector<std::string> names;
    if (file) {
        for (const ExrLayer& layer : file->GetLayers())
            names.push_back(layer.name);
    }
    return names;
}
