#pragma once

#include "common/session/IMediaProbe.h"
#include "widgets/media/LateThumbnails.h"

#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <string>

struct EncryptionKeys;

/// Tries the back-ends one after another: the first that can play a file tells what the file is.
class MediaProbe : public IMediaProbe
{
public:
    /// Gives the keys of the open session, for encrypted media. Called on any thread.
    using GetKeys = std::function<EncryptionKeys()>;

    /// The thumbnail of a film is written after its probe has returned. `onLateThumbnail` is then called on
    /// the GUI thread.
    explicit MediaProbe(GetKeys getKeys, std::function<void()> onLateThumbnail = {});
    ~MediaProbe() override;

    /// Several threads may probe files for one item: the thumbnail is that of the one
    /// that began last.
    bool Probe(const std::string& path, MovieListEntry& item) override;
    void HurryThumbnail(const std::string& thumbnailPath) override;

private:
    uint64_t TakeNumber();

    const GetKeys getKeys;
    std::mutex mutex; ///< guards what follows, and is not held while a file is read
    uint64_t lastNumber = 0;
    std::map<std::string, uint64_t> writers; ///< the number of the probe that each thumbnail is from
    LateThumbnails lateThumbnails;
};
