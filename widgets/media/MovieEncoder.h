#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

/// Writes a new film, frame after frame: H.264, or MPEG-4 when a side is odd, with the colours of HD video.
/// One thread at a time.
///
///     MovieEncoder film;
///     bool written = film.StartExport(path, 1920, 1080, 24);
///     for (...)
///         written = written && film.ExportFrame(picture);
///     written = written && film.FinishExport();
///
/// After the first failure everything fails. The file gets its name when the film is finished; until then
/// it ends in ".part", and such a file is deleted with the encoder.
class MovieEncoder
{
public:
    MovieEncoder();
    ~MovieEncoder();
    MovieEncoder(const MovieEncoder&) = delete;
    MovieEncoder& operator=(const MovieEncoder&) = delete;

    /// Four bytes a pixel: red, green, blue and an unused one.
    struct Picture {
        const unsigned char* topRow = nullptr;
        int pitch = 0; ///< bytes from a row to the one below it; negative when that lies before it in memory
        int width = 0;
        int height = 0;
    };

    /// The ending of the path decides the container. A rate like 23.976 is kept as the fraction that it
    /// stands for. Where frames do not keep to it, as in films of telephones, each is shown at its own time
    /// (in milliseconds).
    bool StartExport(const std::string& path, int width, int height, double frameRate,
                     const std::vector<int64_t>& times = {});
    bool ExportFrame(const Picture& picture); ///< one of another size is scaled
    bool FinishExport();                      ///< true when the whole film is in its file

private:
    struct Output;
    bool Check(bool succeeded);

    std::unique_ptr<Output> output; ///< null unless a film is being written
};
