#pragma once

#include "common/connection/ConnectionSettings.h"

#include <atomic>
#include <memory>
#include <string>

class StanzaStream;
class TiXmlDocument;

/// The way from a fresh connection to the point at which the session service takes requests. Every step
/// throws a RunEnd when it fails.
class ServerLogin
{
public:
    ServerLogin(StanzaStream& stream, const ConnectionSettings& settings, std::atomic<unsigned>& nextStanzaId,
                const std::string& user, const std::string& resource);

    void LogIn(const std::string& password);

    /// The name as the service has it: in lower case, ";" for "@".
    static std::string MakeUserName(const std::string& user);
    static bool IsGuest(const std::string& user) { return MakeUserName(user) == "guest"; }

    // What the account says; known after LogIn.
    int accountLimit = 0;
    bool middleFlag = false;

private:
    void OpenStream();
    void Compress();
    void Authenticate(const std::string& password);
    void Bind();
    void ReadAccount();
    void RequestOwnRooms();

    std::unique_ptr<TiXmlDocument> ReadAnswer();
    void SendIq(const char* type, const std::string& to, const std::string& content);

    StanzaStream& stream;
    const ConnectionSettings& settings;
    std::atomic<unsigned>& nextStanzaId;
    const std::string userName, resource;
    std::string organisationName;
    bool compressionOffered = false;
};
