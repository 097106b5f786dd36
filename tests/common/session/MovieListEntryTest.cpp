#include "common/session/MovieListEntry.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/session/IMediaProbe.h"
#include "common/transfer/FTPAccount.h"
#include "common/transfer/IDataStream.h"
#include "tests/support/StoredItem.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace
{

MovieListEntry Named(const std::string& fileName)
{
    MovieListEntry entry;
    entry.fileName = fileName;
    return entry;
}

struct Stream : IDataStream {
    unsigned AddFile(const std::string&, bool) override { return 0; }
    void SetTotalBytes(uint64_t) override {}
    void Start() override {}
    void Cancel() override {}
    void Pause() override {}
    void Resume() override {}
    const std::shared_ptr<FileTransferAccount>& GetAccount() const override { return account; }
    DataStreamStatus GetStatus(unsigned file) const override
    {
        return file == 1 ? status : DataStreamStatus::Finished;
    }
    std::string GetStatusText() const override { return {}; }
    void SetStatus(unsigned, DataStreamStatus value) override { status = value; }
    bool IsSend() const override { return false; }
    bool IsFinished() const override { return false; }
    bool IsWatermarking() const override { return false; }
    bool IsOverwriting() const override { return false; }
    unsigned GetFileCount() const override { return 2; }
    std::string GetFileName(unsigned) const override { return {}; }
    std::string GetLocalPath(unsigned) const override { return {}; }
    std::string GetRemotePath(unsigned) const override { return {}; }
    uint64_t GetTransferredBytes() const override { return 0; }
    uint64_t GetTotalBytes() const override { return 0; }
    uint64_t GetTransferredBytes(unsigned) const override { return done; }
    uint64_t GetTotalBytes(unsigned) const override { return total; }
    int GetElapsedSeconds() const override { return elapsed; }
    std::string GetErrorText() const override { return error; }
    void SetErrorText(const std::string& text) override { error = text; }
    std::string GetReceivedSha1() const override { return {}; }

    DataStreamStatus status = DataStreamStatus::Transferring;
    uint64_t done = 0, total = 0;
    int elapsed = 0;
    std::string error;
    std::shared_ptr<FileTransferAccount> account;
};

class Transfer : public testing::Test
{
protected:
    Transfer()
    {
        entry.transferStream = stream;
        entry.transferFileIndex = 1;
    }
    std::string Progress(uint64_t done, uint64_t total, int elapsed)
    {
        stream->done = done;
        stream->total = total;
        stream->elapsed = elapsed;
        return entry.GetTransferStatusText();
    }

    std::shared_ptr<Stream> stream = std::make_shared<Stream>();
    MovieListEntry entry;
};

struct MockProbe : IMediaProbe {
    MOCK_METHOD(bool, Probe, (const std::string&, MovieListEntry&), (override));
};

} // namespace

TEST(MovieListEntry, NewOnesGetSerialsThatCopiesKeep)
{
    const MovieListEntry first, second, copy(first);
    EXPECT_EQ(first.registrationSerial + 1, second.registrationSerial);
    EXPECT_EQ(first.registrationSerial, copy.registrationSerial);
    EXPECT_EQ(first.transferAccount, copy.transferAccount);
    EXPECT_TRUE(first.transferAccount->url.IsEmpty());
    EXPECT_TRUE(first.movieMask.Copy().awaitingSavedMask);
}

TEST(MovieListEntry, ShowsNames)
{
    const struct {
        const char *fileName, *displayName, *withoutExtension;
        bool isRefFile;
    } cases[] = {{"shot.ref", "shot", "shot", true},
                 {"a.ref.ref", "a", "a", true},
                 {"cut.ref1F,2E.ref", "cut", "cut", true},
                 {"ref", "ref", "ref", false},
                 {"x.REF", "x.REF", "x.REF", false},
                 {"clip.final.mov", "clip.final.mov", "clip.final", false},
                 {"image.jpeg", "image.jpeg", "image", false},
                 {"picture.JPG", "picture.JPG", "picture.JPG", false},
                 {"notes.txt", "notes.txt", "notes.txt", false}};
    for (const auto& test : cases) {
        const MovieListEntry entry = Named(test.fileName);
        EXPECT_EQ(test.displayName, entry.GetDisplayName());
        EXPECT_EQ(test.withoutExtension, entry.GetNameWithoutMediaExtension());
        EXPECT_EQ(test.isRefFile, entry.IsRefFile());
    }
}

TEST(MovieListEntry, KnowsItsKind)
{
    std::string encrypted, movies, sequences, packages;
    for (int kind = 0; kind <= 11; ++kind) {
        MovieListEntry entry = Named("a.mov");
        entry.fullPathFileName = "/media/a.mov";
        entry.mediaKind = static_cast<MediaKind>(kind);
        const std::string text = std::to_string(kind) + " ";
        encrypted += entry.IsEncryptedKind() ? text : "";
        movies += entry.IsMovie() ? text : "";
        sequences += entry.IsMovieOrSequence() ? text : "";
        packages += entry.IsMovieFileForPackage() ? text : "";
    }
    EXPECT_EQ("3 5 8 10 ", encrypted);
    EXPECT_EQ("7 8 ", movies);
    EXPECT_EQ("7 8 11 ", sequences);
    EXPECT_EQ("7 8 11 ", packages);
}

TEST(MovieListEntry, KnowsWhetherItsMediaIsOnTheInternet)
{
    const std::map<std::string, bool> cases = {{"", false},
                                               {"https://host/film/7", true},
                                               {"https://host/shot.0001.EXR", true},
                                               {"https://host/shot.mp4", false}}; // made of its frames
    for (const auto& [address, isThere] : cases)
        for (URL FileTransferAccount::*const place :
             {&FileTransferAccount::url, &FileTransferAccount::savedUrl}) { // saved by an older program
            MovieListEntry item;
            item.SetFullPath("/frames/shot.0001.exr");
            (*item.transferAccount).*place = URL(address);
            EXPECT_EQ(item.HasURL(), isThere) << address;
        }
}

TEST(MovieListEntry, TakesTheFingerprintOfItsFile)
{
    // Made with Python's hashlib from the same files.
    const struct {
        int64_t size;
        const char* hash;
    } cases[] = {{10, "24de49d026ce3b4e62fe4f83805c62890935b82c"},
                 {2048, "c8281fbc31238ed621edb7c1db8e963d03e977ca"},
                 {2049, "8929ed6609276d2942b1e7059df32e6b24147c5f"},
                 {5000000000, "2d0aba01a09e700e76a0e34b0879f563d5c47c8f"}};
    const std::string path = JoinPath(GetTempDirectory(), "fingerprint");
    for (const auto& test : cases) {
        std::ofstream(path, std::ios::binary) << "head";
        std::filesystem::resize_file(path, test.size - 4);
        std::ofstream(path, std::ios::binary | std::ios::app) << "tail";
        MovieListEntry entry;
        entry.SetFullPath(path);
        entry.ComputeHash();
        EXPECT_EQ(test.hash, entry.hash) << test.size;
        EXPECT_EQ(entry.hash, entry.copy.hash);
        std::filesystem::remove(path);
    }
    DeleteTempDirectory();
}

TEST(MovieListEntry, KeepsItsFirstSequenceCrc)
{
    MovieListEntry entry;
    entry.UpdateSequenceCrc();
    EXPECT_EQ("", entry.sequenceCrc);
    entry.hash = "123456789";
    entry.UpdateSequenceCrc();
    entry.hash = "other";
    entry.UpdateSequenceCrc();
    EXPECT_EQ("E3069283", entry.sequenceCrc);
}

TEST(MovieListEntry, IsProbedOnce)
{
    const std::string path = JoinPath(GetTempDirectory(), "a.mov");
    std::ofstream(path) << "film";
    MovieListEntry entry = Named("../a.mov");
    entry.hash = "12";
    entry.movieIndex = 3;
    testing::StrictMock<MockProbe> probe;
    MediaInfo info;
    EXPECT_FALSE(entry.GetMediaInfo(probe, "", info));
    EXPECT_FALSE(entry.GetMediaInfo(probe, GetTempDirectory(), info));
    EXPECT_FALSE(entry.GetMediaInfo(probe, path + ".missing", info));

    EXPECT_CALL(probe, Probe(path, testing::_))
        .WillOnce(testing::Return(false))
        .WillOnce([](const std::string&, MovieListEntry& item) {
            EXPECT_EQ(GetTempDirectory(), GetParentDirectory(item.thumbnailPath));
            item.mediaKind = MediaKind_Movie;
            item.width = 1920;
            item.totalFrames = 100;
            return true;
        });
    EXPECT_FALSE(entry.GetMediaInfo(probe, path, info));
    EXPECT_TRUE(entry.GetMediaInfo(probe, path, info));
    DeleteTempDirectory();
    info = {};
    EXPECT_TRUE(entry.GetMediaInfo(probe, path, info)) << "known, though the file is gone";
    EXPECT_EQ(1920, info.width);
    EXPECT_EQ(100, info.frameCount);
}

TEST(MovieListEntry, NewVersionsThatBeginAlikeHaveThumbnailsOfTheirOwn)
{
    const std::string name = std::string(200, 'c') + ".0001.png", path = JoinPath(GetTempDirectory(), name);
    std::ofstream(path) << "black";
    MovieListEntry versions[] = {Named(name), Named(name)};
    testing::NiceMock<MockProbe> probe;
    MediaInfo info;
    for (MovieListEntry& version : versions) {
        version.hash = std::string(40, '1');
        version.GetMediaInfo(probe, path, info);
        EXPECT_TRUE(std::ofstream(version.thumbnailPath).is_open()) << "a long name";
    }
    DeleteTempDirectory();
    EXPECT_NE(versions[0].thumbnailPath, versions[1].thumbnailPath);
}

TEST(MovieListEntry, ProbesPathsOfUpTo254Characters)
{
    std::string folder = GetTempDirectory() + "/";
    folder += std::string(230 - folder.size(), 'd');
    ASSERT_TRUE(MakeDirectories(folder));
    for (const size_t length : {254, 255}) {
        std::string path = folder + "/";
        while (ToCharacters(path).size() < length)
            path += "ф";
        std::ofstream(path) << "film";
        testing::NiceMock<MockProbe> probe;
        EXPECT_CALL(probe, Probe).Times(length == 254 ? 1 : 0);
        MediaInfo info;
        Named("f").GetMediaInfo(probe, path, info);
        testing::Mock::VerifyAndClearExpectations(&probe);

        EXPECT_CALL(probe, Probe).Times(1);
        Named("f.ref").GetMediaInfo(probe, path, info);
    }
    DeleteTempDirectory();
}

TEST(MovieListEntry, ClampsItsPlayRange)
{
    MovieListEntry entry;
    entry.totalFrames = 50;
    entry.inFrame = 10;
    entry.outFrame = 99;
    entry.ClampPlayRange();
    EXPECT_EQ(10, entry.GetFirstPlayFrame());
    EXPECT_EQ(49, entry.GetLastPlayFrame());
    entry.playOnlyRange = false;
    EXPECT_EQ(0, entry.GetFirstPlayFrame());
    entry.totalFrames = 0;
    EXPECT_EQ(-1, entry.GetLastPlayFrame());
    EXPECT_EQ("", entry.GetDurationText());
}

TEST_F(Transfer, SaysItsStatus)
{
    const char* const texts[] = {"Encrypting files.",
                                 "Connecting to Server…",
                                 "Logging in…",
                                 "0.00 at 0 KB/sec",
                                 "Complete.",
                                 "Cancelled.",
                                 "Unauthorized.",
                                 "Error.",
                                 "Waiting…",
                                 "Connecting to Server…",
                                 "Paused.",
                                 "Authorizing with SafeStream.",
                                 "Setting up transfer to SafeStream.",
                                 "Transferring to SafeStream.",
                                 "In Progress...",
                                 ""};
    for (int status = 0; status <= 15; ++status) {
        stream->status = static_cast<DataStreamStatus>(status);
        EXPECT_EQ(texts[status], entry.GetTransferStatusText());
    }
    stream->status = DataStreamStatus::Error;
    stream->error = "The connection was lost";
    EXPECT_EQ("The connection was lost.", entry.GetTransferStatusText());
    EXPECT_EQ("", MovieListEntry().GetTransferStatusText());
}

TEST_F(Transfer, SaysItsProgress)
{
    constexpr uint64_t KB = 1024, MB = 1024 * KB, GB = 1024 * MB;
    EXPECT_EQ("512.00 at 256.00 KB/sec", Progress(512 * KB, 0, 2));
    EXPECT_EQ("10.00 of 20.00 MB (9.50 MB/sec) - 1 seconds remaining", Progress(10 * MB, 20 * MB, 3));
    EXPECT_EQ("10.00 at 0 KB/sec", Progress(10 * MB, 20 * MB, 4));

    entry.lastSampleSeconds = 0;
    EXPECT_EQ("0.50 of 4.00 GB (512.00 KB/sec) - 2 hours remaining", Progress(GB / 2, 4 * GB, 1024));
    entry.lastSampleSeconds = 0;
    EXPECT_EQ("100.00 of 200.00 KB (1.00 KB/sec) - 2 minutes remaining", Progress(100 * KB, 200 * KB, 100));
}
