#pragma once

#include "widgets/media/ImageFile.h"
#include "widgets/media/MediaBase.h"

#include <mutex>

/// A still picture of any format that FreeImage reads. Eight bits a channel, but for pictures of
/// floats, which stay so; alpha is dropped but for those.
class MediaFreeImageFrame : public MediaBase
{
public:
    explicit MediaFreeImageFrame(std::optional<EncryptionKeys> keys = {});
    ~MediaFreeImageFrame() override;

    bool Probe(const std::string& path, MovieListEntry& entry) override;
    void Open(const std::string& path, int frame, const MediaOpenOptions& options,
              MovieListEntry& entry) override;
    void Close() override;
    std::string GetName() const override;

    int GetWidth() const override { return width; }
    int GetHeight() const override { return height; }
    MediaFrameBuffer GetFrameBuffer() const override;
    int GetCurrentFrame() const override { return GetFrameBuffer().frame; }
    /// Somebody's smaller copy of an EXR may lack layers. Its picture stands for them: the others draw there.
    void SetCurrentFrame(int frame) override;

protected:
    /// Probe, for a picture that has been read.
    bool Describe(ImageFile file, MovieListEntry& entry) const;
    /// Shows this picture from the next paint on; for back-ends that read their files in another way.
    void SetPicture(std::shared_ptr<FIBITMAP> picture, int frame = 0);
    /// At the end of Open.
    void FinishOpening(const MovieListEntry& entry, int frame);

private:
    bool isCopyOfLayers = false; ///< since it was opened
    mutable std::mutex lock;     ///< guards the members below: a painting thread reads them
    std::shared_ptr<FIBITMAP> bitmap;
    int shownFrame = 0;
    std::atomic<int> width{0};
    std::atomic<int> height{0};
};
