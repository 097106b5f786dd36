#pragma once

#include "common/session/IMediaProbe.h"
#include "widgets/media/LateThumbnails.h"

#include <functional>
#include <mutex>

struct EncryptionKeys;

/// Tries the back-ends one after another: the first that can play a file tells what the file is.
class MediaProbe : public IMediaProbe
{
public:
    /// Gives the keys of the open session, for encrypted media. Called on any thread.
    using GetKeys = std::function<EncryptionKeys()>;

    /// The thumbnail of a large film is written after its probe has returned. `onLateThumbnail` is then
    /// called on the GUI thread.
    explicit MediaProbe(GetKeys getKeys, std::function<void()> onLateThumbnail = {});
    ~MediaProbe() override;

    bool Probe(const std::string& path, MovieListEntry& item) override;

private:
    const GetKeys getKeys;
    std::mutex mutex; ///< held for the whole of a probe
    LateThumbnails lateThumbnails;
};
