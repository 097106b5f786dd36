// An H.264 film whose pictures are stored in halves, each with a time of its own, as interlaced cameras do.
// No encoder at hand makes one, so it is written here bit by bit, with blocks that are not compressed.
#pragma once

#include "common/foundations/Files.h"
#include "tests/widgets/media/TestFilm.h"

#include <bit>
#include <initializer_list>
#include <string>

class H264Bits
{
public:
    H264Bits& Put(unsigned value, int count)
    {
        for (int bit = count - 1; bit >= 0; --bit)
            PutBit(value >> bit & 1);
        return *this;
    }
    /// Numbers in the standard's own code, which takes less room for small ones.
    H264Bits& Code(std::initializer_list<unsigned> values)
    {
        for (const unsigned value : values) {
            const int length = static_cast<int>(std::bit_width(value + 1));
            Put(0, length - 1).Put(value + 1, length);
        }
        return *this;
    }
    H264Bits& Fill()
    {
        used = 0;
        return *this;
    }
    H264Bits& PutBytes(size_t count, int value)
    {
        bytes.append(count, static_cast<char>(value));
        return *this;
    }
    std::string End(char kind) { return std::string("\0\0\0\1", 4) + kind + Put(1, 1).bytes; }

private:
    void PutBit(unsigned bit)
    {
        if (used == 0)
            bytes += '\0';
        bytes.back() = static_cast<char>(bytes.back() | bit << (7 - used));
        used = (used + 1) % 8;
    }

    std::string bytes;
    int used = 0; ///< bits of the last byte
};

/// Every third picture comes before the two that are shown ahead of it.
inline int GetInterlacedFrame(int place)
{
    return place == 0 ? 0 : (place - 1) / 3 * 3 + ((place - 1) % 3 == 0 ? 3 : (place - 1) % 3);
}

/// An MP4 at 25 frames a second. `frames`: one more than a multiple of 3, below 128. The pictures show their
/// numbers like those of MakeFilm.
inline bool MakeInterlacedFilm(const std::string& path, int frames)
{
    // The size, room for the order, and then the pictures
    std::string film = H264Bits()
                           .Put(77, 8)
                           .Put(0, 8)
                           .Put(30, 8)
                           .Code({0, 4, 0, 4, 4})
                           .Put(0, 1)
                           .Code({15, 0})
                           .Put(0, 2)
                           .Put(1, 1)
                           .Put(0, 1)
                           .Put(1, 1) // a list of limits follows
                           .Put(0, 8)
                           .Put(1, 1)
                           .Put(1, 1)
                           .Code({0, 0, 10, 10, 1, 4})
                           .End(0x67);
    film +=
        H264Bits().Code({0, 0}).Put(0, 2).Code({0, 0, 0}).Put(0, 3).Code({0, 0, 0}).Put(1, 1).Put(0, 2).End(
            0x68);
    int reference = 0;
    for (int place = 0; place < frames; ++place) {
        const int frame = GetInterlacedFrame(place);
        const bool isNeeded = frame % 3 == 0;
        for (const int half : {0, 1}) {
            const bool isStart = place == 0 && half == 0;
            H264Bits bits;
            bits.Code({0, 7, 0})
                .Put(static_cast<unsigned>(reference), 8)
                .Put(1, 1)
                .Put(static_cast<unsigned>(half), 1);
            if (isStart)
                bits.Code({0});
            bits.Put(static_cast<unsigned>(2 * frame + half), 8)
                .Put(0, isStart    ? 2
                        : isNeeded ? 1
                                   : 0)
                .Code({0, 1});
            for (int digit = 0; digit < filmWidth / 16; ++digit)
                bits.Code({25}).Fill().PutBytes(256, frame >> digit & 1 ? 235 : 16).PutBytes(128, 128);
            film += bits.End(isStart ? 0x65 : isNeeded ? 0x61 : 0x01);
        }
        reference += isNeeded;
    }
    // In the order of the packets, as GetInterlacedFrame
    const std::string place = "(floor(N/2)-1)";
    const std::string frame =
        "if(lt(N,2),0,3*floor(" + place + "/3)+if(mod(" + place + ",3),mod(" + place + ",3),3))";
    const std::string times = "dts=N:pts='4+mod(N,2)+2*" + frame + "'";
    return WriteWholeFile(path + ".h264", film) &&
           std::system(("ffmpeg -nostdin -v error -r 50 -i " + path +
                        ".h264 -c copy -bsf:v \"setts=" + times + "\" -video_track_timescale 50 -y " + path)
                           .c_str()) == 0;
}
