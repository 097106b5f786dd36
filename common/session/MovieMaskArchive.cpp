#include "common/foundations/Text.h"
#include "common/session/MovieMask.h"

#include <boost/archive/text_iarchive.hpp>
#include <boost/archive/text_oarchive.hpp>
#include <boost/serialization/string.hpp>

#include <sstream>

template <class Archive, class... Fields> static void Store(Archive& archive, Fields&... fields)
{
    (void(archive & fields), ...);
}

/// The opening stands in front although it follows from the rest: settings files have it.
template <class Archive> void MovieMask::Serialize(Archive& archive)
{
    Opening opening = GetOpening();
    Store(archive, opening.left, opening.top, opening.bottom, opening.right);
    Store(archive, opening.handleWidth, opening.handleHeight, pixelRatio);
    Store(archive, enabled, moving, movieWidth, movieHeight, alpha, ratioWidth, ratioHeight);
    Store(archive, scaleFactor, centreX, centreY, name, applyToAllMovies, awaitingSavedMask);
}

std::string MovieMask::ToText() const
{
    std::ostringstream stream;
    {
        boost::archive::text_oarchive archive(stream);
        MovieMask copy = *this;
        copy.Serialize(archive);
    }
    return stream.str();
}

MovieMask MovieMask::FromText(std::string_view text)
{
    MovieMask mask;
    try {
        std::istringstream stream{std::string(text)};
        boost::archive::text_iarchive archive(stream);
        mask.Serialize(archive);
        mask.name = ToValidUtf8(mask.name);
        if (mask.pixelRatio != 0 && IsUsableMaskRatio(mask.ratioWidth, mask.ratioHeight))
            return mask;
    } catch (const std::exception&) { // no mask was saved yet, or the file is damaged
    }
    mask = MovieMask();
    mask.SetRatio(2.4f, 1);
    mask.AlignCentre();
    mask.SetName("2.40");
    return mask;
}
