#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct RemoteFileEntry {
    enum Kind { File = 0, Folder = 1, Link = 2 }; ///< a link may lead to a file or a folder

    std::string name;
    int64_t size = 0;
    Kind kind = File;
    int64_t time = 0; ///< of the last change, in seconds since 1970

    bool operator==(const RemoteFileEntry&) const = default;
};

enum class RemoteBrowserStatus {
    Connecting = 0,
    Authorizing = 1,
    Listed = 2,
    Finished = 3,
    Error = 4,
    NotStartedYet = 6,
    NoSuchFolder = 7 ///< with an error text, as for Error
};

/// Lists and deletes the files in an account's folder. GUI thread; the work is done elsewhere, and each
/// change of the status is reported.
class IRemoteBrowser
{
public:
    virtual ~IRemoteBrowser() = default;

    virtual void Refresh() = 0;
    /// Files that stay are named in an Error. A Refresh may follow at once: it lists what is left, and keeps
    /// that error's text.
    virtual void DeleteFiles(std::vector<std::string> names) = 0;
    virtual void Cancel() = 0; ///< a late listing is dropped
    /// By 0 name, 1 size, 2 kind, 3 time; sorting by the same column again turns the direction.
    /// The order also holds for later listings.
    virtual void Sort(int column) = 0;

    virtual RemoteBrowserStatus GetStatus() const = 0;
    virtual std::vector<RemoteFileEntry> GetEntries() const = 0;
    virtual std::string GetErrorText() const = 0;
};
