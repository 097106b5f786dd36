/*
 * Talks to the web interface of a Faspex service over HTTPS, in JSON. The constructor derives the
 * base address from the account, LogIn trades the user name and password for a token, and Call
 * sends that token with each request. GetAddressBook is built on Call and so needs the log-in too.
 * The access is kept by reference and has to outlive the client.
 */
#include "common/transfer/FaspexClient.h"

#include "common/transfer/CurlConnection.h"
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>

FaspexClient::FaspexClient(const ServerAccess& access) : access(access)
{
    URL service;
    service.SetScheme("https");
    service.host = access.account->url.host;
    if (access.account->url.port != 33001) // the scheme's own port is that of the transfers
        service.SetPort(access.account->url.port);
    service.directory = "/aspera/faspex/";
    base = service.ToString();
}

TransferResult FaspexClient::LogIn()
{
    CurlConnection connection(access);
    connection.Set(CURLOPT_USERNAME, access.account->url.user.c_str());
    connection.Set(CURLOPT_PASSWORD, access.account->url.password.c_str());
    JSONValue answer;
    TransferResult result =
        connection.CallService(base + "auth/oauth2/token?grant_type=password", JSONValue::Object(), answer);
    // An answer with an empty token counts as a failure even if the request went through, so after
    // Done there is a token for Call to send.
    token = GetAnswerText(answer, "access_token");
    return result.IsDone() && token.empty() ? TransferResult::Failure(strangeAnswerText) : result;
}

TransferResult FaspexClient::Call(const std::string& path, const JSONValue& body, JSONValue& answer)
{
    CurlConnection connection(access);
    connection.AddHeader("Authorization", "Bearer " + token);
    TransferResult result = connection.CallService(base + path, body, answer);
    // The password was good a moment ago, so offering it again would never end.
    return result.kind == TransferResult::LoginRefused ? TransferResult::UnAuthorised : result;
}

TransferResult FaspexClient::GetAddressBook(std::vector<FaspexAddressBookEntry>& entries)
{
    JSONValue answer;
    if (TransferResult result = Call("address-book/?format=json&count=100000", nullptr, answer);
        !result.IsDone())
        return result;
    const JSONValue* const list = answer.Child("entry");
    if (!list)
        return TransferResult::Failure(strangeAnswerText);
    for (const JSONValue& each : list->GetArray()) {
        // An id such as "wg12" marks a workgroup, and its name "Editors" is listed as "*Editors".
        const bool isWorkgroup = GetAnswerText(each, "id").starts_with("wg");
        entries.push_back({GetAnswerText(each, "preferredUsername"),
                           (isWorkgroup ? "*" : "") + GetAnswerText(each, "displayName"), isWorkgroup});
    }
    // The entries were appended to whatever the caller's list held, and the sort covers all of it.
    // "*" sorts before digits and letters, which puts workgroups ahead of names that begin with
    // those; equal names keep their order.
    std::ranges::stable_sort(entries, {}, &FaspexAddressBookEntry::displayName);
    return TransferResult::Done;
}
