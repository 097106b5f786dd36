#pragma once

#include <map>
#include <string>
#include <string_view>
#include <utility>

/// An address of a file or folder on a server. The texts are as meant, nothing in them is escaped, except the
/// query, which stays as written: a signed link must not change.
///
/// Supported schemes and their default ports: sftp 22, ftp 21, ftps 990, http 80, https 443, fasp and faspex
/// 33001; s3 and ss have none.
struct URL {
    std::string scheme; ///< as written; compared without regard to case
    std::string user, password, host;
    std::string directory; ///< ends with its last "/"
    std::string fileName;
    std::string query; ///< without "?"
    int port = 0;

    URL() = default;
    explicit URL(std::string_view text) { Parse(text); }

    /// scheme://[user[:password]@]host[:port][/path][?query]. Without a user part user and password keep
    /// their values. False without "://", for an empty host and for a port outside 1 to 65535: all but the
    /// scheme is then empty.
    bool Parse(std::string_view text);

    /// The address, every part but the query escaped, the port only when it is not the default; user and
    /// password when asked for and both set.
    std::string ToString(bool credentials = false, bool withQuery = true) const;

    /// scheme://host[:port]/, the port only when the scheme has a default and this is another one. Names a
    /// server among the saved passwords.
    std::string GetServerAddress() const;

    std::string GetPath() const;        ///< directory and file name, not escaped
    std::string GetHostAndPath() const; ///< equal for the same place on one scheme
    bool IsEmpty() const;               ///< host, directory and file name are
    bool IsSupportedScheme() const;

    void SetScheme(std::string_view text);       ///< brings its default port, when it has one
    void SetPort(int value);                     ///< not for 0
    void SetFileName(std::string_view text);     ///< not for "/"
    void SetHostFromText(std::string_view text); ///< drops a leading "ftp://" or "sftp://"

    /// This folder's URL with the name put in, whatever characters it has.
    URL Child(std::string_view name, bool folder) const;

    std::map<std::string, std::string> GetQueryParameters() const; ///< decoded

    /// What follows the last "/" of an address, and its query, both as written.
    static std::pair<std::string, std::string> GetLastPathSegmentAndQuery(std::string_view uri);

    bool operator==(const URL&) const = default;
};
