/*
 * Checks the questions about files, whole-file reading and writing, folders, path parts and
 * desktop shortcuts. Each test that touches the disk works in a folder of its own and compares
 * what a call reports with what is then found there. Writing has the strictest rule: either the
 * new content is there in full, or the old file stays as it was with no leftover beside it.
 */
#include "common/foundations/Files.h"
#include "tests/support/TestFolder.h"

#include <csignal>
#include <filesystem>
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/stat.h>

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace
{

// Gives the permission bits together with set-user-ID, set-group-ID and sticky. If the path cannot
// be examined, the zeroed structure makes the result 0.
unsigned GetMode(const std::string& path)
{
    struct stat status {
    };
    stat(path.c_str(), &status);
    return status.st_mode & 07777;
}

} // namespace

TEST(Files, QuestionsOpenNothing)
{
    const TestFolder folder;
    const std::string file = folder.Put("file", "12345"), pipe = folder / "pipe";
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    EXPECT_TRUE(FileExists(file));
    EXPECT_TRUE(IsReadable(file));
    EXPECT_FALSE(IsReadable(pipe));
    EXPECT_FALSE(IsReadable(folder.GetPath()));
    // The second argument lets a folder count as readable.
    EXPECT_TRUE(IsReadable(folder.GetPath(), true));
    EXPECT_TRUE(IsReadableDirectory(folder.GetPath()));
    EXPECT_FALSE(IsReadableDirectory(file));
    EXPECT_EQ(GetFileSize(file), 5);
    // A missing file has size 0 like an empty one, so the size does not tell whether a file
    // exists.
    EXPECT_EQ(GetFileSize(folder / "none"), 0);
    EXPECT_FALSE(FileExists(folder / "none"));
    EXPECT_FALSE(ReadWholeFile(pipe));
    EXPECT_FALSE(ReadWholeFile(folder.GetPath()));
}

TEST(Files, AFileIsReplacedWholeAndKeepsItsMode)
{
    const TestFolder folder;
    const std::string path = folder.Put("file", "old"), link = folder / "link";
    ASSERT_EQ(chmod(path.c_str(), 0751), 0);
    std::filesystem::create_symlink("file", link);

    // The zero byte shows that the length counts and not the end of a C string.
    const std::string data = std::string("new\0", 4) + std::string(3'000'000, 'x');
    // Writing through the link must replace the file it points to. Replacing the link's own name
    // would leave a plain file there and the old content in the target.
    EXPECT_TRUE(WriteWholeFile(link, data));
    EXPECT_EQ(ReadWholeFile(path), data);
    EXPECT_EQ(GetMode(path), 0751u);
    EXPECT_TRUE(std::filesystem::is_symlink(link));

    // Unlike the ordinary write, this one does not keep mode 0751 but narrows it to the owner.
    EXPECT_TRUE(WritePrivateFile(path, "secret"));
    EXPECT_EQ(GetMode(path), 0600u);
    EXPECT_EQ(ListDirectory(folder.GetPath()).size(), 2u); // no sibling is left
}

TEST(Files, AFailedWriteLeavesTheOldFile)
{
    const TestFolder folder;
    const std::string path = folder.Put("file", "old");
    // Empty data is refused, so a file cannot be emptied this way.
    EXPECT_FALSE(WriteWholeFile(path, ""));
    EXPECT_FALSE(WriteWholeFile(folder / "none/file", "new"));
    EXPECT_FALSE(WriteWholeFile(folder.GetPath(), "new"));

    // A file that may not grow stands for a full disk.
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // Growing past the limit raises SIGXFSZ, which would end the process. With the signal ignored,
    // the write fails with an error instead.
    const auto previous = std::signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit is lowered. The hard one stays, so the process may raise the limit again
    // afterwards.
    const rlimit little{1000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &little);
    const bool written = WriteWholeFile(path, std::string(5000, 'x'));
    // The limit holds for the whole process, so it is lifted before an expectation may have to
    // write a message.
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, previous);
    EXPECT_FALSE(written);
    EXPECT_EQ(TestFolder::Slurp(path), "old");
    EXPECT_THAT(ListDirectory(folder.GetPath()), ElementsAre(path));
}

TEST(Files, Base64)
{
    const TestFolder folder;
    // The old content is the longer one, so writing over it without cutting it off would leave
    // "new one".
    const std::string from = folder.Put("from", "new"), to = folder.Put("to", "old one");
    EXPECT_EQ(ReadFileAsBase64(from), "bmV3");
    EXPECT_TRUE(WriteBase64File(to, "bmV3"));
    EXPECT_EQ(TestFolder::Slurp(to), "new");
    EXPECT_EQ(ReadFileAsBase64(folder / "none"), "");
}

TEST(Files, Folders)
{
    const TestFolder folder;
    EXPECT_TRUE(MakeDirectories(folder / "a/b/"));
    EXPECT_TRUE(MakeDirectories(folder / "a/b"));
    const std::string file = folder.Put("a/file", "x");
    EXPECT_FALSE(MakeDirectories(file));
    EXPECT_FALSE(MakeDirectories(""));
    EXPECT_THAT(ListDirectory(folder / "a/"), UnorderedElementsAre(folder / "a/b", file));
    EXPECT_THAT(ListDirectory(folder / "none"), ElementsAre());
    // The link leads from a/b back to a, so a/b/loop/b is a/b again.
    std::filesystem::create_directory_symlink("..", folder / "a/b/loop");
    EXPECT_EQ(GetRealPath(folder / "a/b/loop/b"), GetRealPath(folder / "a/b"));
    EXPECT_EQ(GetRealPath(folder / "none"), "");
}

TEST(Files, PartsOfPaths)
{
    // A dot in a folder's name makes no extension, a backslash separates like a slash, and the
    // case of the extension is kept. A path that ends in a slash has an empty name, and its parent
    // is the folder itself.
    struct {
        const char *path, *name, *parent, *extension;
    } cases[] = {{"/media/a.b/shot.MOV", "shot.MOV", "/media/a.b", "MOV"},
                 {"C:\\media\\shot", "shot", "C:\\media", ""},
                 {"/shot.mov", "shot.mov", "/", "mov"},
                 {"shot.", "shot.", "", ""},
                 {"/media/", "", "/media", ""},
                 {"", "", "", ""}};
    for (const auto& [path, name, parent, extension] : cases) {
        EXPECT_EQ(GetFileNameFromPath(path), name) << path;
        EXPECT_EQ(GetParentDirectory(path), parent) << path;
        EXPECT_EQ(GetFileExtension(path), extension) << path;
    }
    EXPECT_EQ(JoinPath("/a", "b"), "/a/b");
    EXPECT_EQ(JoinPath("/a/", "/b"), "/a/b");
    EXPECT_EQ(JoinPath("/", "b"), "/b");
    // If either part is empty the result is empty, not the other part.
    EXPECT_EQ(JoinPath("", "b"), "");
    EXPECT_EQ(JoinPath("/a", ""), "");
}

TEST(Files, ShortcutsOfTheDesktop)
{
    const TestFolder folder;
    const auto resolve = [&](const std::string& lines) {
        return ResolveShortcut(folder.Put("link.desktop", lines)).value_or("none");
    };
    // Escapes are decoded but a plus sign stays, since it is an ordinary character in a path.
    EXPECT_EQ(resolve("[Desktop Entry]\nType=Link\nURL=file:///media/a%20b+c.mov\n"), "/media/a b+c.mov");
    EXPECT_EQ(resolve("[Desktop Entry]\r\nType = Link\r\nURL = /media/a.mov\r\n"), "/media/a.mov");
    EXPECT_EQ(resolve("[Desktop Entry]\nType=Link\nURL=https://example.com/a.mov\n"), "none");
    EXPECT_EQ(resolve("[Desktop Entry]\nType=Application\nURL=file:///a\n"), "none");
    EXPECT_EQ(resolve("[Other]\nType=Link\nURL=file:///a\n"), "none");
    // The same kind of content counts only under a .desktop name.
    EXPECT_FALSE(ResolveShortcut(folder.Put("a.mov", "[Desktop Entry]\nType=Link\nURL=file:///a\n")));
}
