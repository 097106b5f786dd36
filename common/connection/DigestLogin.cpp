/*
 * Builds the client's answer to a DIGEST-MD5 challenge and checks the server's. MakeDigestAnswer
 * takes nonce and realm out of the challenge and computes both proofs at once; the caller keeps
 * the DigestAnswer until the second challenge comes, for HasServerProof to compare.
 */
#include "common/connection/DigestLogin.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Text.h"

std::string DigestChallengeValue(std::string_view challenge, std::string_view name)
{
    const std::string field = std::string(name) + "=\"";
    for (size_t place = challenge.find(field); place != std::string_view::npos;
         place = challenge.find(field, place + 1)) {
        // In `cnonce="1",nonce="2"` a search for nonce first hits place 1, right after the c, and
        // has to go on to the one after the comma.
        if (place > 0 && challenge[place - 1] != ',')
            continue;
        const size_t start = place + field.size();
        // Without a closing quote the value runs to the end of the challenge.
        return std::string(challenge.substr(start, challenge.find('"', start) - start));
    }
    return "";
}

std::string MakeClientNonce()
{
    std::string nonce;
    for (int part = 0; part < 5; ++part)
        nonce += std::to_string(RandomNumber(1000));
    return nonce;
}

DigestAnswer MakeDigestAnswer(std::string_view challenge, const std::string& user,
                              const std::string& password, const std::string& serviceDomain,
                              const std::string& clientNonce)
{
    const std::string nonce = DigestChallengeValue(challenge, "nonce");
    const std::string realm = DigestChallengeValue(challenge, "realm");
    const std::string uri = "xmpp/" + serviceDomain;

    Hasher login(HashKind::Md5);
    login.Add(user + ":" + realm + ":" + password);
    // The first hash goes in as raw bytes, the outer one comes out as hex; DIGEST-MD5 wants
    // exactly this mix.
    const std::string secret = HashHex(HashKind::Md5, login.Bytes() + ":" + nonce + ":" + clientNonce);
    const auto prove = [&](const std::string& method) {
        const std::string request = HashHex(HashKind::Md5, method + ":" + uri);
        return HashHex(HashKind::Md5, secret + ":" + nonce + ":00000001:" + clientNonce + ":auth:" + request);
    };

    DigestAnswer answer;
    // The server's proof is the same computation with an empty method, so the hashed request
    // begins with a colon.
    answer.serverProof = prove("");
    answer.text = "username=\"" + user + "\",realm=\"" + realm + "\",nonce=\"" + nonce + "\",cnonce=\"" +
                  clientNonce + "\",nc=00000001,qop=auth,digest-uri=\"" + uri +
                  "\",response=" + prove("AUTHENTICATE") + ",charset=utf-8";
    return answer;
}

bool HasServerProof(std::string_view challenge, const DigestAnswer& answer)
{
    for (const std::string& field : SplitString(challenge, ','))
        if (field == "rspauth=" + answer.serverProof || field == "rspauth=\"" + answer.serverProof + "\"")
            return true;
    return false;
}
