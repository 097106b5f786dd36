#pragma once

#include "common/foundations/URL.h"

#include <memory>
#include <string>
#include <string_view>

/// Where the media of an item lies and how it is fetched or put there. Each scheme has a class of its own.
///
/// Accounts are shared and changed on the GUI thread only. A transfer takes a Clone when it starts. The
/// address of a shared one never changes, since the search for media may be reading it: the item gets another
/// account.
class FileTransferAccount
{
public:
    virtual ~FileTransferAccount() = default;

    virtual const char* GetTypeName() const = 0; ///< "FTP", "S3", …: as menus and lists show it
    /// The same class with every field, stored or not.
    virtual std::shared_ptr<FileTransferAccount> Clone() const = 0;

    /// Either mark for encrypted media is set: peers learn of the account as an encrypted one.
    bool IsEncrypting() const { return encryptFiles || skipContentCheck; }
    /// The server holds the media as it is, as trackers do; all others hold what participants have put there.
    bool HoldsPlainMedia() const;
    /// The item's hash need not be that of the file there, nor of a copy here: it is a tracker's own film, or
    /// an enciphered one.
    bool MayDifferFromItem() const;
    /// What lies there can be read only with the keys of the session that has uploaded it.
    bool HoldsEncipheredMedia() const { return encryptFiles && !url.IsEmpty() && !HoldsPlainMedia(); }

    // Stored in the archive (AccountArchive.h), without passwords
    std::string name;    ///< the label in menus and lists
    bool resume = false; ///< go on with partial files
    URL url;             ///< empty: the item has no place on the internet
    bool writeLog = false;
    /// The media lies at the URL, and whoever receives the account downloads it unasked.
    bool hostsMedia = false;
    /// The file there may differ from the item's hash byte for byte: nobody is asked about it.
    bool skipContentCheck = false;
    bool requiresTrackerLogin = false; ///< each participant fetches the media with their own log-in
    bool autoDeleteDownload = false;   ///< downloaded files are deleted when the program ends
    bool randomNames = false;          ///< downloaded files get random names
    bool encryptFiles = false;         ///< uploads are enciphered, and downloads stored enciphered

    // Of this run only
    /// A tracker item's address in a session file, until the tracker gives a new one.
    URL savedUrl;
    std::string trackerFieldList; ///< the tracker fields that gave the URL; stored for HTTP accounts
    std::string trackerFileId; ///< the tracker's id of the film at the URL: another one when it is replaced
    std::string cookieLine;    ///< a line of a Netscape cookie file; holds a log-in token
    bool useProxy = false;
    int loginAttempts = 0;

protected:
    FileTransferAccount() = default;
    FileTransferAccount(const FileTransferAccount&) = default;
    FileTransferAccount& operator=(const FileTransferAccount&) = default;
};

/// An empty account of the scheme's class, null for an unknown scheme. Case does not matter.
std::shared_ptr<FileTransferAccount> MakeAccountForScheme(std::string_view scheme);

/// The class of the URL's scheme with the URL; null for a scheme that the program does not know. "http://"
/// gives an empty HTTP account.
std::shared_ptr<FileTransferAccount> CreateAccountForURL(const URL& url);
