// A transfer that moves nothing. The test says how far it has come.
#pragma once

#include "common/foundations/Files.h"
#include "common/transfer/FileTransferAccount.h"
#include "common/transfer/IDataStream.h"

#include <memory>
#include <string>
#include <vector>

class PretendedTransfer : public IDataStream
{
public:
    explicit PretendedTransfer(std::shared_ptr<FileTransferAccount> account, bool isSend = false)
        : account(std::move(account)), isSend(isSend)
    {
    }

    unsigned AddFile(const std::string& localPath, bool enciphered = false) override
    {
        files.push_back({localPath, DataStreamStatus::NotStartedYet, enciphered});
        return static_cast<unsigned>(files.size() - 1);
    }
    void SetTotalBytes(uint64_t bytes) override { totalBytes = bytes; }
    void Start() override { SetAll(DataStreamStatus::Transferring); }
    void Cancel() override { SetAll(DataStreamStatus::Cancelled); }
    void Pause() override { SetAll(DataStreamStatus::Paused); }
    void Resume() override { SetAll(DataStreamStatus::Transferring); }

    const std::shared_ptr<FileTransferAccount>& GetAccount() const override { return account; }
    DataStreamStatus GetStatus(unsigned file) const override { return files.at(file).status; }
    std::string GetStatusText() const override { return ""; }
    void SetStatus(unsigned file, DataStreamStatus status) override { files.at(file).status = status; }
    bool IsSend() const override { return isSend; }
    bool IsFinished() const override
    {
        for (const File& file : files)
            if (file.status < DataStreamStatus::Finished || file.status > DataStreamStatus::Error)
                return false;
        return true;
    }
    bool IsWatermarking() const override { return false; }
    bool IsOverwriting() const override { return isSend && !isFormerKept; }

    unsigned GetFileCount() const override { return static_cast<unsigned>(files.size()); }
    std::string GetFileName(unsigned file) const override { return files.at(file).localPath; }
    std::string GetLocalPath(unsigned file) const override { return files.at(file).localPath; }
    std::string GetRemotePath(unsigned file) const override
    {
        return remoteFolder.empty() ? "" : remoteFolder + GetFileNameFromPath(files.at(file).localPath);
    }

    uint64_t GetTransferredBytes() const override { return transferredBytes; }
    uint64_t GetTotalBytes() const override { return totalBytes; }
    uint64_t GetTransferredBytes(unsigned) const override { return transferredBytes; }
    uint64_t GetTotalBytes(unsigned) const override { return totalBytes; }
    int GetElapsedSeconds() const override { return 0; }

    std::string GetErrorText() const override { return errorText; }
    void SetErrorText(const std::string& text) override { errorText = text; }
    std::string GetReceivedSha1() const override { return receivedSha1; }

    struct File {
        std::string localPath;
        DataStreamStatus status;
        bool enciphered;
    };
    std::vector<File> files;
    const std::shared_ptr<FileTransferAccount> account;
    const bool isSend;
    bool isFormerKept = false;
    std::string remoteFolder, errorText, receivedSha1;
    uint64_t transferredBytes = 0, totalBytes = 0;

private:
    void SetAll(DataStreamStatus status)
    {
        for (File& file : files)
            file.status = status;
    }
};
