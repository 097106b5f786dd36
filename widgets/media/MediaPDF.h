#pragma once

#include "widgets/media/MediaBase.h"

#include <memory>
#include <mutex>
#include <string>

namespace poppler
{
class document;
}

/// A PDF document whose frames are its pages. The shown page is drawn for the width of the window, with 1 to
/// 5 pixels a point.
class MediaPDF : public MediaBase
{
public:
    explicit MediaPDF(std::optional<EncryptionKeys> keys = {});
    ~MediaPDF() override;

    bool Probe(const std::string& path, MovieListEntry& entry) override;
    void Open(const std::string& path, int frame, const MediaOpenOptions& options,
              MovieListEntry& entry) override;
    void Close() override;
    Type GetType() const override { return Type::Page; }
    std::string GetName() const override;

    int GetWidth() const override { return GetFrameBuffer().width; }
    int GetHeight() const override { return GetFrameBuffer().height; }
    MediaFrameBuffer GetFrameBuffer() const override;
    void SetViewWidth(int width) override;

    int GetFrameCount() const override { return pageCount; }
    int GetCurrentFrame() const override { return GetFrameBuffer().frame; }
    void SetCurrentFrame(int frame) override; ///< the page before stays when this one cannot be drawn

private:
    bool Load(const std::string& path);
    void ShowPage(int index);

    std::string documentData; ///< the deciphered file, which the document reads from
    std::unique_ptr<poppler::document> document;
    int pageCount = 0;
    int viewWidth = 0;

    mutable std::mutex lock; ///< guards the page: a painting thread reads it
    MediaFrameBuffer shown;
};
