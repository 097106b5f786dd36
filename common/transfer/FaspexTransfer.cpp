/*
 * Sends and receives files through a Faspex service in two halves: calls through a FaspexClient
 * yield the terms of a transfer as JSON, then ascp moves the files by these terms. Both directions
 * start with Begin and end in MoveFiles. In between, an upload creates a new package, while a
 * download searches the existing ones for the folder of its first file. Each step returns a
 * TransferResult, and the next one runs only after Done.
 */
#include "common/transfer/FaspexTransfer.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Text.h"
#include "common/transfer/AspTransfer.h"
#include "common/transfer/CurlConnection.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/FaspexClient.h"

#include <algorithm>
#include <functional>

namespace
{

const std::string packagesPath = "api/users/me/packages";

std::string TrimSlashes(std::string path)
{
    // "/a/b//" becomes "a/b". In a path of slashes alone nothing is found, and npos + 1 wraps to
    // 0, so that this erases the whole string.
    path.erase(path.find_last_not_of('/') + 1);
    return path.erase(0, path.find_first_not_of('/'));
}

TransferResult Begin(TransferControl& control, FaspexClient& client)
{
    control.SetStage(DataStreamStatus::Connecting);
    const TransferResult installed = CheckAscpInstalled(); // before anybody is told of a package
    return installed.IsDone() ? client.LogIn() : installed;
}

/// How ascp is to reach the package.
TransferResult GetTransferTerms(FaspexClient& client, const JSONValue& package, const char* direction,
                                JSONValue& terms)
{
    const std::string id = GetAnswerText(package, "id");
    if (id.empty())
        return TransferResult::Failure(strangeAnswerText);
    return client.Call(packagesPath + "/" + UrlEncode(id) + "/transfer_specs",
                       JSONValue::Object{{"direction", direction}}, terms);
}

TransferResult MoveFiles(TransferControl& control, const JSONValue& terms, AspDirection direction,
                         const std::string& packageFolder = "")
{
    AsperaServer server;
    server.host = GetAnswerText(terms, "remote_host");
    server.user = GetAnswerText(terms, "remote_user");
    server.token = GetAnswerText(terms, "token");
    if (server.host.empty() || server.token.empty())
        return TransferResult::Failure(strangeAnswerText);
    // A port that parses to 0 leaves the default of AsperaServer in place.
    if (const int port = ParseInt(GetAnswerText(terms, "ssh_port")))
        server.sshPort = port;
    if (const int port = ParseInt(GetAnswerText(terms, "fasp_port")))
        server.faspPort = port;
    // Only the exact word "none" turns the cipher off; an empty text leaves it on.
    server.usesCipher = GetAnswerText(terms, "cipher") != "none";
    server.packageFolder = packageFolder;
    TransferResult result = AspTransfer(control, server, direction);
    // It is the token that was refused. Another password would not help, and would make a second package.
    return result.kind == TransferResult::LoginRefused ? TransferResult::UnAuthorised : result;
}

/// Cancelled, with their names, when recipients are neither mail addresses nor in the address book.
TransferResult CheckRecipients(FaspexClient& client, std::vector<std::string> recipients)
{
    // Mail addresses are accepted without a look at the address book, so a list of nothing else
    // costs no request.
    std::erase_if(recipients, [](const std::string& name) { return name.find('@') != std::string::npos; });
    if (recipients.empty())
        return TransferResult::Done;
    std::vector<FaspexAddressBookEntry> book;
    TransferResult result = client.GetAddressBook(book);
    if (!result.IsDone())
        return result;
    // Whatever the book knows is struck out, and the rest is unknown. Given "ann", "bob" and
    // "*Editors", a book with the user ann and the workgroup Editors leaves "bob", who is returned
    // in invalidUsers. People match by user name only, workgroups by their starred display name as
    // well, and case counts.
    for (const FaspexAddressBookEntry& entry : book) {
        std::erase(recipients, entry.userName);
        if (entry.isWorkgroup)
            std::erase(recipients, entry.displayName);
    }
    result.kind = recipients.empty() ? TransferResult::Done : TransferResult::Cancelled;
    result.invalidUsers = recipients;
    return result;
}

TransferResult SetUpPackage(FaspexClient& client, const FASPEXAccount& account, JSONValue& terms)
{
    // This comes before the package is posted, so that an unknown recipient stops the upload while
    // no package exists yet.
    if (TransferResult result = CheckRecipients(client, account.packageRecipients); !result.IsDone())
        return result;
    const JSONValue::Object details = {{"title", account.packageTitle},
                                       {"note", account.packageNote},
                                       {"recipients", MakeJSONStringArray(account.packageRecipients)},
                                       {"senders", MakeJSONStringArray({account.url.user})}};
    JSONValue package;
    const TransferResult result = client.Call(packagesPath, details, package);
    return result.IsDone() ? GetTransferTerms(client, package, "send", terms) : result;
}

// The slashes added to both sides make whole path components match: the folder "Film" is named by
// "/Film" and "Film/a.mov", but not by "Film 2/a.mov".
bool NamesFolder(const JSONValue& terms, const std::string& folder)
{
    std::vector<std::string> named = {GetAnswerText(terms, "source_root")};
    if (const JSONValue* const paths = terms.Child("paths"))
        for (const JSONValue& path : paths->GetArray())
            named.push_back(GetAnswerText(path, "source"));
    return std::ranges::any_of(
        named, [&](const std::string& path) { return (TrimSlashes(path) + "/").starts_with(folder + "/"); });
}

/// A package's folder begins with its title, but titles repeat: only the terms tell for sure.
TransferResult FindPackage(FaspexClient& client, const std::string& folder, JSONValue& terms)
{
    JSONValue answer;
    if (TransferResult result = client.Call(packagesPath, nullptr, answer); !result.IsDone())
        return result;
    JSONValue::Array packages = answer.GetArray();
    // Highest id first, so that of several packages with the same title the one with the highest
    // number is tried first. The ids are compared as numbers: as text, "9" would come before "10".
    std::ranges::stable_sort(packages, std::greater(),
                             [](const JSONValue& package) { return ParseInt(GetAnswerText(package, "id")); });
    for (const JSONValue& package : packages) {
        // The title only saves requests for terms that cannot fit. An empty title lets the package
        // through, and its terms decide.
        if (!folder.starts_with(GetAnswerText(package, "title")))
            continue;
        TransferResult result = GetTransferTerms(client, package, "receive", terms);
        // Terms that name another folder, or a failure saying that the file is not on the server,
        // lead on to the next package. Other failures end the search, as they say nothing about
        // where the folder is.
        if (result.IsDone() ? NamesFolder(terms, folder) : result.text != fileNotOnServerText)
            return result;
    }
    return TransferResult::Failure(fileNotOnServerText);
}

// "Film/a.mov" gives "Film"; without a slash, find returns npos and the whole path is taken.
std::string GetPackageFolder(const TransferControl::File& file)
{
    return file.remotePath.substr(0, file.remotePath.find('/'));
}

} // namespace

TransferResult SendByFaspex(TransferControl& control)
{
    FaspexClient client(control.Access());
    JSONValue terms;
    TransferResult result = Begin(control, client);
    if (result.IsDone())
        result = SetUpPackage(client, dynamic_cast<const FASPEXAccount&>(*control.Access().account), terms);
    if (!result.IsDone())
        return result;
    control.TellPackageReady();

    // Ends in exactly one slash, whatever the service sent: "/Film/" and "Film" both become
    // "Film/". An empty root leaves just "/", which names no package folder.
    const std::string folder = TrimSlashes(GetAnswerText(terms, "destination_root")) + "/";
    if (folder == "/")
        return TransferResult::Failure(strangeAnswerText);
    NameRemoteUploads(control, folder);
    std::vector<std::string> paths;
    // Escaped because FASPEXAccount::FindPackageFile decodes each entry before comparing it. The
    // paths are read only after the files have been named below the package's folder.
    for (const TransferControl::File& file : control.GetOpenFiles())
        paths.push_back(UrlEncode(file.remotePath));
    control.ChangeAccount(
        [&](FileTransferAccount& account) { dynamic_cast<FASPEXAccount&>(account).packageFiles = paths; },
        TransferControl::Announce::No);
    return MoveFiles(control, terms, AspDirection::Send, folder);
}

TransferResult ReceiveByFaspex(TransferControl& control)
{
    FaspexClient client(control.Access());
    // Has to precede the search, which takes the package's folder from the first open file's
    // remote path.
    NameRemoteDownloads(control);
    JSONValue terms;
    TransferResult result = Begin(control, client);
    // Only the first file decides which package is used for all of them; at() throws if no file is
    // open.
    if (result.IsDone())
        result = FindPackage(client, GetPackageFolder(control.GetOpenFiles().at(0)), terms);
    return result.IsDone() ? MoveFiles(control, terms, AspDirection::Receive) : result;
}
