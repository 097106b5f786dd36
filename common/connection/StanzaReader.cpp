/*
 * Scans XML as a state machine that keeps its place between calls, so a tag, name or reference may
 * be split anywhere between two calls of Add. Next drives Scan until a token is whole, the bytes
 * run out or a fault is set. Scan leaves text, values and CDATA to SkipTo, which runs through them
 * quickly, and gives the rest to ScanTag one character at a time. Two kinds of trouble are kept
 * apart: `fault` ends the reading for good, while `excess` marks a stanza that is still followed
 * to its end and then dropped.
 */
#include "common/connection/StanzaReader.h"

#include "common/foundations/Text.h"

#include <algorithm>

namespace
{
// An element opened inside 200 open ones marks the stanza for skipping. An empty tag at that depth
// does not, as it never joins openElements.
constexpr size_t depthLimit = 200;
constexpr size_t deepestFollowed = 1'000'000; ///< to find the end of a stanza that is skipped
constexpr int referenceLimit = 10;
constexpr int attributeLimit = 200; ///< in one tag, where they are compared with each other
constexpr int partLimit = 200'000;  ///< of a stanza: each takes far more memory than its text
constexpr std::string_view cdataOpening = "<![CDATA[", cdataEnd = "]]>", streamName = "stream:stream";

bool IsBlank(char c)
{
    return c == ' ' || c == '\t' || c == '\r' || c == '\n';
}

/// Characters that stand in no XML text, whichever way it is written.
bool IsForbidden(char c)
{
    // The cast matters where char is signed: a UTF-8 byte such as 0xC3 would be negative there and
    // count as forbidden.
    return static_cast<unsigned char>(c) < ' ' && !IsBlank(c);
}

bool StartsName(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || static_cast<signed char>(c) < 0;
}

bool ContinuesName(char c)
{
    return StartsName(c) || (c >= '0' && c <= '9') || c == ':' || c == '-' || c == '.';
}
} // namespace

void StanzaReader::Add(std::string_view received)
{
    // Only the beginning of a token is ever moved, so the work stays in proportion to the bytes.
    buffer.erase(0, start);
    // Has to come before `start` becomes 0. With start 40 and position 55 the open token keeps its
    // 15 scanned bytes, and scanning resumes at 15.
    position -= start;
    start = 0;
    buffer += received;
}

StanzaReader::Token StanzaReader::Next(std::string& text)
{
    found = Token::More;
    Scan();
    while (found == Token::Stanza && excess) {
        // The mark is cleared along with the report, so the next stanza begins without it. The
        // loop goes on because the buffer may already hold that one.
        onSkipped(std::exchange(excess, nullptr));
        start = position;
        found = Token::More;
        Scan();
    }
    if (!fault.empty())
        return Token::Broken;
    if (found == Token::More)
        return found;
    // A token that fills the whole buffer is moved out, which spares copying a large stanza. The
    // clear is needed because a moved-from string has no defined content.
    if (start == 0 && position == buffer.size()) {
        text = std::move(buffer);
        buffer.clear();
        position = 0;
    } else {
        text.assign(buffer, start, position - start);
        start = position;
    }
    return found;
}

void StanzaReader::Scan()
{
    while (found == Token::More && fault.empty() && position < buffer.size()) {
        switch (state) {
        case State::Text:
            ScanText();
            break;
        case State::Value:
            ScanValue();
            break;
        case State::Cdata:
            ScanCdata();
            break;
        default:
            ScanTag(buffer[position++]);
        }
        // Measured on unfinished and skipped stanzas too, so the buffer cannot grow without end
        // while an element stays open.
        if (position - start > sizeLimit)
            Break("a stanza is too large");
    }
}

/// Goes to the next such character and past it. False before that: at the end of what there is, at a
/// reference, and for what may not stand here.
bool StanzaReader::SkipTo(char wanted, char forbidden)
{
    const char* const end = buffer.data() + buffer.size();
    const char* place = buffer.data() + position;
    // Within CDATA an ampersand is plain text, so the third stop character is made equal to the
    // wanted one and has no effect.
    const char reference = state == State::Cdata ? wanted : '&';
    while (place != end && *place != wanted && *place != forbidden && *place != reference &&
           !IsForbidden(*place))
        ++place;
    position = static_cast<size_t>(place - buffer.data());
    if (place == end)
        return false;
    ++position;
    if (*place == wanted)
        return true;
    if (*place != reference) {
        Break("a forbidden character");
        return false;
    }
    // The ampersand is already behind `position`. ScanReference reads on from here and goes back
    // to Text or Value through the saved state.
    stateAfterReference = state;
    referenceSize = 0;
    state = State::Reference;
    return false;
}

void StanzaReader::ScanText()
{
    if (openElements.empty()) {
        // Blanks between stanzas keep connections alive; they are not collected.
        while (position < buffer.size() && IsBlank(buffer[position]))
            ++position;
        start = position;
        if (position < buffer.size() && buffer[position] != '<')
            return Break("text between stanzas");
    }
    // '\0' adds no stop of its own, as IsForbidden refuses it anyway.
    if (SkipTo('<', '\0'))
        state = State::TagStart;
}

void StanzaReader::ScanValue()
{
    if (SkipTo(quote, '<'))
        state = State::InTag;
}

void StanzaReader::ScanCdata()
{
    // A '>' within the section changes nothing, and Scan calls again from behind it. An empty
    // section is accepted: if its content would begin at 12, the end mark brings the place to 15,
    // which is 12 + 3.
    if (SkipTo('>', '\0') && position - start >= cdataStart + cdataEnd.size() &&
        std::string_view(buffer).substr(position - cdataEnd.size(), cdataEnd.size()) == cdataEnd)
        state = State::Text;
}

/// The tree would take everything up to the next semicolon for the reference, tags included.
void StanzaReader::ScanReference(char c)
{
    // For "amp;" referenceSize is 3 at the semicolon. A semicolon right after the ampersand fails
    // this test and breaks, as does an eleventh character.
    if (c == ';' && referenceSize > 0)
        state = stateAfterReference;
    else if ((!ContinuesName(c) && c != '#') || ++referenceSize > referenceLimit)
        Break("a malformed reference");
}

void StanzaReader::ScanTag(char c)
{
    // The place of `c` itself, since Scan has already moved `position` past it.
    const size_t place = position - 1 - start;
    switch (state) {
    case State::Reference:
        return ScanReference(c);
    case State::TagStart:
        return StartTag(c);
    case State::OpeningName:
        if (ContinuesName(c))
            return;
        // The character that ends the name may be '>', '/' or a blank, so InTag has to judge the
        // same one.
        nameEnd = place;
        state = State::InTag;
        [[fallthrough]];
    case State::InTag:
        if (c == '>')
            return EndOpeningTag(false);
        if (c == '/')
            state = State::EmptyTagEnd;
        else if (StartsName(c))
            state = State::AttributeName;
        else if (!IsBlank(c))
            Break("a malformed tag");
        return;
    case State::AttributeName:
        if (c == '=')
            state = State::BeforeValue;
        else if (!ContinuesName(c) && !IsBlank(c))
            Break("a malformed attribute");
        return;
    case State::BeforeValue:
        if (c == '"' || c == '\'')
            StartValue(c);
        else if (!IsBlank(c))
            Break("an attribute without quotes");
        return;
    case State::EmptyTagEnd:
        return c == '>' ? EndOpeningTag(true) : Break("a malformed tag");
    case State::ClosingName:
        if (c == '>')
            return EndClosingTag();
        // The name may have no gaps. For a closing tag of "ab" at the start of a token, nameEnd
        // goes from 2 to 3 to 4; a letter after a blank no longer meets it and breaks.
        if (ContinuesName(c) && nameEnd == place)
            nameEnd = place + 1;
        else if (!IsBlank(c))
            Break("a malformed closing tag");
        return;
    case State::CdataStart:
        if (c != cdataOpening[place - cdataStart])
            return Break("a comment or declaration within the stream");
        if (place - cdataStart + 1 == cdataOpening.size()) {
            // Until now this was the place of the opening bracket. From here on it is where the
            // content begins, which ScanCdata relies on.
            cdataStart = place + 1;
            state = State::Cdata;
        }
        return;
    case State::Declaration:
        if (c == '>')
            return EndDeclaration();
        if (c == '<' || IsForbidden(c))
            Break("a malformed declaration");
        return;
    default:
        return;
    }
}

void StanzaReader::StartTag(char c)
{
    // A closing name begins after the slash. An opening name begins with `c` itself, hence the
    // step back below.
    nameStart = nameEnd = position - start;
    if (c == '/') {
        state = State::ClosingName;
    } else if (StartsName(c)) {
        --nameStart;
        attributes = 0;
        CountPart();
        state = State::OpeningName;
    } else if (c == '!' && !openElements.empty()) {
        cdataStart = position - 2 - start;
        state = State::CdataStart;
        CountPart();
    } else if (c == '?' && openElements.empty()) {
        state = State::Declaration;
    } else {
        Break("a malformed tag");
    }
}

void StanzaReader::StartValue(char c)
{
    quote = c;
    state = State::Value;
    CountPart();
    if (++attributes > attributeLimit)
        excess = "too many attributes";
}

void StanzaReader::CountPart()
{
    // A tag joins openElements only at its end, so the count stays at 1 throughout the outermost
    // tag, which restarts it for each stanza. The attributes of that tag are limited by
    // attributeLimit alone.
    parts = openElements.empty() ? 1 : parts + 1;
    if (parts > partLimit)
        excess = "it has too many parts";
}

void StanzaReader::EndOpeningTag(bool empty)
{
    state = State::Text;
    // The stream's own tag is not put on openElements, so the stanzas inside it count as outermost
    // elements.
    if (openElements.empty() && GetName() == streamName) {
        found = Token::StreamStart;
    } else if (empty) {
        if (openElements.empty())
            found = Token::Stanza;
    } else if (openElements.size() == deepestFollowed) {
        Break("elements are nested too deeply");
    } else {
        if (openElements.size() == depthLimit)
            excess = "elements are nested too deeply";
        openElements.emplace_back(nameStart, nameEnd);
    }
}

void StanzaReader::EndClosingTag()
{
    state = State::Text;
    const std::string_view name = GetName();
    if (openElements.empty()) {
        if (name != streamName)
            return Break("a closing tag without its opening one");
        found = Token::StreamEnd;
        return;
    }
    // `start` does not move while elements are open, so the stored places still point at the
    // opening name.
    const auto [nameOfOpen, endOfOpen] = openElements.back();
    openElements.pop_back();
    if (std::string_view(buffer).substr(start + nameOfOpen, endOfOpen - nameOfOpen) != name)
        Break("a closing tag that does not fit");
    else if (openElements.empty())
        found = Token::Stanza;
}

void StanzaReader::EndDeclaration()
{
    const std::string declaration = StringToLower(std::string_view(buffer).substr(start, position - start));
    const size_t encoding = declaration.find("encoding");
    if (declaration.compare(0, 5, "<?xml") != 0 || declaration[declaration.size() - 2] != '?')
        return Break("a processing instruction within the stream");
    // A declaration that names no encoding passes.
    if (encoding != std::string::npos && declaration.find("utf-8", encoding) == std::string::npos &&
        declaration.find("us-ascii", encoding) == std::string::npos)
        return Break("another encoding than UTF-8");
    // The declaration is dropped, and scanning goes on to the next token without reporting it.
    start = position;
    state = State::Text;
}

void StanzaReader::Break(const char* reason)
{
    // The first reason stays. As nothing clears it, each later Next gives Broken.
    if (fault.empty())
        fault = reason;
}

std::string_view StanzaReader::GetName() const
{
    return std::string_view(buffer).substr(start + nameStart, nameEnd - nameStart);
}
