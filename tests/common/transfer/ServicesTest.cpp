#include "common/foundations/Text.h"
#include "common/transfer/AccountArchive.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/FASPEXAddressBook.h"
#include "common/transfer/S3Account.h"
#include "common/transfer/SafeStreamAccount.h"
#include "tests/common/transfer/TransferFixture.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace
{

class Service : public TransferFixture
{
protected:
    Service()
    {
        home.Put("here/film.mov", film);
        home.Put("here/second é.mov", "second");
        settings.watermarkConfig = R"([{"content": "For CUSTOMTEXT only"}])";
        settings.watermarkText = R"("A" \ B)";
    }

    std::shared_ptr<S3Account> MakeS3(const std::string& region)
    {
        const auto account = std::make_shared<S3Account>();
        account->url = URL("s3://localhost:" + services["port"] + "/my%20films/a+b%20é~(1).mov");
        account->bucket = "films";
        account->keyId = "KEYID";
        account->secretAccessKey = "s3/secret+key";
        account->region = region;
        return account;
    }
    static std::shared_ptr<FASPAccount> MakeAspera()
    {
        return std::static_pointer_cast<FASPAccount>(CreateAccountForURL(URL("fasp://anna:red@studio/in/")));
    }
    std::shared_ptr<FASPEXAccount> MakeFaspex(const std::vector<std::string>& recipients = {"ben",
                                                                                            "x@y.example"})
    {
        const auto account = services.MakeAccount<FASPEXAccount>("faspex");
        account->packageTitle = "Dailies";
        account->packageNote = "See \"these\"";
        account->packageRecipients = recipients;
        return account;
    }
    /// The account as another participant receives it.
    static Account AsReceived(const Account& account) { return ReadAccount(WriteAccount(account)); }

    TransferServices services{home / "server"};
};

TEST_F(Service, S3TakesBothSignaturesAndPeersFetchByTheLink)
{
    for (const char* region : {"", "eu-west-1"}) {
        SCOPED_TRACE(region);
        const Stream upload = Upload(MakeS3(region));
        EXPECT_EQ(End(upload), "Finished");
        EXPECT_TRUE(Read("server/my films/a+b é~(1).mov") == film);
        const auto account = std::static_pointer_cast<S3Account>(upload->GetAccount());
        EXPECT_THAT(WriteAccount(account), Not(HasSubstr("secret")));
        EXPECT_EQ(End(Download(AsReceived(account))), "Finished");
        EXPECT_TRUE(Read("here/copy.mov") == film);

        account->SignLink(std::time(nullptr) - 3700);
        EXPECT_EQ(End(Download(AsReceived(account), "late.mov")), "UnAuthorised");
        EXPECT_EQ(End(Download(account)), "Finished") << "with the secret the old link does not matter";
        account->secretAccessKey = "wrong";
        EXPECT_EQ(End(Upload(account)), "UnAuthorised");
    }
    EXPECT_EQ(questions, 0);
    EXPECT_FALSE(FileExists(home / "here/late.mov"));
    PutEndless("here/huge.mov", (uint64_t(5) << 30) + 1);
    EXPECT_EQ(End(Upload(MakeS3(""), "huge.mov")), "Error: Files above 5 GB can't be sent to S3");
}

TEST_F(Service, ABucketThatWantsItsRegionTellsIt)
{
    services.Ask("region eu-west-1");
    const Stream upload = Upload(MakeS3(""));
    EXPECT_EQ(End(upload), "Finished");
    EXPECT_EQ(End(Download(AsReceived(upload->GetAccount()))), "Finished");
}

TEST_F(Service, APausedUploadSendsNothingMore)
{
    const uint64_t size = 40 << 20;
    PutEndless("here/long.mov", size);
    services.Ask("fault PUT=hold");
    const Stream stream = Upload(MakeS3(""), "long.mov");
    ASSERT_TRUE(Reaches(stream, Status::Transferring));
    stream->Pause();
    const uint64_t bound = stream->GetTransferredBytes() + 512 * 1024;
    services.Ask("heal");
    EXPECT_FALSE(
        GuiQueue::RunUntil([&] { return stream->GetTransferredBytes() > bound; }, std::chrono::seconds(1)));
    stream->Resume();
    EXPECT_EQ(End(stream), "Finished");
    EXPECT_EQ(GetFileSize(home / "server/my films/a+b é~(1).mov"), int64_t(size));
}

TEST_F(Service, AsperaMovesAListAndEachFileHasItsOwnEnd)
{
    home.Put("here/other/film.mov", "namesake");
    const auto account = MakeAspera();
    account->encryptFiles = true;
    account->url.password = "stale";
    answers = {{"anna", "red"}};
    const Stream upload = Begin(MakeSendDataStream(account), {"film.mov", "second é.mov", "other/film.mov"});
    EXPECT_EQ(End(upload), "Finished");
    EXPECT_TRUE(Read("server/in/film.mov") == Enciphered(film));
    EXPECT_EQ(Read("server/in/" + upload->GetRemotePath(2)), Enciphered("namesake"));
    EXPECT_EQ(upload->GetTotalBytes(), film.size() + 14);
    EXPECT_TRUE(Until([&] { return CountFiles("temp") == 0; })) << "as soon as ascp has ended";
    EXPECT_THAT(Read("server/calls"),
                HasSubstr("--mode=send --host=studio --user=anna --policy=high -P 33001 "
                          "-O 33001 -l 50000 -m 5000 -c none -k 0 --file-pair-list="));
    EXPECT_THAT(Read("server/calls"), Not(HasSubstr("stale")));

    const Stream download = MakeReceiveDataStream(MakeAspera());
    for (const char* remote : {"film.mov", "none.mov", "a\n/etc/passwd"})
        download->SetRemotePath(download->AddFile(home / FormatText("here/%u", download->GetFileCount())),
                                remote);
    download->SetTotalBytes(1000);
    EXPECT_EQ(download->GetTotalBytes(), 1000u) << "while it waits";
    EXPECT_THAT(End(Begin(download, {})), HasSubstr("Error: No such file or directory"));
    EXPECT_EQ(download->GetStatus(0), Status::Finished);
    EXPECT_TRUE(Read("here/0") == Enciphered(film));
    EXPECT_EQ(download->GetStatus(1), Status::Error);
    EXPECT_EQ(download->GetStatus(2), Status::Error);
}

TEST_F(Service, AsperaThatFailsLeavesNoFile)
{
    home.Put("server/in/copy.mov", film);
    for (const auto& [fault, end] :
         {std::pair("die", "Error: The connection was lost"),
          std::pair("short", "Error: The connection was lost"),
          std::pair("mute", "Error: The Aspera transfer program (ascp) does not answer")}) {
        home.Put("server/fault", fault);
        EXPECT_EQ(End(Download(MakeAspera())), end);
        EXPECT_EQ(CountFiles("here"), 2u) << fault;
    }
    if (FileExists("/opt/aspera/bin/ascp"))
        return;
    setenv("PATH", "/nowhere", 1);
    EXPECT_EQ(End(Download(MakeAspera())), "Error: The Aspera transfer program (ascp) is not installed");
}

TEST_F(Service, AsperaIsStartedAgainAfterAPauseForWhatIsLeft)
{
    home.Put("server/in/1.mov", "first");
    home.Put("server/in/2.mov", film);
    home.Put("server/fault", "hold");
    const Stream stream = Begin(MakeReceiveDataStream(MakeAspera()), {"1.mov", "2.mov"});
    ASSERT_TRUE(Until([&] { return stream->GetStatus(1) == Status::Transferring; }));
    const Stream cancelled = Download(MakeAspera(), "other/2.mov");
    ASSERT_TRUE(Reaches(cancelled, Status::Transferring));
    cancelled->Cancel();
    EXPECT_EQ(End(cancelled), "Cancelled");
    EXPECT_EQ(CountFiles("here/other"), 0u);

    EXPECT_TRUE(std::filesystem::remove(home / "server/cancelled"));
    stream->Pause();
    ASSERT_TRUE(Until([&] { return FileExists(home / "server/cancelled"); }));
    EXPECT_EQ(stream->GetStatus(0), Status::Finished);
    EXPECT_EQ(stream->GetStatusText(), "Paused");
    std::filesystem::remove(home / "server/fault");
    std::filesystem::remove(home / "server/in/1.mov");
    stream->Resume();
    EXPECT_EQ(End(stream), "Finished");
    EXPECT_TRUE(Read("here/2.mov") == film);
    EXPECT_THAT(Read("server/calls"), HasSubstr("-k 2"));
}

TEST_F(Service, AFaspexPackageIsFoundAmongThoseOfTheSameTitle)
{
    const auto account = MakeFaspex();
    account->url.password = "stale";
    answers = {{"anna", "red"}};
    const Stream upload = Begin(MakeSendDataStream(account), {"film.mov", "second é.mov"});
    EXPECT_EQ(End(upload), "Finished");
    EXPECT_THAT(told, ElementsAre("package"));
    EXPECT_THAT(services.Ask("log"),
                HasSubstr(R"(packages {"note": "See \"these\"", "recipients": ["ben", )"
                          R"("x@y.example"], "senders": ["anna"], "title": "Dailies"})"));
    EXPECT_THAT(Read("server/calls"),
                HasSubstr("--host=node.example --user=faspex --policy=high -P 2022 -O 33002"));
    EXPECT_EQ(upload->GetRemotePath(0), "Dailies - 1.aspera-package/PKG - Dailies/film.mov");
    EXPECT_TRUE(account->packageFiles.empty()) << "other threads may be looking at it";
    const auto sent = std::static_pointer_cast<FASPEXAccount>(upload->GetAccount());
    ASSERT_EQ(sent->packageFiles.size(), 2u);
    EXPECT_EQ(End(Upload(MakeFaspex())), "Finished");

    saved = {"anna", "red"};
    const Account received = AsReceived(sent);
    received->url.SetFileName(upload->GetRemotePath(1));
    EXPECT_EQ(End(Download(received)), "Finished");
    EXPECT_EQ(Read("here/copy.mov"), "second");
    EXPECT_THAT(services.Ask("log"),
                testing::EndsWith(R"(packages/1/transfer_specs {"direction": "receive"})"));

    EXPECT_EQ(End(Begin(MakeReceiveDataStream(AsReceived(sent)), {"a/film.mov", "a/second é.mov"})),
              "Finished");
    EXPECT_TRUE(Read("here/a/film.mov") == film);
    received->url.SetFileName("Dailies - 9.aspera-package/film.mov");
    EXPECT_EQ(End(Download(received)), "Error: The file is not on the server");
}

TEST_F(Service, NobodyWaitsInVainForAFaspexPackage)
{
    for (const char* step :
         {"token", "address-book", "POST /aspera/faspex/api/users/me/packages", "transfer_specs"})
        for (const auto& [how, end] :
             {std::pair("500", "Error: The server answered 500"),
              std::pair("{}", "Error: The server's answer could not be understood")}) {
            told.clear();
            services.Ask(std::string("fault ") + step + "=" + how);
            EXPECT_EQ(End(Upload(MakeFaspex())), end) << step;
            EXPECT_TRUE(Until([&] { return told.size() == 1; })) << step;
            services.Ask("heal");
        }
    told.clear();
    Begin(MakeSendDataStream(MakeFaspex()), {});
    EXPECT_EQ(End(Upload(MakeFaspex({"ben", "nobody", "grading", "stranger"}))), "Cancelled");
    Until([&] { return told.size() == 4; });
    EXPECT_THAT(told, ElementsAre("package", "package", "nobody", "stranger"));
}

TEST_F(Service, TheAddressBookComesSortedOrEmpty)
{
    const FASPEXAddressBook book(MakeFaspex());
    ASSERT_TRUE(Until([&] { return addressBook.has_value(); }));
    using Entry = FaspexAddressBookEntry;
    EXPECT_THAT(*addressBook, ElementsAre(Entry{"grading", "*Grading", true}, Entry{"ben", "Ben Blue", false},
                                          Entry{"jsmith", "Smith, John", false}));
    addressBook.reset();
    services.Ask("fault address-book=500");
    const FASPEXAddressBook failing(MakeFaspex());
    ASSERT_TRUE(Until([&] { return addressBook.has_value(); }));
    EXPECT_TRUE(addressBook->empty());
}

TEST_F(Service, SafeStreamTakesAFilmAndGivesAWatermarkedCopy)
{
    services.Ask("fault accessToken=once 401");
    answers = {{"anna", "red"}};
    services.Ask(R"(fault GET /1.0/videos=[{"status": "PENDING"}])");
    const Stream upload = Upload(services.MakeAccount<SafeStreamAccount>("ss"));
    const auto isProcessing = [&] {
        return std::static_pointer_cast<SafeStreamAccount>(upload->GetAccount())->processing;
    };
    ASSERT_TRUE(Reaches(upload, Status::SafeStreamInProgress));
    EXPECT_TRUE(upload->IsWatermarking());
    EXPECT_EQ(upload->GetStatusText(), "");
    EXPECT_TRUE(isProcessing());
    services.Ask("heal");
    EXPECT_EQ(End(upload), "Finished");
    EXPECT_FALSE(isProcessing());
    EXPECT_THAT(told, ElementsAre("account"));

    saved = {"anna", "red"};
    EXPECT_EQ(End(Download(AsReceived(upload->GetAccount()))), "Finished");
    EXPECT_TRUE(Read("here/copy.mov") == film);
    EXPECT_THAT(services.Ask("log"), HasSubstr(R"("settings": [{"content": "For \"A\" \\ B only"}])"));

    const auto hosted = services.MakeAccount<SafeStreamAccount>("ss");
    hosted->sourceUrl = "https://localhost:" + services["port"] + "/store/film.mov";
    const Stream download = Download(hosted, "hosted.mov");
    EXPECT_EQ(End(download), "Finished");
    EXPECT_NE(std::static_pointer_cast<SafeStreamAccount>(download->GetAccount())->mediaId, "");
    EXPECT_THAT(told, ElementsAre("account", "account"));
    hosted->watermarkTemplate = "{";
    EXPECT_EQ(End(Download(hosted)), "Error: The watermark template is not valid JSON");
}

TEST_F(Service, SafeStreamCanFailOrBeCancelledAtEveryStep)
{
    const auto account = services.MakeAccount<SafeStreamAccount>("ss");
    for (const auto& [step, status] :
         {std::pair("accessToken", Status::SafeStreamAuthorizing),
          std::pair("upload", Status::SafeStreamPreparing), std::pair("PUT", Status::SafeStreamTransferring),
          std::pair("GET /1.0/videos", Status::SafeStreamInProgress)}) {
        services.Ask(std::string("fault ") + step + "=500");
        EXPECT_EQ(End(Upload(account)), "Error: The server answered 500") << step;
        services.Ask(std::string("fault ") + step + "=hold");
        const Stream stream = Upload(account);
        EXPECT_TRUE(Reaches(stream, status)) << step;
        stream->Cancel();
        EXPECT_EQ(End(stream), "Cancelled") << step;
        EXPECT_FALSE(std::static_pointer_cast<SafeStreamAccount>(stream->GetAccount())->processing)
            << "the others would wait for ever";
        services.Ask("heal");
    }
    const Stream upload = Upload(account);
    ASSERT_EQ(End(upload), "Finished");
    services.Ask(R"(fault copies={"status": "FAILED_ENCODING"})");
    EXPECT_EQ(End(Download(upload->GetAccount())), "Error: SafeStream could not process the file");
    services.Ask(R"(fault copies={"status": "READY", "containers": {"mp4": "file:///etc/passwd"}})");
    EXPECT_THAT(End(Download(upload->GetAccount())), testing::StartsWith("Error: "));
    EXPECT_EQ(CountFiles("here"), 2u);
}

} // namespace
