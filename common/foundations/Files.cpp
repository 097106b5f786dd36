/*
 * Answers questions about paths, reads and writes whole files, and takes path names apart. The
 * questions go through stat, which follows links, so a link counts as what it points to.
 * WriteWholeFile and WritePrivateFile share Replace, which leaves the old content in place when
 * writing fails. Errors show only in the result: false, 0, no value, or an empty string or list.
 */
#include "common/foundations/Files.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/FileReader.h"
#include "common/foundations/FileReplacement.h"
#include "common/foundations/Text.h"

#include <cerrno>
#include <climits>
#include <cstdlib>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <memory>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

// AT_EACCESS checks the effective user, by whose rights files are opened, and not the real one.
bool MayAccess(const std::string& path, int rights)
{
    return faccessat(AT_FDCWD, path.c_str(), rights, AT_EACCESS) == 0;
}

bool Replace(const std::string& path, std::string_view data, unsigned mode)
{
    // Refused before anything is touched, so the old file keeps its content.
    if (data.empty())
        return false;
    FileReplacement replacement(path, mode);
    return replacement.Write(data) && replacement.Finish();
}

/// The position after the last separator.
size_t FindFileName(std::string_view path)
{
    const size_t separator = path.find_last_of("/\\");
    return separator == std::string_view::npos ? 0 : separator + 1;
}

} // namespace

bool FileExists(const std::string& path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0;
}

bool IsReadable(const std::string& path, bool directoriesAllowed)
{
    struct stat status;
    if (stat(path.c_str(), &status) != 0)
        return false;
    return (S_ISREG(status.st_mode) && MayAccess(path, R_OK)) ||
           (directoriesAllowed && IsReadableDirectory(path));
}

bool IsReadableDirectory(const std::string& path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && MayAccess(path, R_OK | X_OK);
}

// 0 also stands for a missing file or a directory; it does not tell them from an empty file.
int64_t GetFileSize(const std::string& path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode) ? status.st_size : 0;
}

// An empty file gives an empty string, an unreadable one no value. What was read before an error
// is dropped.
std::optional<std::string> ReadWholeFile(const std::string& path)
{
    FileReader reader(path);
    if (!reader.IsOpen())
        return std::nullopt;
    std::string content;
    // Only saves reallocations: the loop reads to the end even if the file has grown since it was
    // opened.
    content.reserve(static_cast<size_t>(reader.GetSize()));
    for (std::string_view piece; !(piece = reader.Read()).empty();)
        content += piece;
    if (reader.HasFailed())
        return std::nullopt;
    return content;
}

bool WriteWholeFile(const std::string& path, std::string_view data)
{
    return Replace(path, data, 0666);
}

bool WritePrivateFile(const std::string& path, std::string_view data)
{
    return Replace(path, data, 0600);
}

std::string ReadFileAsBase64(const std::string& path)
{
    return Base64Encode(ReadWholeFile(path).value_or(""));
}

bool WriteBase64File(const std::string& path, std::string_view base64)
{
    const std::string data = Base64Decode(base64);
    std::ofstream file(path, std::ios::binary);
    file << data;
    // Closing writes out what is still buffered, so only afterwards does the stream's state cover
    // all of the data.
    file.close();
    return file && !data.empty();
}

bool MakeDirectories(const std::string& path)
{
    std::error_code error;
    std::filesystem::create_directories(path, error);
    // create_directories gives false for a folder that was there before, so the answer comes from
    // looking at the path afterwards.
    return std::filesystem::is_directory(path, error);
}

std::vector<std::string> ListDirectory(const std::string& path)
{
    std::vector<std::string> paths;
    const std::unique_ptr<DIR, int (*)(DIR*)> directory(opendir(path.c_str()), closedir);
    if (!directory)
        return paths;
    errno = 0;
    while (const dirent* entry = readdir(directory.get())) {
        const std::string name = entry->d_name;
        if (name != "." && name != "..")
            paths.push_back(JoinPath(path, name));
        // readdir gives null both at the end and on an error, and only errno tells which. It has
        // to be cleared before each call, as the work on the entry may have set it.
        errno = 0;
    }
    // A list broken off halfway would look complete, so none of it is given.
    if (errno != 0)
        paths.clear();
    return paths;
}

std::string GetRealPath(const std::string& path)
{
    // With a null buffer realpath allocates its result with malloc, hence free. A path that does
    // not exist gives an empty string.
    const std::unique_ptr<char, void (*)(void*)> resolved(realpath(path.c_str(), nullptr), std::free);
    return resolved ? resolved.get() : "";
}

std::string GetFileNameFromPath(std::string_view path)
{
    return std::string(path.substr(FindFileName(path)));
}

std::string GetParentDirectory(std::string_view path)
{
    const size_t name = FindFileName(path);
    // In "/a/b" the name starts at 3, which gives "/a". In "/a" it starts at 1, and cutting off
    // the separator would leave nothing of the root. A bare name gives an empty string.
    return name == 1 ? "/" : std::string(path.substr(0, name == 0 ? 0 : name - 1));
}

std::string GetFileExtension(std::string_view path)
{
    // Folders are removed first, so that their dots don't count: "a.b/c" has no extension,
    // "x.tar.gz" has "gz" and ".profile" has "profile".
    path.remove_prefix(FindFileName(path));
    const size_t dot = path.rfind('.');
    return dot == std::string_view::npos ? "" : std::string(path.substr(dot + 1));
}

std::string JoinPath(std::string_view folder, std::string_view name)
{
    if (folder.empty() || name.empty())
        return "";
    // For a folder of nothing but slashes the search gives npos, and npos + 1 is 0: "/" and "a"
    // make "/a", while "a//" and "/b" make "a/b".
    std::string path(folder.substr(0, folder.find_last_not_of('/') + 1));
    path += '/';
    return path.append(name.substr(std::min(name.find_first_not_of('/'), name.size())));
}

std::optional<std::string> ResolveShortcut(const std::string& path)
{
    constexpr int64_t largestEntry = 1 << 20;
    // The size is checked first, so that a huge file with this extension is not read into memory.
    if (StringToLower(GetFileExtension(path)) != "desktop" || GetFileSize(path) > largestEntry)
        return std::nullopt;
    bool isLink = false, inEntry = false;
    std::string address;
    for (const std::string& line : SplitString(ReadWholeFile(path).value_or(""), '\n')) {
        const size_t equals = line.find('=');
        const std::string key = TrimWhiteSpace(std::string_view(line).substr(0, equals));
        const std::string value = equals == std::string::npos ? "" : TrimWhiteSpace(line.substr(equals + 1));
        // Keys count only inside the [Desktop Entry] group; when one is repeated, the last value
        // stands.
        if (key.starts_with('['))
            inEntry = key == "[Desktop Entry]";
        else if (inEntry && key == "Type")
            isLink = value == "Link";
        else if (inEntry && key == "URL")
            address = value;
    }
    if (!isLink)
        return std::nullopt;
    if (address.starts_with('/'))
        return address;
    for (std::string_view local : {"file:///", "file://localhost/"})
        if (StringToLower(address.substr(0, local.size())) == local)
            return DecodePercent(std::string_view(address).substr(local.size() - 1));
    return std::nullopt;
}
