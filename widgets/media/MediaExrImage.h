#pragma once

#include "widgets/media/MediaFreeImageFrame.h"

#include <memory>
#include <string>
#include <vector>

class ExrFile;

/// An OpenEXR picture whose frames are its layers. Each one is read when it is first shown, and then kept.
class MediaExrImage : public MediaFreeImageFrame
{
public:
    explicit MediaExrImage(std::optional<EncryptionKeys> keys = {});
    ~MediaExrImage() override;

    /// Reports one frame, because peers take a numbered file of several frames for an image sequence. Open
    /// counts the layers.
    bool Probe(const std::string& path, MovieListEntry& entry) override;
    void Open(const std::string& path, int frame, const MediaOpenOptions& options,
              MovieListEntry& entry) override;
    void Close() override;
    std::string GetName() const override;

    int GetFrameCount() const override { return static_cast<int>(pictures.size()); }
    /// The shown layer stays when the new one is missing or damaged.
    void SetCurrentFrame(int frame) override;
    std::vector<std::string> GetLayerNames() const;

private:
    bool ShowLayer(int index);

    std::unique_ptr<ExrFile> file;
    std::vector<std::shared_ptr<FIBITMAP>> pictures; ///< one a layer; null until it is read
};
