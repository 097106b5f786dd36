#include "TestCertificates.h"

#include <gtest/gtest.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

#include <atomic>
#include <filesystem>
#include <unistd.h>

namespace
{
void SetName(X509_NAME* name, const std::string& commonName)
{
    if (!commonName.empty())
        X509_NAME_add_entry_by_NID(name, NID_commonName, MBSTRING_UTF8,
                                   reinterpret_cast<const unsigned char*>(commonName.data()),
                                   static_cast<int>(commonName.size()), -1, 0);
}

void AddNames(X509* certificate, const TestCertificates::Wish& wish)
{
    if (wish.dnsNames.empty() && !wish.withAddress)
        return;
    GENERAL_NAMES* names = GENERAL_NAMES_new();
    const auto add = [&](int type, ASN1_STRING* value, const std::string& data) {
        ASN1_STRING_set(value, data.data(), static_cast<int>(data.size())); // zero bytes too
        GENERAL_NAME* name = GENERAL_NAME_new();
        GENERAL_NAME_set0_value(name, type, value);
        sk_GENERAL_NAME_push(names, name);
    };
    if (wish.withAddress)
        add(GEN_IPADD, ASN1_OCTET_STRING_new(), "\x7F" + std::string(2, '\0') + "\1");
    for (const std::string& name : wish.dnsNames)
        add(GEN_DNS, ASN1_IA5STRING_new(), name);
    X509_add1_ext_i2d(certificate, NID_subject_alt_name, names, 0, 0);
    GENERAL_NAMES_free(names);
}

X509* MakeCertificate(const TestCertificates::Wish& wish, const std::string& issuer, EVP_PKEY* key,
                      EVP_PKEY* issuerKey)
{
    static std::atomic<int> serial = 1;
    X509* certificate = X509_new();
    X509_set_version(certificate, 2);
    ASN1_INTEGER_set(X509_get_serialNumber(certificate), serial++);
    X509_gmtime_adj(X509_getm_notBefore(certificate), -2 * 86400);
    X509_gmtime_adj(X509_getm_notAfter(certificate), wish.expired ? -86400 : 86400);
    X509_set_pubkey(certificate, key);
    SetName(X509_get_subject_name(certificate), wish.commonName);
    SetName(X509_get_issuer_name(certificate), issuer);
    if (issuer == wish.commonName) {
        BASIC_CONSTRAINTS* authority = BASIC_CONSTRAINTS_new();
        authority->ca = 1;
        X509_add1_ext_i2d(certificate, NID_basic_constraints, authority, 1, 0);
        BASIC_CONSTRAINTS_free(authority);
    }
    AddNames(certificate, wish);
    X509_sign(certificate, issuerKey, EVP_sha256());
    return certificate;
}
} // namespace

TestCertificates::TestCertificates() : key(EVP_RSA_gen(2048)), foreignKey(EVP_RSA_gen(2048))
{
    std::string name = std::filesystem::temp_directory_path() / "quorvane-test-XXXXXX";
    FILE* file = fdopen(mkstemp(name.data()), "w");
    certificates.push_back(MakeCertificate({"Authority"}, "Authority", key, key));
    PEM_write_X509(file, certificates.back());
    fclose(file);
    caFile = name;
}

TestCertificates::~TestCertificates()
{
    for (ssl_ctx_st* server : servers)
        SSL_CTX_free(server);
    for (x509_st* certificate : certificates)
        X509_free(certificate);
    EVP_PKEY_free(key);
    EVP_PKEY_free(foreignKey);
    std::filesystem::remove(caFile);
}

x509_st* TestCertificates::Make(const Wish& wish)
{
    certificates.push_back(MakeCertificate(wish, "Authority", key, wish.foreign ? foreignKey : key));
    return certificates.back();
}

ssl_ctx_st* TestCertificates::MakeServer(const Wish& wish)
{
    SSL_CTX* server = SSL_CTX_new(TLS_server_method());
    EXPECT_EQ(SSL_CTX_use_certificate(server, Make(wish)), 1);
    EXPECT_EQ(SSL_CTX_use_PrivateKey(server, key), 1);
    servers.push_back(server);
    return server;
}
