#include "common/session/SequenceParts.h"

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

std::vector<int> SequenceParts::GetStartFrames() const
{
    std::vector<int> starts;
    int start = 0;
    for (std::size_t part = 1; part < parts.size(); ++part)
        starts.push_back(start += parts[part - 1].frameCount);
    return starts;
}

std::vector<MovieIndex> SequenceParts::GetMovieIndexes() const
{
    std::vector<MovieIndex> movies;
    for (const Part& part : parts)
        movies.push_back(part.movieIndex);
    return movies;
}
