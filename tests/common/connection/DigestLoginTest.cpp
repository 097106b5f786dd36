#include "common/connection/DigestLogin.h"

#include <gtest/gtest.h>

#include <set>

TEST(DigestLogin, FindsQuotedFieldsOfAChallenge)
{
    const std::string challenge =
        R"(realm="a,xnonce=1",nonce="n 1",qop="auth",charset=utf-8,algorithm=md5-sess, late="x",open="rest)";
    const std::pair<const char*, const char*> cases[] = {
        {"realm", "a,xnonce=1"}, {"nonce", "n 1"}, {"charset", ""}, {"late", ""}, {"once", ""},
        {"open", "rest"}};
    for (const auto& [name, value] : cases)
        EXPECT_EQ(DigestChallengeValue(challenge, name), value) << name;
    EXPECT_EQ(DigestChallengeValue(R"(cnonce="1",nonce="2")", "nonce"), "2");
}

TEST(DigestLogin, AnswersAndProvesAsWrittenDown)
{
    // The digests were computed by another program.
    const DigestAnswer answer = MakeDigestAnswer(R"(realm="somerealm",nonce="OA6MG9tEQGm2hh",qop="auth")",
                                                 "some;node", "secret", "example.com", "1234567");
    EXPECT_EQ(answer.text,
              R"(username="some;node",realm="somerealm",nonce="OA6MG9tEQGm2hh",cnonce="1234567",)"
              R"(nc=00000001,qop=auth,digest-uri="xmpp/example.com",)"
              "response=7710caa479dc47ed8aa5c6d17410ac04,charset=utf-8");
    EXPECT_EQ(answer.serverProof, "fd1208f50d3ad63b038df73e3ecab05c");
    EXPECT_TRUE(HasServerProof("rspauth=" + answer.serverProof, answer));
    EXPECT_FALSE(HasServerProof("rspauth=", answer));
    EXPECT_FALSE(HasServerProof("", answer));
    EXPECT_FALSE(HasServerProof("rspauth=00000000000000000000000000000000", answer));
}

TEST(DigestLogin, NoncesDiffer)
{
    std::set<std::string> nonces;
    for (int i = 0; i < 100; ++i)
        nonces.insert(MakeClientNonce());
    EXPECT_GT(nonces.size(), 95u);
    for (const std::string& nonce : nonces) {
        EXPECT_TRUE(nonce.size() >= 5 && nonce.size() <= 15);
        EXPECT_EQ(nonce.find_first_not_of("0123456789"), std::string::npos);
    }
}
