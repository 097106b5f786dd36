#include "common/application/Reports.h"

#include "common/application/ApplicationInterface.h"
#include "common/application/IApplication.h"
#include "common/foundations/AppPaths.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/foundations/WebRequest.h"
#include "common/foundations/XmlElement.h"

#include <algorithm>
#include <array>
#include <ctime>

namespace
{

// -- Versions

/// Of an element anywhere in the document; empty when there is none.
std::string FindReleaseName(const XmlElement& element)
{
    if (const std::string* name = element.FindAttribute("name"); name && element.name == "release")
        return *name;
    for (const XmlElement& child : element.children)
        if (std::string inner = FindReleaseName(child); !inner.empty())
            return inner;
    return "";
}

std::string GetLatestVersion(const WebRequest::Reply& reply)
{
    try {
        return reply.Ok() ? FindReleaseName(XmlElement::Parse(ToValidUtf8(reply.body))) : "";
    } catch (const XmlFault&) {
        return "";
    }
}

std::array<int, 3> GetVersionNumbers(const std::string& version)
{
    std::array<int, 3> numbers{};
    const std::vector<std::string> parts = SplitString(version, '.');
    for (size_t i = 0; i < std::min(parts.size(), numbers.size()); ++i)
        numbers[i] = ParseInt(parts[i]);
    return numbers;
}

void TellOfVersion(const std::string& latest, bool interactive)
{
    IApplication& application = *App().application;
    if (latest.empty()) {
        if (interactive)
            application.ShowMessage("Unable to check for updates.", "Quorvane");
    } else if (GetVersionNumbers(latest) > GetVersionNumbers(QUORVANE_VERSION)) {
        if (interactive || latest != std::string(App().preferences->IgnoredVersion))
            application.ShowNewVersionDialog(latest);
    } else if (interactive) {
        application.ShowUpToDateDialog(
            FormatText("The latest version is Quorvane %s.\nYou are currently running Quorvane %s.",
                       latest.c_str(), QUORVANE_VERSION));
    }
}

// -- Mail

bool IsSetUp(const ApplicationPreferences& settings)
{
    return !settings.MailServer.empty() && !settings.MailSender.empty() && !settings.MailRecipient.empty();
}

/// Mail headers are ASCII in one line; other texts travel as encoded words of at most 75 characters.
std::string EncodeHeader(const std::string& text)
{
    std::u32string characters = ToCharacters(text);
    std::erase_if(characters, [](char32_t c) { return c < 32 || c == 127; });
    if (std::ranges::all_of(characters, [](char32_t c) { return c < 127; }))
        return FromCharacters(characters);
    constexpr size_t wordLength = 11; // characters, which have up to four bytes
    std::string encoded;
    for (size_t i = 0; i < characters.size(); i += wordLength)
        encoded += (i ? " =?UTF-8?B?" : "=?UTF-8?B?") +
                   Base64Encode(FromCharacters(characters.substr(i, wordLength))) + "?=";
    return encoded;
}

std::string GetMailDate()
{
    const std::time_t now = std::time(nullptr);
    std::tm utc{};
    gmtime_r(&now, &utc);
    char text[64];
    return {text, std::strftime(text, sizeof text, "%a, %d %b %Y %H:%M:%S +0000", &utc)};
}

/// The message's parts, which must live as long as the request.
using MimeParts = std::unique_ptr<curl_mime, decltype(&curl_mime_free)>;

MimeParts MakeParts(CURL* handle, const Mail& mail)
{
    MimeParts parts(curl_mime_init(handle), &curl_mime_free);
    std::string body = mail.body;
    ReplaceAll(body, "\r\n", "\n");
    ReplaceAll(body, "\n", "\r\n");
    curl_mimepart* text = curl_mime_addpart(parts.get());
    curl_mime_data(text, body.data(), body.size());
    curl_mime_type(text, "text/plain; charset=utf-8");
    curl_mime_encoder(text, "quoted-printable");
    if (!mail.attachment.empty()) {
        curl_mimepart* file = curl_mime_addpart(parts.get());
        curl_mime_filedata(file, mail.attachment.c_str());
        curl_mime_type(file, "application/octet-stream");
        curl_mime_encoder(file, "base64");
    }
    return parts;
}

} // namespace

void Reports::CheckForUpdates(bool interactive)
{
    const std::string url = App().preferences->ServiceUpdateUrl;
    if (!StringToLower(url).starts_with("https://"))
        return TellOfVersion("", interactive);
    CurlHandle request;
    request.SetUrl(url);
    request.Set(CURLOPT_TIMEOUT, 10L);
    request.UseProxy(App().preferences.GetProxySettings());
    WebRequest::Submit(
        queue, std::move(request),
        [interactive](const WebRequest::Reply& reply) {
            TellOfVersion(GetLatestVersion(reply), interactive);
        },
        size_t(64) << 10);
}

bool Reports::IsMailSetUp()
{
    return IsSetUp(Preferences::GetInstance().Copy());
}

MailResult Reports::SendMail(const Mail& mail)
{
    const ApplicationPreferences settings = Preferences::GetInstance().Copy();
    if (!IsSetUp(settings))
        return MailResult::NotSetUp;
    if (!mail.attachment.empty() && !IsReadable(mail.attachment))
        return MailResult::Failed;
    CurlHandle request;
    request.SetUrl(FormatText("smtps://%s:%d", settings.MailServer.c_str(), settings.MailPort));
    request.Set(CURLOPT_TIMEOUT, 30L);
    if (!settings.MailUsername.empty()) {
        request.Set(CURLOPT_USERNAME, settings.MailUsername.c_str());
        request.Set(CURLOPT_PASSWORD, settings.MailPassword.c_str());
    }
    request.AddHeader("Date: " + GetMailDate());
    request.AddHeader("From: " + EncodeHeader(settings.MailSender));
    request.AddHeader("To: " + EncodeHeader(settings.MailRecipient));
    request.AddHeader("Subject: " + EncodeHeader(mail.subject));
    request.Set(CURLOPT_MAIL_FROM, settings.MailSender.c_str());
    const std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> recipients(
        curl_slist_append(nullptr, settings.MailRecipient.c_str()), &curl_slist_free_all);
    request.Set(CURLOPT_MAIL_RCPT, recipients.get());
    const MimeParts parts = MakeParts(request.Get(), mail);
    request.Set(CURLOPT_MIMEPOST, parts.get());
    const CurlHandle::Result result = request.Perform();
    if (!result.Ok())
        LogLine("Mail was not sent: " + result.errorText);
    return result.Ok() ? MailResult::Sent : MailResult::Failed;
}

namespace
{

std::string StoreFeedback(const std::string& body)
{
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char name[64];
    std::strftime(name, sizeof name, "%Y-%m-%d %H-%M-%S.txt", &local);
    const std::string folder = JoinPath(GetUserDataFolder(), "feedback");
    const std::string path = JoinPath(folder, name);
    return MakeDirectories(folder) && WritePrivateFile(path, body) ? path : "";
}

} // namespace

void Reports::SendFeedback(const Mail& mail, std::function<void(MailResult, const std::string&)> done)
{
    queue.Add([mail, done = std::move(done)] {
        MailResult result = SendMail(mail);
        std::string storedAs;
        if (result == MailResult::NotSetUp) {
            storedAs = StoreFeedback(mail.body);
            result = storedAs.empty() ? MailResult::Failed : result;
        }
        RunLater([done, result, storedAs] { done(result, storedAs); });
    });
}
