#include "common/transfer/AccountArchive.h"

#include "common/foundations/Text.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/FTPAccount.h"
#include "common/transfer/HTTPAccount.h"
#include "common/transfer/S3Account.h"
#include "common/transfer/SFTPAccount.h"
#include "common/transfer/SafeStreamAccount.h"

#include <boost/archive/impl/archive_serializer_map.ipp>
#include <boost/archive/impl/basic_text_iarchive.ipp>
#include <boost/archive/impl/text_iarchive_impl.ipp>
#include <boost/archive/text_iarchive.hpp>
#include <boost/archive/text_oarchive.hpp>
#include <boost/serialization/export.hpp>
#include <boost/serialization/shared_ptr.hpp>
#include <boost/serialization/string.hpp>
#include <boost/serialization/vector.hpp>

#include <sstream>
#include <stdexcept>
#include <typeinfo>

namespace
{

/// Reads text archives of strangers: no text and no list in it can be longer than the archive, so none makes
/// the program ask for gigabytes.
class AccountReader : public boost::archive::text_iarchive_impl<AccountReader>
{
    using Base = boost::archive::text_iarchive_impl<AccountReader>;

public:
    AccountReader(std::istream& stream, size_t size) : Base(stream, 0), size(size) { init(); }

    std::shared_ptr<FileTransferAccount> ReadWhole();
    FileTransferAccount* begun = nullptr; ///< the account that is being read

    template <class T> void load(T& value) { Base::load(value); }
    void load(std::string& text)
    {
        text.resize(LoadCount());
        is.get(); // the blank after the length
        if (!text.empty() && !is.read(text.data(), static_cast<std::streamsize>(text.size())))
            throw std::runtime_error("the text ends early");
    }
    void load(boost::serialization::collection_size_type& count)
    {
        count = boost::serialization::collection_size_type(LoadCount());
    }

private:
    size_t LoadCount()
    {
        size_t count = 0;
        Base::load(count);
        if (count > size)
            throw std::runtime_error("longer than the archive");
        return count;
    }

    size_t size;
};

/// How Boost.Serialization makes the object that it then reads.
template <class Account> void load_construct_data(AccountReader& archive, Account* place, const unsigned int)
{
    archive.begun = ::new (place) Account();
}

} // namespace

namespace boost::archive
{
template class detail::archive_serializer_map<AccountReader>;
template class basic_text_iarchive<AccountReader>;
template class text_iarchive_impl<AccountReader>;
} // namespace boost::archive

BOOST_SERIALIZATION_REGISTER_ARCHIVE(AccountReader)
BOOST_SERIALIZATION_ASSUME_ABSTRACT(FileTransferAccount)

namespace boost::serialization
{

template <class Archive, class... Fields> void Store(Archive& archive, Fields&... fields)
{
    (void(archive & fields), ...);
}

template <class Archive> void StoreUrl(Archive& archive, URL& url)
{
    Store(archive, url.scheme, url.host, url.port, url.directory, url.fileName, url.user, url.query);
}

/// The fields that all accounts have. Each class stores them itself, under its own version, and makes itself
/// known as an account.
template <class Archive, class Account>
void StoreAccount(Archive& archive, Account& account, unsigned version)
{
    void_cast_register<Account, FileTransferAccount>();
    std::string folder; // where an account's files are kept is up to whoever reads it
    Store(archive, account.name, folder, account.resume);
    StoreUrl(archive, account.url);
    Store(archive, account.writeLog);
    if (version >= 2)
        Store(archive, account.hostsMedia);
    if (version >= 3)
        Store(archive, account.skipContentCheck, account.requiresTrackerLogin);
    if (version >= 4)
        Store(archive, account.autoDeleteDownload);
    if (version >= 5)
        Store(archive, account.randomNames, account.encryptFiles);
}

template <class Archive> void serialize(Archive& archive, FTPAccount& account, unsigned version)
{
    StoreAccount(archive, account, version);
    Store(archive, account.useTls, account.implicitTls, account.passive, account.extendedPassive);
    Store(archive, account.verifyCertificate);
}

template <class Archive> void serialize(Archive& archive, SFTPAccount& account, unsigned version)
{
    StoreAccount(archive, account, version);
    Store(archive, account.verifyCertificate);
}

template <class Archive> void serialize(Archive& archive, HTTPAccount& account, unsigned version)
{
    StoreAccount(archive, account, version);
    Store(archive, account.useTls, account.verifyCertificate);
    if (version >= 6)
        Store(archive, account.trackerFieldList);
}

template <class Archive> void serialize(Archive& archive, S3Account& account, unsigned version)
{
    StoreAccount(archive, account, version);
    Store(archive, account.bucket, account.keyId, account.region);
}

template <class Archive, class Account> void StoreAspera(Archive& archive, Account& account, unsigned version)
{
    StoreAccount(archive, account, version);
    Store(archive, account.targetRate, account.minimumRate, account.policy, account.encryption,
          account.sshPort);
    std::string logFolder; // as the other folder
    Store(archive, account.autodetectBandwidth, logFolder, account.writeAsperaLog);
}

template <class Archive> void serialize(Archive& archive, FASPAccount& account, unsigned version)
{
    StoreAspera(archive, account, version);
}

template <class Archive> void serialize(Archive& archive, FASPEXAccount& account, unsigned version)
{
    StoreAspera(archive, account, version);
    Store(archive, account.packageFiles);
}

template <class Archive> void serialize(Archive& archive, SafeStreamAccount& account, unsigned version)
{
    StoreAccount(archive, account, version);
    Store(archive, account.processing, account.mediaId);
}

} // namespace boost::serialization

BOOST_CLASS_VERSION(FTPAccount, 5)
BOOST_CLASS_VERSION(SFTPAccount, 5)
BOOST_CLASS_VERSION(HTTPAccount, 6)
BOOST_CLASS_VERSION(S3Account, 5)
BOOST_CLASS_VERSION(FASPAccount, 5)
BOOST_CLASS_VERSION(FASPEXAccount, 5)
BOOST_CLASS_VERSION(SafeStreamAccount, 5)
BOOST_CLASS_EXPORT(FTPAccount)
BOOST_CLASS_EXPORT(SFTPAccount)
BOOST_CLASS_EXPORT(HTTPAccount)
BOOST_CLASS_EXPORT(S3Account)
BOOST_CLASS_EXPORT(FASPAccount)
BOOST_CLASS_EXPORT(FASPEXAccount)
BOOST_CLASS_EXPORT(SafeStreamAccount)

std::shared_ptr<FileTransferAccount> AccountReader::ReadWhole()
{
    std::shared_ptr<FileTransferAccount> account;
    try {
        *this >> account;
    } catch (...) {
        delete begun; // Boost leaks what it could not finish
        throw;
    }
    return account;
}

namespace
{

void Clean(std::string& text)
{
    text = ToValidUtf8(text);
}

void CleanUrl(FileTransferAccount& account)
{
    URL& url = account.url;
    for (std::string* text : {&url.host, &url.directory, &url.fileName, &url.user, &url.query})
        Clean(*text);
    url.scheme = StringToLower(url.scheme);
    if (!url.scheme.empty()) {
        const std::shared_ptr<FileTransferAccount> expected = MakeAccountForScheme(url.scheme);
        if (!expected || typeid(*expected) != typeid(account))
            throw std::runtime_error("the address is of another kind");
    }
    if (url.port < 0 || url.port > 65535)
        throw std::runtime_error("no such port");
}

/// Texts and numbers of a stranger, brought into the form that the program's own have.
void CleanAccount(FileTransferAccount& account)
{
    for (std::string* text : {&account.name, &account.trackerFieldList})
        Clean(*text);
    CleanUrl(account);
    if (auto* const s3 = dynamic_cast<S3Account*>(&account))
        for (std::string* text : {&s3->bucket, &s3->keyId, &s3->region})
            Clean(*text);
    if (auto* const aspera = dynamic_cast<FASPAccount*>(&account)) {
        if (aspera->policy < FASPAccount::Fixed || aspera->policy > FASPAccount::Low)
            aspera->policy = FASPAccount::High;
        if (aspera->sshPort < 1 || aspera->sshPort > 65535)
            aspera->sshPort = FASPAccount().sshPort;
    }
    if (auto* const faspex = dynamic_cast<FASPEXAccount*>(&account))
        for (std::string& file : faspex->packageFiles)
            Clean(file);
    if (auto* const safeStream = dynamic_cast<SafeStreamAccount*>(&account))
        Clean(safeStream->mediaId);
}

} // namespace

std::string WriteAccount(const std::shared_ptr<FileTransferAccount>& account)
{
    std::ostringstream stream;
    {
        boost::archive::text_oarchive archive(stream);
        archive << account;
    }
    return stream.str();
}

std::shared_ptr<FileTransferAccount> ReadAccount(const std::string& text)
{
    try {
        std::istringstream stream(text);
        AccountReader archive(stream, text.size());
        const std::shared_ptr<FileTransferAccount> account = archive.ReadWhole();
        if (!account)
            throw std::runtime_error("it is empty");
        CleanAccount(*account);
        return account;
    } catch (const std::exception& error) { // of boost, or no memory
        throw std::runtime_error(std::string("Not a transfer account: ") + error.what());
    }
}
