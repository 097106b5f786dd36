/*
 * Decides whether the peer of a TLS stream may pass for the host that was called. The verified
 * chain comes first, then the names: where the certificate has subject alternative names, their
 * DNS entries decide alone, and the common name counts only when that extension is absent. No
 * state is kept, and the certificate stays the caller's.
 */
#include "common/connection/CertificateCheck.h"

#include "common/foundations/Text.h"

#include <openssl/ssl.h>
#include <openssl/x509v3.h>

#include <memory>

namespace
{
// Takes the stored length and looks for no terminator, so a zero byte inside a name stays visible
// to the callers. The view borrows from the string and must not outlive it.
std::string_view GetText(const ASN1_STRING* text)
{
    return {reinterpret_cast<const char*>(ASN1_STRING_get0_data(text)), size_t(ASN1_STRING_length(text))};
}

int CheckSubjectAltNames(const std::string& host, const X509* certificate)
{
    int found = 0; // -1: the certificate has no such extension
    const std::unique_ptr<GENERAL_NAMES, decltype(&GENERAL_NAMES_free)> names(
        static_cast<GENERAL_NAMES*>(X509_get_ext_d2i(certificate, NID_subject_alt_name, &found, nullptr)),
        GENERAL_NAMES_free);
    // An extension that cannot be decoded or occurs twice also gives null, but with another value
    // than -1, so it does not lead to the common name.
    if (!names)
        return found == -1 ? CertificateHasNoAltNames : CertificateOfOtherHost;
    for (int i = 0; i < sk_GENERAL_NAME_num(names.get()); ++i) {
        const GENERAL_NAME* entry = sk_GENERAL_NAME_value(names.get(), i);
        if (entry->type != GEN_DNS)
            continue;
        const std::string_view name = GetText(entry->d.dNSName);
        if (name.find('\0') != std::string_view::npos)
            return CertificateNameMalformed;
        if (MatchCertificateName(host, name))
            return CertificateMatches;
    }
    return CertificateOfOtherHost;
}

int CheckCommonName(const std::string& host, const X509* certificate)
{
    const X509_NAME* subject = X509_get_subject_name(certificate);
    const int place = X509_NAME_get_index_by_NID(subject, NID_commonName, -1);
    const X509_NAME_ENTRY* entry = place < 0 ? nullptr : X509_NAME_get_entry(subject, place);
    const ASN1_STRING* text = entry ? X509_NAME_ENTRY_get_data(entry) : nullptr;
    if (!text)
        return CertificateFailed;
    const std::string_view name = GetText(text);
    if (name.find('\0') != std::string_view::npos)
        return CertificateNameMalformed;
    return MatchCertificateName(host, name) ? CertificateMatches : CertificateOfOtherHost;
}
} // namespace

int CheckTlsServer(const std::string& host, const ssl_st* stream)
{
    // OpenSSL reports X509_V_OK even when the peer sent no certificate, so CheckCertificateHost
    // has to test for null as well.
    if (!stream || SSL_get_verify_result(stream) != X509_V_OK)
        return CertificateFailed;
    return CheckCertificateHost(host, SSL_get0_peer_certificate(stream));
}

int CheckCertificateHost(const std::string& host, const x509_st* certificate)
{
    if (host.empty() || !certificate)
        return CertificateFailed;
    const int result = CheckSubjectAltNames(host, certificate);
    return result == CertificateHasNoAltNames ? CheckCommonName(host, certificate) : result;
}

bool MatchCertificateName(std::string_view host, std::string_view name)
{
    if (name.substr(0, 1) == "*") {
        const size_t dot = host.find('.');
        if (dot == 0 || dot == std::string_view::npos || name.size() < 3)
            return false;
        // "*.example.org" and "login.example.org" both become ".example.org" and match;
        // "a.login.example.org" leaves ".login.example.org" and does not.
        host.remove_prefix(dot);
        name.remove_prefix(1);
    }
    return !name.empty() && StringToLower(host) == StringToLower(name);
}
