// The log-in by DIGEST-MD5 (RFC 2831), in which both sides prove that they know the password.
#pragma once

#include <string>
#include <string_view>

/// The quoted value of a field of a challenge; the field stands at the beginning or right after a comma.
/// Empty when there is none.
std::string DigestChallengeValue(std::string_view challenge, std::string_view name);

/// Digits from the system's random source.
std::string MakeClientNonce();

struct DigestAnswer {
    std::string text;        ///< to send
    std::string serverProof; ///< what a server that knows the password answers
};
DigestAnswer MakeDigestAnswer(std::string_view challenge, const std::string& user,
                              const std::string& password, const std::string& serviceDomain,
                              const std::string& clientNonce);

/// Whether the server's second challenge holds the proof.
bool HasServerProof(std::string_view challenge, const DigestAnswer& answer);
