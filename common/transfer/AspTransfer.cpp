#include "common/transfer/AspTransfer.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/transfer/AscpProcess.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/PartFile.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <set>

namespace
{

using File = TransferControl::File;

const FASPAccount& GetAccount(const TransferControl& control)
{
    return dynamic_cast<const FASPAccount&>(*control.Access().account);
}

AsperaServer GetServer(const FASPAccount& account)
{
    AsperaServer server;
    server.host = account.url.host;
    server.user = account.url.user;
    server.password = account.url.password;
    server.sshPort = account.sshPort;
    server.usesCipher = account.encryption != 0;
    server.folder = account.url.directory;
    return server;
}

/// The key that is installed with ascp, with which it logs in where a token gives the right.
std::string FindTokenKey(const std::string& program)
{
    const std::string folder = GetParentDirectory(GetRealPath(program));
    for (const char* name : {"aspera_tokenauth_id_rsa", "aspera_bypass_rsa.pem", "asperaweb_id_dsa.openssh"})
        for (const char* place : {"/", "/../etc/", "/../var/"})
            if (std::string path = folder + place + name; IsReadable(path))
                return path;
    return folder + "/../etc/asperaweb_id_dsa.openssh";
}

uint64_t GetCount(const AscpProcess::Message& message, const char* name)
{
    const auto found = message.find(name);
    return found == message.end() ? 0 : std::strtoull(found->second.c_str(), nullptr, 10);
}

TransferResult DescribeError(AscpProcess::Message& message)
{
    const int code = ParseInt(message["Code"]);
    if (code == 19 || code == 34 || code == 37)
        return TransferResult::LoginRefused;
    std::string text = ToValidUtf8(message["Description"]);
    text.erase(text.find_last_not_of(". ") + 1);
    return TransferResult::Failure(text.empty() ? FormatText("Aspera error %d", code) : text);
}

class AspJob
{
public:
    AspJob(TransferControl& control, const AsperaServer& server, AspDirection direction)
        : control(control), server(server), account(GetAccount(control)),
          isSend(direction == AspDirection::Send), allFiles(control.GetOpenFiles()),
          folder((server.folder.starts_with('/') ? "" : "/") + server.folder +
                 (server.folder.empty() || server.folder.ends_with('/') ? "" : "/")),
          listPath(JoinPath(control.Access().settings.tempFolder, RandomAlphanumericString(24)))
    {
    }

    ~AspJob()
    {
        std::remove(listPath.c_str());
        for (const File& file : allFiles)
            RemovePart(file);
    }

    TransferResult Run()
    {
        EndUnusableFiles();
        for (bool resume = account.resume; !control.GetOpenFiles().empty(); resume = true) {
            if (std::optional<TransferResult> result = RunProgram(resume))
                return *result;
            if (!control.WaitWhilePaused())
                return TransferResult::Cancelled;
        }
        return TransferResult::Done;
    }

private:
    std::string GetSource(const File& file) const { return isSend ? file.path : folder + file.remotePath; }
    std::string GetTarget(const File& file) const
    {
        return isSend ? file.remotePath.substr(server.packageFolder.size()) : GetPartPath(file.path);
    }

    /// The list has a path on each line, so a line break in a name would name further files.
    void EndUnusableFiles()
    {
        for (const File& file : allFiles) {
            if ((GetSource(file) + GetTarget(file)).find_first_of(std::string("\r\n\0", 3)) !=
                std::string::npos)
                control.EndFile(file.index, TransferResult::Failure(unusableNameText));
            else if (isSend && !IsReadable(file.path))
                control.EndFile(file.index, TransferResult::Failure(fileNotReadText));
            else if (isSend)
                control.SetProgress(file.index, 0, static_cast<uint64_t>(GetFileSize(file.path)));
        }
    }

    std::vector<std::string> MakeArguments(const std::string& program, bool resume) const
    {
        static constexpr const char* policies[] = {"fixed", "high", "fair", "low"};
        std::vector<std::string> arguments = {
            isSend ? "--mode=send" : "--mode=recv", "--host=" + server.host, "--user=" + server.user,
            std::string("--policy=") + policies[std::clamp(account.policy, 0, 3)]};
        const auto add = [&](const char* option, const std::string& value) {
            arguments.insert(arguments.end(), {option, value});
        };
        add("-P", std::to_string(server.sshPort));
        add("-O", std::to_string(server.faspPort));
        if (!account.autodetectBandwidth)
            add("-l", std::to_string(account.targetRate));
        add("-m", std::to_string(account.minimumRate));
        add("-c", server.usesCipher ? "aes128" : "none");
        add("-k", resume ? "2" : "0");
        const TransferSettings& settings = control.Access().settings;
        if (account.writeAsperaLog || settings.logAll)
            add("-L", settings.desktopFolder);
        if (!server.token.empty())
            add("-i", FindTokenKey(program));
        arguments.insert(arguments.end(),
                         {"--file-pair-list=" + listPath, isSend ? folder + server.packageFolder : "/"});
        return arguments;
    }

    /// Nothing when the user has paused.
    std::optional<TransferResult> RunProgram(bool resume)
    {
        std::string list;
        for (const File& file : control.GetOpenFiles())
            list += GetSource(file) + "\n" + GetTarget(file) + "\n";
        if (!WritePrivateFile(listPath, list))
            return TransferResult::Failure(fileNotWrittenText);

        const std::string program = AscpProcess::FindProgram();
        AscpProcess ascp(program, MakeArguments(program, resume),
                         {server.token.empty() ? "ASPERA_SCP_PASS=" + server.password
                                               : "ASPERA_SCP_TOKEN=" + server.token});
        while (!control.Access().IsCancelled() && !control.IsPaused()) {
            if (std::optional<AscpProcess::Message> message = ascp.Receive()) {
                if (std::optional<TransferResult> result = Handle(*message))
                    return result;
            } else if (ascp.IsOver()) {
                return TransferResult::Failure(ascp.HasCalled()
                                                   ? connectionLostText
                                                   : "The Aspera transfer program (ascp) does not answer");
            }
        }
        ascp.Cancel(std::chrono::seconds(AreAllTransfersCancelled() ? 1 : 5));
        return std::nullopt;
    }

    /// A result when the message ends the run.
    std::optional<TransferResult> Handle(AscpProcess::Message& message)
    {
        const std::string type = message["Type"];
        if (type == "ERROR")
            return DescribeError(message);
        for (const File& file : control.GetOpenFiles()) {
            const std::string& named = message["File"];
            const bool isNamed = named == GetSource(file) || named == GetTarget(file) ||
                                 (isSend && named == folder + file.remotePath);
            if (isNamed && (type == "STATS" || type == "STOP")) {
                sizes[file.index] = std::max(sizes[file.index], GetCount(message, "Size"));
                control.SetProgress(file.index,
                                    std::max(GetCount(message, "Bytescont"), GetCount(message, "Written")),
                                    sizes[file.index]);
            }
            if (type == "DONE" || (isNamed && type == "STOP"))
                EndFile(file, Finish(file));
            else if (isNamed && type == "FILEERROR")
                EndFile(file, DescribeError(message));
        }
        return type == "DONE" ? std::optional<TransferResult>(TransferResult::Done) : std::nullopt;
    }

    void RemovePart(const File& file) const
    {
        if (!isSend && !account.resume)
            std::remove(GetPartPath(file.path).c_str());
    }

    void EndFile(const File& file, const TransferResult& result)
    {
        RemovePart(file);
        control.EndFile(file.index, result);
    }

    TransferResult Finish(const File& file)
    {
        if (isSend)
            return TransferResult::Done;
        const std::string part = GetPartPath(file.path);
        if (static_cast<uint64_t>(GetFileSize(part)) < sizes[file.index])
            return TransferResult::Failure(connectionLostText);
        const std::optional<std::string> place = PutDownloadInPlace(part, file.path);
        if (!place)
            return TransferResult::Failure(fileNotWrittenText);
        control.SetLocalPath(file.index, *place);
        return TransferResult::Done;
    }

    TransferControl& control;
    const AsperaServer& server;
    const FASPAccount& account;
    const bool isSend;
    const std::vector<File> allFiles;
    const std::string folder; ///< begins and ends with "/"
    const std::string listPath;
    std::map<unsigned, uint64_t> sizes; ///< as ascp has named them
};

} // namespace

TransferResult CheckAscpInstalled()
{
    if (AscpProcess::FindProgram().empty())
        return TransferResult::Failure("The Aspera transfer program (ascp) is not installed");
    return TransferResult::Done;
}

TransferResult AspTransfer(TransferControl& control, const AsperaServer& server, AspDirection direction)
{
    if (TransferResult installed = CheckAscpInstalled(); !installed.IsDone())
        return installed;
    return AspJob(control, server, direction).Run();
}

void NameRemoteUploads(TransferControl& control, const std::string& prefix)
{
    std::set<std::string> taken;
    for (const File& file : control.GetOpenFiles()) {
        const size_t dot = std::min(file.name.rfind('.'), file.name.size());
        std::string name = file.name;
        for (int number = 2; !taken.insert(name).second; ++number)
            name = file.name.substr(0, dot) + "-" + std::to_string(number) + file.name.substr(dot);
        if (file.remotePath.empty())
            control.SetRemotePath(file.index, prefix + name);
    }
}

void NameRemoteDownloads(TransferControl& control)
{
    const FASPAccount& account = GetAccount(control);
    const auto* const faspex = dynamic_cast<const FASPEXAccount*>(&account);
    const std::vector<File> files = control.GetOpenFiles();
    for (const File& file : files) {
        std::string path = file.remotePath;
        if (path.empty() && files.size() == 1)
            path = account.url.fileName;
        if (path.empty())
            path = file.name;
        if (faspex && path.find('/') == std::string::npos) // it lacks the package's folder
            if (const std::string found = faspex->FindPackageFile(path); !found.empty())
                path = DecodePercent(found);
        control.SetRemotePath(file.index, path);
    }
}

TransferResult SendByAspera(TransferControl& control)
{
    control.SetStage(DataStreamStatus::Connecting);
    NameRemoteUploads(control, "");
    return AspTransfer(control, GetServer(GetAccount(control)), AspDirection::Send);
}

TransferResult ReceiveByAspera(TransferControl& control)
{
    control.SetStage(DataStreamStatus::Connecting);
    NameRemoteDownloads(control);
    return AspTransfer(control, GetServer(GetAccount(control)), AspDirection::Receive);
}
