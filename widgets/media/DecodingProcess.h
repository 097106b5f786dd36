#pragma once

#include "widgets/media/ImageFile.h"

#include <cstddef>
#include <string>
#include <string_view>

class EarlyCopy;
struct DecodingOrder;

/// Decodes one picture after the other in a process of its own, which ends with this object. It keeps its
/// memory from picture to picture: fresh memory costs more than the decoding. A picture comes back in a file
/// in memory that both have; a pipe would make them wait for each other a hundred times.
///
/// Each picture has its own limits of time and memory. The first that fails ends the process, so that nothing
/// of what it has done to the memory meets the next. One thread at a time.
class DecodingProcess
{
public:
    explicit DecodingProcess(EarlyCopy& origin); ///< whose task is Run
    ~DecodingProcess();
    DecodingProcess(const DecodingProcess&) = delete;
    DecodingProcess& operator=(const DecodingProcess&) = delete;

    /// Formats and pictures are those of IsolatedDecoding.h.
    ImageFile DecodeData(std::string_view data, int format);
    ImageFile DecodeFile(const std::string& path, int format);

    size_t GetDecodedBytes() const { return decodedBytes; } ///< of all pictures up to now
    bool HasGivenUp() const { return hasGivenUp; }          ///< the last picture took more time than it may

    static void Run(int connection, int memory); ///< all that the process does

private:
    bool Start(EarlyCopy& origin); ///< false when the process has not begun
    ImageFile Decode(const DecodingOrder& order);

    int connection = -1;
    int memory = -1;
    size_t decodedBytes = 0;
    bool hasGivenUp = false;
};
