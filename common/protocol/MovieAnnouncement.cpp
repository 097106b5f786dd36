#include "common/protocol/MovieAnnouncement.h"

RegistrationResult MovieAnnouncement::AddTo(OrderedMovieList& playList) const
{
    RegistrationResult registered;
    if (own)
        registered = playList.RegisterPendingMovies(records);
    if (own && !replayed)
        return registered;

    // Own items of an earlier visit are new to this one. A name that could lead out of the folder for
    // downloads has not become one.
    std::vector<NewMovieRecord> others;
    for (const NewMovieRecord& record : records)
        if (!record.fileName.empty() && !(own && playList.IsMovieIndexValid(record.movieIndex)))
            others.push_back(record);
    playList.AddRemoteMovies(others);
    return registered;
}
