#pragma once

#include "common/foundations/CurlHandle.h"
#include "common/transfer/FTPAccount.h"
#include "tests/peers/Peer.h"

#include <cstdlib>
#include <filesystem>
#include <memory>
#include <string>

/// The real FTP, SFTP, HTTP and proxy servers on a folder; tests/peers/README.md tells what they offer.
class FileServers : public Peer
{
public:
    explicit FileServers(const std::string& folder) : Peer({"file-servers", Made(folder)}), folder(folder)
    {
        CurlHandle::SetCaFile((*this)["ca"]);
    }

    /// Anna's account for the path below the folder. `kind` is the name of a port.
    std::shared_ptr<FileTransferAccount> MakeAccount(const std::string& kind, const std::string& path) const
    {
        const std::string scheme = kind == "ftpes" || kind == "oldftp" || kind == "narrow" ? "ftp" : kind;
        URL url(scheme + "://anna:red@localhost:" + (*this)[kind]);
        const std::string whole = (kind == "sftp" ? folder : "") + "/" + path;
        url.directory = whole.substr(0, whole.rfind('/') + 1);
        url.fileName = whole.substr(url.directory.size());
        const std::shared_ptr<FileTransferAccount> account = CreateAccountForURL(url);
        account->name = "Studio " + kind;
        if (kind == "ftpes") {
            static_cast<FTPAccount&>(*account).useTls = true;
            static_cast<FTPAccount&>(*account).implicitTls = false;
        }
        return account;
    }

private:
    static const std::string& Made(const std::string& folder)
    {
        std::filesystem::create_directories(folder);
        return folder;
    }

    std::string folder;
};

/// The stand-ins of S3, Faspex, SafeStream and ascp on a folder.
class TransferServices : public Peer
{
public:
    explicit TransferServices(const std::string& folder) : Peer({"transfer-services", folder})
    {
        std::filesystem::create_directories(folder);
        CurlHandle::SetCaFile((*this)["ca"]);
        setenv("ASCP_SERVER_FOLDER", folder.c_str(), 1);
        setenv("PATH", (SOURCE_FOLDER "/tests/peers/aspera:" + std::string(std::getenv("PATH"))).c_str(), 1);
    }

    template <class Account> std::shared_ptr<Account> MakeAccount(const std::string& scheme) const
    {
        return std::dynamic_pointer_cast<Account>(
            CreateAccountForURL(URL(scheme + "://anna:red@localhost:" + (*this)["port"] + "/")));
    }
};

/// libcurl loses the state of an SFTP transfer that is broken off. It has no symbols, and the lost state
/// begins with a strdup, which our code does not call. The leak sanitizer excuses that only in programs with
/// these servers.
extern "C" [[gnu::used]] inline const char* __lsan_default_suppressions()
{
    return "leak:libssh2\nleak:strdup\n";
}
