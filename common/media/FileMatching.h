#pragma once

#include "common/media/FileMatch.h"

#include <string>
#include <vector>

class MediaSearch;
class OrderedMovieList;

/// Finds out what a file that is being added means for the session, which stays as it is
/// (MediaLocator::TakeMatch). Any thread.
class FileMatching
{
public:
    FileMatching(const OrderedMovieList& playList, MediaSearch& search) : playList(playList), search(search)
    {
    }

    /// The items with that fingerprint, which versions of a shot may share. First comes the one whose file
    /// lies, here or where the others have it, in folders named most like those of the path.
    std::vector<MovieListEntry> CollectAlikeItems(const std::string& hash, const std::string& path) const;
    /// Reads the file and those of the items that it could be, whole ones too; the GUI thread waits for that.
    FileMatch ClassifyMovieToAdd(AddedFile file);
    void ReadContentOf(AddedFile& file) const; ///< as far as it is not known, unless its place tells the item
    std::vector<FileMatch::Candidate> DescribeCandidates(const AddedFile& file) const; ///< reads nothing
    bool IsStillTrue(const FileMatch& match) const; ///< the items that the file could be are as they were

private:
    std::vector<MovieListEntry> CollectCandidates(const AddedFile& file) const;
    void Compare(FileMatch& match, std::vector<MovieListEntry> items);

    const OrderedMovieList& playList;
    MediaSearch& search;
};
