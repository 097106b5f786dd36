#include "widgets/preferences/AccountForm.h"

#include "common/foundations/Text.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/FTPAccount.h"
#include "common/transfer/HTTPAccount.h"
#include "common/transfer/S3Account.h"
#include "common/transfer/SFTPAccount.h"
#include "widgets/preferences/StoredAccounts.h"

#include <algorithm>
#include <iterator>

static constexpr const char* policies[] = {"Fixed", "High", "Fair", "Low"}; // by FASPAccount::Policy

bool AccountForm::CanSave() const
{
    if (name.empty())
        return false;
    if (type == AccountType::S3)
        return !bucket.empty() && !keyId.empty() && !secret.empty();
    if (type == AccountType::Faspex)
        return !faspexHost.empty() && !faspexUserName.empty();
    return !server.empty();
}

void AccountForm::Reset()
{
    for (std::string* text : {&name, &server, &userName, &password, &bucket, &region, &keyId, &secret,
                              &s3Path, &faspexHost, &faspexUserName, &faspexPassword})
        text->clear();
    path = "/";
    policy = "Adaptive";
    encryption = "None";
    targetRate = "50000";
    minimumRate = "5000";
    sshPort = "33001";
    resume = verifyCertificate = true;
    autodetectBandwidth = asperaLog = false;
}

void AccountForm::SetType(AccountType chosen)
{
    type = chosen;
    if (type == AccountType::Ftp || type == AccountType::Http) {
        useSsl = false; // first: the port of SSL would not work without it
        verifyCertificate = true;
        SetDefaultPort();
    } else if (type == AccountType::Sftp) {
        port = "22";
    } else if (type == AccountType::Aspera) {
        asperaAutoDelete = asperaEncrypt = false;
        port = "33001";
    } else if (type == AccountType::Faspex) {
        faspexEncrypt = faspexAutoDelete = faspexLog = false;
    }
}

void AccountForm::SetDefaultPort()
{
    if (type == AccountType::Http)
        port = useSsl ? "443" : "80";
    else if (type == AccountType::Ftp)
        port = useSsl && implicitSsl ? "990" : "21";
}

/// The usual port follows the change, another one stays.
template <class Change> static void KeepOwnPort(AccountForm& form, Change change)
{
    const std::string before = form.port;
    form.SetDefaultPort();
    const bool wasUsual = form.port == before;
    change();
    if (wasUsual)
        form.SetDefaultPort();
    else
        form.port = before;
}

void AccountForm::SetImplicitSsl(bool isImplicit)
{
    KeepOwnPort(*this, [&] { implicitSsl = isImplicit; });
}

/// Without a host when there is none to be told from the rest, as in an IPv6 address.
static URL ReadAddress(const std::string& server)
{
    URL address(server.find("://") == std::string::npos ? "ftp://" + server : server);
    address.scheme = StringToLower(address.scheme); // phones begin a line with "Https"
    return address;
}

static bool HasOwnPort(const URL& url)
{
    URL usual;
    usual.SetScheme(url.scheme);
    return url.port != usual.port;
}

void AccountForm::SpreadAddress()
{
    const URL address = ReadAddress(server);
    if (address.host.empty())
        return;
    server = address.host;
    // What is protected at this address must not be sent in the clear.
    KeepOwnPort(*this, [&] {
        if (type == AccountType::Ftp && address.scheme == "sftp") {
            SetType(AccountType::Sftp);
        } else if (!useSsl && address.scheme == (type == AccountType::Http ? "https" : "ftps")) {
            useSsl = true;
            implicitSsl = address.port != 21; // there SSL begins in the middle
        }
    });
    if (HasOwnPort(address))
        port = std::to_string(address.port);
    if (address.GetPath() != "/" && (path.empty() || path == "/"))
        path = address.GetPath();
    if (userName.empty()) {
        userName = address.user;
        if (password.empty())
            password = address.password;
    }
}

// -- From an account

static std::string GetShownPath(const URL& url)
{
    return url.directory + (url.directory.ends_with('/') ? "" : "/") + url.fileName;
}

static void ReadFlags(const FileTransferAccount& account, AccountForm& form)
{
    form.writeLog = account.writeLog;
    form.encrypt = account.encryptFiles;
    form.autoDelete = account.autoDeleteDownload;
}

static void ReadFtp(const FTPAccount& account, AccountForm& form)
{
    form.type = AccountType::Ftp;
    form.useSsl = account.useTls;
    form.implicitSsl = account.implicitTls;
    form.verifyCertificate = account.verifyCertificate;
    form.passive = account.passive;
    form.extendedPassive = account.extendedPassive;
    ReadFlags(account, form);
}

static void ReadS3(const S3Account& account, const std::string& secret, AccountForm& form)
{
    form.type = AccountType::S3;
    form.bucket = account.bucket;
    form.region = account.region;
    form.keyId = account.keyId;
    form.secret = secret;
    form.s3Path = GetShownPath(account.url);
    ReadFlags(account, form);
}

/// As it is typed into the one field for it. The usual port of transfers stands for the service's usual one.
static std::string GetFaspexServer(const URL& url)
{
    if (!HasOwnPort(url))
        return url.host;
    const std::string address = url.GetServerAddress(); // faspex://host:port/
    const size_t begin = address.find("://") + 3;
    return address.substr(begin, address.size() - begin - 1);
}

static void ReadFaspex(const FASPEXAccount& account, const std::string& password, AccountForm& form)
{
    form.type = AccountType::Faspex;
    form.faspexHost = GetFaspexServer(account.url);
    form.faspexUserName = account.url.user;
    form.faspexPassword = password;
    form.faspexAutoDelete = account.autoDeleteDownload;
    form.faspexLog = account.writeAsperaLog;
    form.faspexEncrypt = account.encryptFiles;
}

static void ReadAspera(const FASPAccount& account, AccountForm& form)
{
    form.type = AccountType::Aspera;
    form.targetRate = std::to_string(account.targetRate);
    form.minimumRate = std::to_string(account.minimumRate);
    form.policy = policies[account.policy >= 0 && account.policy < FASPAccount::Low ? account.policy
                                                                                    : int(FASPAccount::Low)];
    form.encryption = account.encryption != 0 ? "AES 128" : "None";
    form.sshPort = std::to_string(account.sshPort);
    form.autodetectBandwidth = account.autodetectBandwidth;
    form.resume = account.resume;
    form.asperaLog = account.writeAsperaLog;
    form.asperaEncrypt = account.encryptFiles;
    form.asperaAutoDelete = account.autoDeleteDownload;
}

void AccountForm::Read(const FileTransferAccount& account, const SavedPasswordList& passwords)
{
    const std::string saved = FindSavedPassword(account, passwords);
    name = account.name;
    server = account.url.host;
    path = GetShownPath(account.url);
    port = std::to_string(account.url.port);
    if (const auto* s3 = dynamic_cast<const S3Account*>(&account))
        return ReadS3(*s3, saved, *this);
    if (const auto* faspex = dynamic_cast<const FASPEXAccount*>(&account))
        return ReadFaspex(*faspex, saved, *this);
    userName = account.url.user;
    password = saved;
    if (const auto* aspera = dynamic_cast<const FASPAccount*>(&account)) {
        ReadAspera(*aspera, *this);
    } else if (const auto* ftp = dynamic_cast<const FTPAccount*>(&account)) {
        ReadFtp(*ftp, *this);
    } else if (const auto* sftp = dynamic_cast<const SFTPAccount*>(&account)) {
        type = AccountType::Sftp;
        verifyCertificate = sftp->verifyCertificate;
        ReadFlags(account, *this);
    } else if (const auto* http = dynamic_cast<const HTTPAccount*>(&account)) {
        type = AccountType::Http;
        useSsl = http->useTls;
        verifyCertificate = http->verifyCertificate;
    }
}

// -- Into an account

/// The path is always a folder's.
static void WritePath(const std::string& path, URL& url)
{
    url.directory = path.empty() || path.ends_with('/') ? path : path + "/";
    url.fileName.clear();
}

static void WriteServer(const AccountForm& form, const char* scheme, URL& url)
{
    url.SetScheme(scheme);
    if (form.type != AccountType::Aspera)
        url.SetPort(ParseInt(form.port));
    url.SetHostFromText(form.server);
    WritePath(form.path, url);
    url.user = form.userName;
    url.password = form.password;
}

/// An enciphered file differs from the item's, so its content is not checked.
static void WriteFlags(bool encrypt, bool autoDelete, FileTransferAccount& account)
{
    account.encryptFiles = account.skipContentCheck = encrypt;
    account.requiresTrackerLogin = false;
    account.autoDeleteDownload = autoDelete;
}

static void WriteFtp(const AccountForm& form, FTPAccount& account)
{
    account.useTls = form.useSsl;
    account.implicitTls = form.implicitSsl;
    account.verifyCertificate = form.verifyCertificate;
    account.passive = form.passive;
    account.extendedPassive = form.extendedPassive;
    WriteServer(form, form.useSsl ? "ftps" : "ftp", account.url);
}

static void WriteS3(const AccountForm& form, S3Account& account)
{
    account.bucket = form.bucket;
    account.region = form.region;
    account.keyId = form.keyId;
    account.secretAccessKey = form.secret;
    account.url.SetScheme("s3");
    account.url.host = form.bucket + ".s3.amazonaws.com";
    WritePath(form.s3Path, account.url);
}

static void WriteAspera(const AccountForm& form, FASPAccount& account)
{
    account.targetRate = ParseInt(form.targetRate);
    account.minimumRate = ParseInt(form.minimumRate);
    account.policy =
        int(std::find(std::begin(policies), std::end(policies) - 1, form.policy) - std::begin(policies));
    account.encryption = form.encryption == "AES 128";
    account.sshPort = ParseInt(form.sshPort);
    account.autodetectBandwidth = form.autodetectBandwidth;
    account.resume = form.resume;
    account.writeAsperaLog = form.asperaLog;
    WriteFlags(form.asperaEncrypt, form.asperaAutoDelete, account);
    WriteServer(form, "fasp", account.url);
}

static void WriteFaspex(const AccountForm& form, FASPEXAccount& account)
{
    const URL service = ReadAddress(form.faspexHost);
    account.url.SetScheme("faspex");
    if (HasOwnPort(service))
        account.url.port = service.port;
    account.url.SetHostFromText(service.host.empty() ? form.faspexHost : service.host);
    account.url.user = form.faspexUserName;
    account.url.password = form.faspexPassword;
    account.writeAsperaLog = form.faspexLog;
    WriteFlags(form.faspexEncrypt, form.faspexAutoDelete, account);
}

void AccountForm::Write(FileTransferAccount& account) const
{
    account.name = name;
    switch (type) {
    case AccountType::Aspera:
        return WriteAspera(*this, dynamic_cast<FASPAccount&>(account));
    case AccountType::Faspex:
        return WriteFaspex(*this, dynamic_cast<FASPEXAccount&>(account));
    case AccountType::Http:
        dynamic_cast<HTTPAccount&>(account).useTls = useSsl;
        dynamic_cast<HTTPAccount&>(account).verifyCertificate = verifyCertificate;
        return WriteServer(*this, useSsl ? "https" : "http", account.url);
    case AccountType::Ftp:
        WriteFtp(*this, dynamic_cast<FTPAccount&>(account));
        break;
    case AccountType::Sftp:
        dynamic_cast<SFTPAccount&>(account).verifyCertificate = verifyCertificate;
        WriteServer(*this, "sftp", account.url);
        break;
    case AccountType::S3:
        WriteS3(*this, dynamic_cast<S3Account&>(account));
        break;
    }
    account.writeLog = writeLog;
    WriteFlags(encrypt, autoDelete, account);
}
