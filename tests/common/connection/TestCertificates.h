#pragma once

#include <string>
#include <vector>

struct ssl_ctx_st;
struct x509_st;
struct evp_pkey_st;

/// An authority of the test's own and servers with certificates from it.
class TestCertificates
{
public:
    struct Wish {
        std::string commonName;
        std::vector<std::string> dnsNames;
        bool withAddress = false; ///< 127.0.0.1 among the names
        bool foreign = false;     ///< from an authority that nobody knows
        bool expired = false;
    };

    TestCertificates();
    ~TestCertificates();
    TestCertificates(const TestCertificates&) = delete;
    TestCertificates& operator=(const TestCertificates&) = delete;

    const std::string& GetCaFile() const { return caFile; }
    x509_st* Make(const Wish& wish);          ///< lives as long as this object
    ssl_ctx_st* MakeServer(const Wish& wish); ///< so does this

private:
    evp_pkey_st *key, *foreignKey;
    std::vector<x509_st*> certificates;
    std::vector<ssl_ctx_st*> servers;
    std::string caFile;
};
