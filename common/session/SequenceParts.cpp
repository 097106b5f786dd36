#include "common/session/SequenceParts.h"

#include <algorithm>
#include <iterator>

std::pair<MovieIndex, int> SequenceParts::SequenceFrameToMovieFrame(int sequenceFrame) const
{
    int frame = sequenceFrame;
    if (frame >= 0)
        for (const Part& part : parts) {
            if (frame < part.frameCount)
                return {part.movieIndex, frame + part.inHandle};
            frame -= part.frameCount;
        }
    return {MovieIndex_Invalid, -1};
}

int SequenceParts::MovieFrameToSequenceFrame(MovieIndex movieIndex, int frame) const
{
    int start = 0;
    for (const Part& part : parts) {
        if (part.movieIndex == movieIndex)
            return start + frame - part.inHandle;
        start += part.frameCount;
    }
    return -1;
}

int SequenceParts::FindFrameAgain(const SequenceParts& before, int frame) const
{
    const auto [film, filmFrame] = before.SequenceFrameToMovieFrame(frame);
    if (film == MovieIndex_Invalid || parts.empty())
        return frame;
    const auto has = [](const SequenceParts& sequence, MovieIndex movie) {
        return std::ranges::count(sequence.parts, movie, &Part::movieIndex) > 0;
    };
    const std::vector<int> starts = before.GetStartFrames();
    const auto place = std::ranges::upper_bound(starts, frame) - starts.begin();
    const bool isExchanged =
        !has(*this, film) && place < std::ssize(parts) && !has(before, parts[place].movieIndex);
    const MovieIndex wanted = isExchanged ? parts[place].movieIndex : film;
    int start = 0;
    for (const Part& part : parts) {
        if (part.movieIndex == wanted)
            return start + std::clamp(filmFrame - part.inHandle, 0, std::max(part.frameCount - 1, 0));
        start += part.frameCount;
    }
    return place == 0 ? 0 : starts[place - 1]; // where the removed film began
}

std::vector<int> SequenceParts::GetStartFrames() const
{
    std::vector<int> starts;
    int start = 0;
    for (std::size_t part = 1; part < parts.size(); ++part)
        starts.push_back(start += parts[part - 1].frameCount);
    return starts;
}

int SequenceParts::GetLastFrame() const
{
    int last = -1;
    for (const Part& part : parts)
        last += part.frameCount;
    return last;
}

std::vector<MovieIndex> SequenceParts::GetMovieIndexes() const
{
    std::vector<MovieIndex> movies;
    for (const Part& part : parts)
        movies.push_back(part.movieIndex);
    return movies;
}
