/*
 * Takes addresses apart into URL and puts them together again. ParseParts cuts piece after piece
 * from the front of the text and decodes each one, apart from the query, so the fields hold plain
 * text; ToString and the methods for server names escape it again. The table of schemes supplies
 * default ports in both directions: filled in when reading, left out when writing.
 */
#include "common/foundations/URL.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Text.h"

#include <algorithm>
#include <array>
#include <cctype>

namespace
{

struct Scheme {
    std::string_view name;
    int port; ///< 0: none by default
};

constexpr std::array<Scheme, 9> schemes = {{{"sftp", 22},
                                            {"ftp", 21},
                                            {"ftps", 990},
                                            {"http", 80},
                                            {"https", 443},
                                            {"fasp", 33001},
                                            {"faspex", 33001},
                                            {"s3", 0},
                                            {"ss", 0}}};

// Null for an unknown scheme; otherwise a pointer into the constant table, which the caller need
// not free.
const Scheme* FindScheme(std::string_view text)
{
    const std::string name = StringToLower(text);
    const auto* found = std::find_if(schemes.begin(), schemes.end(),
                                     [&](const Scheme& scheme) { return scheme.name == name; });
    return found == schemes.end() ? nullptr : found;
}

int GetDefaultPort(std::string_view scheme)
{
    const Scheme* known = FindScheme(scheme);
    return known ? known->port : 0;
}

std::string EncodeHost(std::string_view host)
{
    // The colons of an IPv6 address would read as the start of a port, so such a host goes into
    // brackets, as ParseServer expects it.
    const bool isAddress6 = host.find(':') != std::string_view::npos;
    return isAddress6 ? "[" + std::string(host) + "]" : UrlEncodePiece(host);
}

/// Takes the text up to `end`, or all of it, away from the front.
std::string_view TakeFront(std::string_view& text, size_t end)
{
    const std::string_view front = text.substr(0, end);
    // Goes by the length of the piece and not by `end`, which may be npos when nothing was found.
    text.remove_prefix(front.size());
    return front;
}

/// host[:port], an IPv6 host in brackets. False when it is neither.
bool ParseServer(std::string_view text, std::string& host, int& port)
{
    size_t end = text.find(':');
    if (text.starts_with('[')) {
        const size_t bracket = text.find(']');
        if (bracket == std::string_view::npos)
            return false;
        host = text.substr(1, bracket - 1);
        // The colons inside the brackets belong to the address, so the search for the port resumes
        // behind them: "[::1]:2121" gives the host "::1" and an end of 5, where the colon stands.
        end = bracket + 1;
    } else {
        host = DecodePercent(text.substr(0, end));
    }
    if (host.empty())
        return false;
    // Also true for npos. Without a port, or with nothing after the colon, the scheme's default
    // stays in place.
    if (end >= text.size())
        return true;
    if (text[end] != ':')
        return false;
    const std::string_view digits = text.substr(end + 1);
    if (digits.empty())
        return true;
    port = ParseInt(digits);
    // The digits are checked on their own, so a sign or trailing letters are refused whatever
    // number was read. A refused port has already been stored, but Parse throws it away.
    return digits.find_first_not_of("0123456789") == std::string_view::npos && port >= 1 && port <= 65535;
}

/// Fills in what the text has; false when it is no address.
bool ParseParts(std::string_view text, URL& url)
{
    const size_t colon = text.find(':');
    const std::string_view name = text.substr(0, colon);
    // Taken as unsigned, since std::isalnum is undefined for negative characters.
    const bool isScheme = std::all_of(name.begin(), name.end(), [](unsigned char character) {
        return std::isalnum(character) || character == '+' || character == '-' || character == '.';
    });
    if (colon == std::string_view::npos || !isScheme)
        return false;
    // Set before the rest is checked, so that Parse can keep the scheme of a text that fails, and
    // before the server is read, so that a port in the text replaces the default.
    url.SetScheme(name);
    text.remove_prefix(colon);
    if (!text.starts_with("://"))
        return false;
    text.remove_prefix(3);

    const size_t at = text.substr(0, text.find_first_of("/?")).rfind('@');
    if (at != std::string_view::npos) {
        const std::string_view login = TakeFront(text, at);
        text.remove_prefix(1);
        // Without a colon the whole login is the user and the password becomes empty; the bounds
        // keep substr from throwing.
        const size_t separator = std::min(login.find(':'), login.size());
        url.user = DecodePercent(login.substr(0, separator));
        url.password = DecodePercent(login.substr(std::min(separator + 1, login.size())));
    }
    // Cut off only after the login is taken, so a "#" in a password survives.
    text = text.substr(0, text.find('#'));
    if (!ParseServer(TakeFront(text, text.find_first_of("/?")), url.host, url.port))
        return false;
    // Split first and decoded afterwards, so an escaped slash in a name does not start a new
    // folder. "/a/b.mov" becomes "/a/" and "b.mov".
    const std::string_view path = TakeFront(text, text.find('?'));
    const size_t fileBegin = path.rfind('/') + 1; // 0 when there is none
    url.directory = DecodePercent(path.substr(0, fileBegin));
    url.fileName = DecodePercent(path.substr(fileBegin));
    if (!text.empty())
        url.query = text.substr(1);
    return true;
}

} // namespace

bool URL::Parse(std::string_view text)
{
    // Collected in a fresh object, so no path, query or port of the old address remains. This
    // object changes only at the end, which also allows a text that points into its own fields.
    URL parsed;
    parsed.user = user;
    parsed.password = password;
    const bool valid = ParseParts(text, parsed);
    if (!valid) {
        // Drops whatever was read before the failure, the login included; SetScheme brings back
        // the default port.
        URL rest;
        rest.SetScheme(parsed.scheme);
        parsed = std::move(rest);
    }
    *this = std::move(parsed);
    return valid;
}

std::string URL::ToString(bool credentials, bool withQuery) const
{
    std::string text = scheme + "://";
    if (credentials && !user.empty() && !password.empty())
        text += UrlEncodePiece(user) + ":" + UrlEncodePiece(password) + "@";
    text += EncodeHost(host);
    if (port != 0 && port != GetDefaultPort(scheme))
        text += ":" + std::to_string(port);
    if (!directory.empty() || !fileName.empty()) {
        // Exactly one slash is put before the directory and one before the file name when they are
        // missing: "/a" and "b" give "/a/b", and an empty directory gives "/b".
        text += directory.starts_with('/') ? "" : "/";
        text += UrlEncode(directory);
        text += text.ends_with('/') ? "" : "/";
        text += UrlEncodePiece(fileName);
    }
    if (withQuery && !query.empty())
        text += "?" + query;
    return text;
}

std::string URL::GetServerAddress() const
{
    if (host.empty())
        return scheme + "://";
    const int usual = GetDefaultPort(scheme);
    // For a scheme without a default the port is left out here, while ToString writes it.
    const std::string other = usual != 0 && port != 0 && port != usual ? ":" + std::to_string(port) : "";
    return scheme + "://" + EncodeHost(host) + other + "/";
}

std::string URL::GetPath() const
{
    return directory + (directory.ends_with('/') ? "" : "/") + fileName;
}

std::string URL::GetHostAndPath() const
{
    const std::string path = GetPath();
    // Only the host is put in lower case; the case of a path may matter to the server.
    return EncodeHost(StringToLower(host)) + (path.starts_with('/') ? "" : "/") + path;
}

bool URL::IsEmpty() const
{
    return host.empty() && directory.empty() && fileName.empty();
}

bool URL::IsSupportedScheme() const
{
    return FindScheme(scheme) != nullptr;
}

void URL::SetScheme(std::string_view text)
{
    scheme = text;
    if (const int usual = GetDefaultPort(text))
        port = usual;
}

/// Whatever was typed, the address can be read again.
void URL::SetPort(int value)
{
    if (value >= 1 && value <= 65535)
        port = value;
}

void URL::SetFileName(std::string_view text)
{
    if (text != "/")
        fileName = text;
}

void URL::SetHostFromText(std::string_view text)
{
    // The prefix is recognized in any case, and just one is removed.
    for (std::string_view prefix : {"ftp://", "sftp://"})
        if (StringToLower(text.substr(0, prefix.size())) == prefix) {
            text.remove_prefix(prefix.size());
            break;
        }
    host = text;
}

URL URL::Child(std::string_view name, bool folder) const
{
    URL child = *this;
    child.query.clear(); // belongs to this folder's own address
    // What was the file name becomes a folder: below "/a/" and "b", the name "c" gives "/a/b/" and
    // "c", or "/a/b/c/" and no file name for a folder. The name is not parsed, so a "?" or "#" in
    // it stays part of it.
    child.directory = GetPath();
    if (!child.directory.ends_with('/'))
        child.directory += '/';
    child.fileName.clear();
    if (folder)
        child.directory.append(name).append("/");
    else
        child.fileName = name;
    return child;
}

std::map<std::string, std::string> URL::GetQueryParameters() const
{
    std::map<std::string, std::string> parameters;
    // Split before decoding, so an escaped "&" or "=" stays within its value. Pairs without "="
    // are skipped, and a repeated name keeps the value assigned last.
    for (const std::string& pair : SplitString(query, '&')) {
        const size_t equals = pair.find('=');
        if (equals != std::string::npos)
            parameters[UrlDecode(pair.substr(0, equals))] = UrlDecode(pair.substr(equals + 1));
    }
    return parameters;
}

std::pair<std::string, std::string> URL::GetLastPathSegmentAndQuery(std::string_view uri)
{
    const std::string_view path = TakeFront(uri, uri.find('?'));
    if (!uri.empty())
        uri.remove_prefix(1);
    return {std::string(path.substr(path.rfind('/') + 1)), std::string(uri)};
}
