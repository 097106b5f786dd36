#include "common/connection/CertificateCheck.h"

#include "TestCertificates.h"

#include <gtest/gtest.h>

TEST(CertificateCheck, NamesFitByOneTable)
{
    struct Case {
        const char *host, *name;
        bool matches;
    };
    const Case cases[] = {
        {"a.example.com", "a.example.com", true},
        {"A.Example.com", "a.eXample.COM", true},
        {"a.example.com", "example.com", false},
        {"a.example.com", "*.example.com", true},
        {"b.a.example.com", "*.example.com", false},
        {"example.com", "*.example.com", false},
        {".example.com", "*.example.com", false},
        {"a.example.com", "*", false},
        {"a.example.com", "*example.com", false},
        {"a.example.com", "*.", false},
        {"a", "*", false},
        {"a.example.com", "a.*.com", false},
        {"a.example.com", "", false},
    };
    for (const Case& test : cases)
        EXPECT_EQ(MatchCertificateName(test.host, test.name), test.matches) << test.host << " " << test.name;
}

TEST(CertificateCheck, OneCodeForEachKindOfCertificate)
{
    TestCertificates certificates;
    const std::string withZero("a.example.com\0.evil.com", 23);
    const std::pair<TestCertificates::Wish, int> cases[] = {
        {{"other", {"b.example.com", "a.example.com"}}, 0},
        {{"a.example.com", {"b.example.com"}}, 1}, // the common name counts only without the others
        {{"a.example.com", {}, true}, 1},
        {{"a.example.com", {}}, 0},
        {{"b.example.com", {}}, 1},
        {{"", {}}, 4},
        {{withZero, {}}, 3},
        {{"", {"b.example.com", withZero, "a.example.com"}}, 3},
        {{"", {"*.example.com"}}, 0},
    };
    for (const auto& [wish, code] : cases)
        EXPECT_EQ(CheckCertificateHost("a.example.com", certificates.Make(wish)), code)
            << wish.commonName << " " << (wish.dnsNames.empty() ? "" : wish.dnsNames[0]);
    EXPECT_EQ(CheckCertificateHost("a.example.com", nullptr), 4);
    EXPECT_EQ(CheckTlsServer("a.example.com", nullptr), 4);
}
