#pragma once

#include "common/session/SequenceParts.h"
#include "widgets/media/MediaFFMpeg.h"

/// Several films of the playlist, played one after the other as if they were one. The item names them
/// (MovieListEntry::members); its own path is not read.
class MediaFFMpegPlayAll : public MediaFFMpeg
{
public:
    explicit MediaFFMpegPlayAll(EncryptionKeys keys); ///< for the encrypted ones among the films
    /// The threads end while this is still whole: they call what this class may override.
    ~MediaFFMpegPlayAll() override { Close(); }

    bool Probe(const std::string& path, MovieListEntry& entry) override;
    void Open(const std::string& path, int frame, const MediaOpenOptions& options,
              MovieListEntry& entry) override;
    std::string GetName() const override { return "MediaPlayAll_FFmpeg"; }

    const SequenceParts& GetParts() const { return parts; } ///< the films, without their handles

private:
    const EncryptionKeys memberKeys;
    SequenceParts parts;
};
