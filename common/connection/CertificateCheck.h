// Whether a TLS server is the one it was called by. The check belongs on the very stream that carries the
// log-in.
#pragma once

#include <string>
#include <string_view>

struct ssl_st;
struct x509_st;

enum CertificateResult {
    CertificateMatches = 0,
    CertificateOfOtherHost = 1,
    CertificateHasNoAltNames = 2, ///< between the two checks of names only
    CertificateNameMalformed = 3, ///< a name holds a zero byte
    CertificateFailed = 4         ///< there is none, or its chain does not end in a known certificate
};

int CheckTlsServer(const std::string& host, const ssl_st* stream);
int CheckCertificateHost(const std::string& host, const x509_st* certificate);

/// Without regard to case. "*." at the beginning of the name stands for exactly one label of the host.
bool MatchCertificateName(std::string_view host, std::string_view name);
