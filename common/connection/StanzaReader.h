#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// Cuts the server's stream into stanzas, whatever pieces it arrives in, in one pass. It refuses everything
/// that is no plain XML, and stanzas above 256 MB. What TinyXML, which reads the stanzas, could not bear is
/// skipped, since any participant can have it passed on: nesting above 200 levels, more than 200 attributes
/// or 200,000 parts.
class StanzaReader
{
public:
    explicit StanzaReader(size_t sizeLimit = size_t(256) << 20) : sizeLimit(sizeLimit) {}

    enum class Token {
        More,        ///< nothing whole yet
        StreamStart, ///< the opening tag of the stream
        Stanza,      ///< one element with all that it holds
        StreamEnd,   ///< the closing tag of the stream
        Broken       ///< nothing more is read; GetFault tells why
    };

    void Add(std::string_view received);
    Token Next(std::string& text);
    const std::string& GetFault() const { return fault; }

    std::function<void(const std::string& reason)> onSkipped = [](const std::string&) {};

private:
    enum class State {
        Text,
        TagStart,
        OpeningName,
        InTag,
        AttributeName,
        BeforeValue,
        Value,
        Reference,
        EmptyTagEnd,
        ClosingName,
        CdataStart,
        Cdata,
        Declaration
    };

    void Scan();
    bool SkipTo(char wanted, char forbidden);
    void ScanText();
    void ScanValue();
    void ScanCdata();
    void ScanReference(char c);
    void ScanTag(char c);
    void StartTag(char c);
    void StartValue(char c);
    void CountPart();
    void EndOpeningTag(bool empty);
    void EndClosingTag();
    void EndDeclaration();
    void Break(const char* reason);
    std::string_view GetName() const;

    const size_t sizeLimit;
    std::string buffer;
    size_t start = 0;    ///< of the token that is being read
    size_t position = 0; ///< everything before it was looked at
    State state = State::Text, stateAfterReference = State::Text;
    int referenceSize = 0;
    char quote = 0;
    size_t nameStart = 0, nameEnd = 0; ///< from `start`, as all places below
    size_t cdataStart = 0;
    int attributes = 0;                                  ///< of the tag
    int parts = 0;                                       ///< elements, attributes and sections of the stanza
    std::vector<std::pair<size_t, size_t>> openElements; ///< where their names begin and end
    Token found = Token::More;
    const char* excess = nullptr; ///< why the stanza is skipped
    std::string fault;
};
