// Films whose pictures tell the number of the frame, made for a test and gone with it.
#pragma once

#include "tests/support/TestHome.h"
#include "widgets/media/FrameConverter.h"
#include "widgets/media/MovieReader.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

/// Sixteen blocks of 16 pixels in a row, black for 0 and white for 1: the number in binary, lowest digit
/// first.
constexpr int filmWidth = 256;
constexpr int filmHeight = 32;

struct FilmOptions {
    int frames = 300;
    std::string rate = "24";
    std::string encoding = "-c:v libx264 -g 250 -bf 3"; ///< and whatever else stands before the file's name
    std::string filters; ///< after the numbers were painted; with a comma in front
    std::string sound;   ///< further inputs, before the encoding
};

inline bool MakeFilm(const std::string& path, const FilmOptions& options = {})
{
    const std::string number = "geq=lum='if(mod(floor(N/pow(2,floor(X/16))),2),235,16)':cb=128:cr=128";
    const std::string command =
        "ffmpeg -nostdin -v error -f lavfi -i \"color=s=" + std::to_string(filmWidth) + "x" +
        std::to_string(filmHeight) + ":r=" + options.rate + ",format=yuv420p," + number + options.filters +
        "\" " + options.sound + " -frames:v " + std::to_string(options.frames) + " -threads 2 " +
        options.encoding + " -y \"" + path + "\"";
    return std::system(command.c_str()) == 0;
}

/// The number that the picture shows.
inline int ReadNumber(const MediaFrameBuffer& buffer)
{
    const MediaFrameBuffer::Plane& plane = buffer.planes[0];
    if (!plane.data)
        return -1;
    const int pixelSize = BytesPerPixel(buffer.format);
    int number = 0;
    for (int digit = 0; digit < 16; ++digit) {
        int sum = 0; // over a part of the block, for films with noise
        for (int at = 0; at < 64; ++at) {
            const int x = (digit * 16 + 4 + at % 8) * buffer.width / filmWidth;
            const int y = (12 + at / 8) * buffer.height / filmHeight;
            sum += plane.data[y * plane.pitch + x * pixelSize + (pixelSize > 1 ? 1 : 0)];
        }
        if (sum > 127 * 64)
            number |= 1 << digit;
    }
    return number;
}

inline int ReadNumber(const MovieFrame& frame)
{
    if (!frame)
        return -1;
    return ReadNumber(FrameConverter({filmWidth, filmHeight}).Convert(frame.index, frame.picture));
}
