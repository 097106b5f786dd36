#include "common/connection/ServerLogin.h"

#include "common/connection/DigestLogin.h"
#include "common/connection/StanzaStream.h"
#include "common/connection/Xml.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Text.h"

#include <tinyxml.h>

namespace
{
constexpr const char* saslNamespace = "urn:ietf:params:xml:ns:xmpp-sasl";
constexpr const char* pubsubNamespace = "http://jabber.org/protocol/pubsub";
} // namespace

std::string ServerLogin::MakeUserName(const std::string& user)
{
    std::string name = StringToLower(user);
    ReplaceAll(name, "@", ";");
    return name;
}

ServerLogin::ServerLogin(StanzaStream& stream, const ConnectionSettings& settings,
                         std::atomic<unsigned>& nextStanzaId, const std::string& user,
                         const std::string& resource)
    : stream(stream), settings(settings), nextStanzaId(nextStanzaId), userName(MakeUserName(user)),
      resource(resource)
{
}

void ServerLogin::LogIn(const std::string& password)
{
    OpenStream();
    if (compressionOffered)
        Compress();
    Authenticate(password);
    OpenStream();
    Bind();
    if (!IsGuest(userName)) {
        ReadAccount();
        RequestOwnRooms();
    }
}

void ServerLogin::OpenStream()
{
    stream.Send("<?xml version=\"1.0\"?><stream:stream xmlns:stream=\"http://etherx.jabber.org/streams\" "
                "xmlns=\"jabber:client\" to=\"" +
                XmlText(settings.serviceDomain) + "\" version=\"1.0\">");
    std::string opening;
    if (stream.Read(opening, settings.answerLimit) != StanzaReader::Token::StreamStart)
        throw RunEnd{RunEnd::Lost, "the server did not open the stream"};
    compressionOffered = ReadAnswer()->RootElement()->FirstChildElement("compression");
}

void ServerLogin::Compress()
{
    stream.Send(WriteElement("compress", {{"xmlns", "http://jabber.org/protocol/compress"}},
                             WriteElement("method", {}, "zlib")));
    if (ReadAnswer()->RootElement()->ValueStr() == "failure")
        return;
    stream.StartCompression();
    OpenStream();
}

void ServerLogin::Authenticate(const std::string& password)
{
    const auto readChallenge = [this](const char* expected) {
        const auto answer = ReadAnswer();
        if (answer->RootElement()->ValueStr() != expected)
            throw RunEnd{RunEnd::Refused, "the server has refused the log-in"};
        return Base64Decode(ElementText(answer->RootElement()));
    };
    stream.Send(WriteElement("auth", {{"xmlns", saslNamespace}, {"mechanism", "DIGEST-MD5"}}));
    const DigestAnswer answer = MakeDigestAnswer(readChallenge("challenge"), userName, password,
                                                 settings.serviceDomain, MakeClientNonce());
    stream.Send(WriteElement("response", {{"xmlns", saslNamespace}}, Base64Encode(answer.text)));
    if (!HasServerProof(readChallenge("challenge"), answer))
        throw RunEnd{RunEnd::Refused, "the server does not know the password"};
    stream.Send(WriteElement("response", {{"xmlns", saslNamespace}}));
    readChallenge("success");
}

void ServerLogin::Bind()
{
    SendIq("set", "",
           WriteElement("bind", {{"xmlns", "urn:ietf:params:xml:ns:xmpp-bind"}},
                        WriteElement("resource", {}, XmlText(resource))));
    const auto answer = ReadAnswer();
    if (const TiXmlElement* error = answer->RootElement()->FirstChildElement("error"))
        throw RunEnd{TextOrEmpty(error->Attribute("code")) == "405" ? RunEnd::Closed : RunEnd::Lost,
                     "the server has refused the resource"};
    SendIq("set", "", WriteElement("session", {{"xmlns", "urn:ietf:params:xml:ns:xmpp-session"}}));
    ReadAnswer();
}

void ServerLogin::ReadAccount()
{
    SendIq("get", userName + "@" + settings.serviceDomain, WriteElement("vCard", {{"xmlns", "vcard-temp"}}));
    const auto answer = ReadAnswer();
    const TiXmlElement* card = answer->RootElement()->FirstChildElement("vCard");
    const TiXmlElement* organisation = card ? card->FirstChildElement("ORG") : nullptr;
    organisationName = ChildElementText(organisation, "ORGNAME");
    accountLimit = ParseInt(ChildElementText(organisation, "ORGUNIT"));
    middleFlag = card && ChildElementText(card->FirstChildElement("N"), "MIDDLE") == "true";
}

void ServerLogin::RequestOwnRooms()
{
    const std::string service = "pubsub." + settings.serviceDomain;
    const std::string node = "home/" + settings.serviceDomain + "/" + organisationName + "/muc_rooms";
    const std::string subscriber = userName + "@" + settings.serviceDomain + "/" + resource;
    SendIq("set", service,
           WriteElement("pubsub", {{"xmlns", pubsubNamespace}},
                        WriteElement("subscribe", {{"node", node}, {"jid", subscriber}})));
    // Here the service reads the node's name from an element, not from an attribute.
    SendIq("get", service,
           WriteElement("pubsub", {{"xmlns", pubsubNamespace}},
                        WriteElement("items", {}, WriteElement("node", {}, XmlText(node)))));
}

std::unique_ptr<TiXmlDocument> ServerLogin::ReadAnswer()
{
    auto answer = ParseXmlString(stream.ReadStanza(settings.answerLimit));
    if (!answer)
        throw RunEnd{RunEnd::Lost, "a stanza cannot be read"};
    const TiXmlElement& stanza = *answer->RootElement();
    if (stanza.ValueStr() == "stream:error" && stanza.FirstChildElement()) // "host-unknown": a wrong domain
        throw RunEnd{RunEnd::Lost, "the server reports " + stanza.FirstChildElement()->ValueStr()};
    return answer;
}

void ServerLogin::SendIq(const char* type, const std::string& to, const std::string& content)
{
    const std::string id = FormatText("%x", nextStanzaId++);
    stream.Send(to.empty() ? WriteElement("iq", {{"type", type}, {"id", id}}, content)
                           : WriteElement("iq", {{"type", type}, {"id", id}, {"to", to}}, content));
}
