#pragma once

#include <string>

class FileTransferAccount;
class SavedPasswordList;

/// In the order of the choice that offers them.
enum class AccountType { Ftp, Sftp, Aspera, Faspex, S3, Http };

/// A transfer account as the user edits it: the texts and ticks of all fields, also of those that the chosen
/// type hides. It knows no window.
struct AccountForm {
    AccountType type = AccountType::Ftp;
    std::string name;

    // FTP, SFTP, HTTP and Aspera
    std::string server, userName, password, path = "/", port = "21";

    // FTP; some also for SFTP, HTTP and S3
    bool passive = false, extendedPassive = false;
    bool writeLog = false, autoDelete = false, encrypt = false;
    bool useSsl = false, implicitSsl = true, verifyCertificate = true;

    std::string bucket, region, keyId, secret, s3Path = "/";

    // Aspera
    std::string targetRate = "50000", minimumRate = "5000", policy = "High", encryption = "None",
                sshPort = "22";
    bool resume = false, autodetectBandwidth = false;
    bool asperaAutoDelete = false, asperaEncrypt = false, asperaLog = false;

    std::string faspexHost, faspexUserName, faspexPassword;
    bool faspexEncrypt = false, faspexAutoDelete = false, faspexLog = false;

    bool operator==(const AccountForm&) const = default;

    bool CanSave() const; ///< the name and what the type needs are there
    void Reset();         ///< for a new account; the type, the port and most ticks stay
    void SetType(AccountType chosen);
    void SetImplicitSsl(bool isImplicit); ///< the usual port follows, another one stays
    void SetDefaultPort();                ///< of FTP or HTTP, with or without SSL
    /// People paste whole addresses as server: each part goes into its own field.
    void SpreadAddress();

    /// Fills the fields of the account's type, with the password that is saved for its server and user.
    void Read(const FileTransferAccount& account, const SavedPasswordList& passwords);
    /// `account` is of the form's type.
    void Write(FileTransferAccount& account) const;
};
