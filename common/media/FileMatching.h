#pragma once

#include "common/media/FileMatch.h"

#include <string>
#include <vector>

class MediaSearch;
class OrderedMovieList;
struct AddMovieOptions;
struct NewItem;

/// The item is what the file was before it was rendered again.
bool IsFormerOf(const MovieListEntry& item, const AddedFile& file);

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
    /// A missing fingerprint is computed.
    FileMatch ClassifyMovieToAdd(AddedFile file);
    FileMatch ClassifyMovieToAdd(const NewItem& read, const AddMovieOptions& options);
    AddedFile DescribeFile(const NewItem& read, const AddMovieOptions& options) const; ///< for the above
    std::vector<FileMatch::Candidate> DescribeCandidates(const AddedFile& file) const; ///< reads nothing
    bool IsStillTrue(const FileMatch& match) const; ///< the items that the file could be are as they were

private:
    std::vector<MovieListEntry> CollectCandidates(const AddedFile& file) const;
    void ReadContentOf(AddedFile& file) const;
    void Compare(FileMatch& match, std::vector<MovieListEntry> items);

    const OrderedMovieList& playList;
    MediaSearch& search;
};
