#pragma once

#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/MediaCipher.h"
#include "common/foundations/UserPassword.h"
#include "common/transfer/IDataStream.h"
#include "common/transfer/ITransferHost.h"
#include "common/transfer/TransferKinds.h"
#include "tests/support/TestHome.h"
#include "tests/support/TransferServers.h"

#include <gmock/gmock.h>

#include <chrono>
#include <deque>
#include <functional>
#include <optional>
#include <random>
#include <vector>

using Status = DataStreamStatus;
using Account = std::shared_ptr<FileTransferAccount>;
using Stream = std::shared_ptr<IDataStream>;

/// Bytes that do not repeat, so that a piece at the wrong place shows.
inline std::string MakeFilm(size_t size, unsigned seed = 1)
{
    std::string film(size, 0);
    std::minstd_rand random(seed);
    for (char& byte : film)
        byte = static_cast<char>(random() >> 8);
    return film;
}

/// A home folder, and a host that answers from a list and notes what it is told.
class TransferFixture : public testing::Test, public ITransferHost
{
protected:
    TransferFixture()
    {
        for (const char* folder : {"temp", "here", "desktop"})
            MakeDirectories(home / folder);
        settings.tempFolder = home / "temp";
        settings.desktopFolder = home / "desktop";
        settings.hostKeyFile = home / "host-keys";
        settings.keys = {"the vector", "the key"};
        GuiQueue::Start({});
        SetTransferHost(this);
    }
    ~TransferFixture() override
    {
        CancelAllTransfers();
        SetTransferHost(nullptr);
        GuiQueue::Stop();
    }

    static bool Until(const std::function<bool()>& done)
    {
        return GuiQueue::RunUntil(done, std::chrono::seconds(60));
    }
    static bool Reaches(const Stream& stream, Status status)
    {
        Until([&] { return stream->GetStatus() == status || stream->IsFinished(); });
        return stream->GetStatus() == status;
    }
    /// The name of the status, and the text of an error.
    static std::string End(const Stream& stream)
    {
        Until([&] { return stream->IsFinished(); });
        const std::string error = stream->GetErrorText();
        return stream->GetStatusText() + (error.empty() ? "" : ": " + error);
    }

    Stream Begin(const Stream& stream, const std::vector<std::string>& names)
    {
        for (const std::string& name : names)
            stream->AddFile(home / ("here/" + name));
        stream->Start();
        return stream;
    }
    Stream Download(const Account& account, const std::string& name = "copy.mov")
    {
        std::filesystem::remove(home / ("here/" + name)); // else the download would get another name
        return Begin(MakeReceiveDataStream(account), {name});
    }
    Stream Upload(const Account& account, const std::string& name = "film.mov")
    {
        return Begin(MakeSendDataStream(account), {name});
    }

    std::string Read(const std::string& name) const { return ReadWholeFile(home / name).value_or("missing"); }
    size_t CountFiles(const std::string& folder) const { return ListDirectory(home / folder).size(); }
    std::string Enciphered(std::string data) const
    {
        MediaCipher(settings.keys).EncryptBuffer(data.data(), data.size(), data.data());
        return data;
    }
    /// A file that takes no room, and in the slow folder longer than any test.
    void PutEndless(const std::string& name, uint64_t size = uint64_t(3) << 30) const
    {
        home.Put(name, "");
        std::filesystem::resize_file(home / name, size);
    }

    TransferSettings Settings() override { return settings; }
    bool FillSavedLogin(FileTransferAccount& account) override { return Give(account, saved); }
    bool GetUrlCredentials(FileTransferAccount& account) override
    {
        ++questions;
        if (whileAsked)
            whileAsked();
        if (answers.empty())
            return false;
        Give(account, answers.front());
        answers.pop_front();
        return true;
    }
    void LoginAccepted(const URL& url) override { accepted.push_back({url.user, url.password}); }
    void StreamStatusChanged(std::weak_ptr<IDataStream> stream) override
    {
        lastReported = stream.lock()->GetStatus();
    }
    void DataTransferred(std::weak_ptr<IDataStream>) override { ++progressReports; }
    void BrowserStatusChanged(std::shared_ptr<IRemoteBrowser>) override {}
    void AccountChanged(std::shared_ptr<FileTransferAccount>, std::shared_ptr<FileTransferAccount>) override
    {
        told.push_back("account");
    }
    void FaspexPackageReady() override { told.push_back("package"); }
    void FaspexInvalidUsers(std::vector<std::string> users) override
    {
        told.insert(told.end(), users.begin(), users.end());
    }
    void AddressBookReady(std::vector<FaspexAddressBookEntry> entries) override { addressBook = entries; }

    TestHome home;
    const std::string film = MakeFilm(700'000);
    TransferSettings settings;
    std::optional<UserPassword> saved;
    std::deque<UserPassword> answers; ///< when they are used up the user declines
    std::function<void()> whileAsked;
    int questions = 0;
    std::vector<UserPassword> accepted; ///< of the answers
    int progressReports = 0;
    Status lastReported = Status::NotStartedYet;
    std::vector<std::string> told;
    std::optional<std::vector<FaspexAddressBookEntry>> addressBook;

private:
    static bool Give(FileTransferAccount& account, const std::optional<UserPassword>& login)
    {
        if (login) {
            account.url.user = login->user;
            account.url.password = login->password;
        }
        return login.has_value();
    }
};

/// With the real servers on the folder "server".
class ServerFixture : public TransferFixture
{
protected:
    FileServers servers{home / "server"};
};
