// Feeds hostile streams to the reader of stanzas and the tree behind it.
#include "common/connection/StanzaReader.h"
#include "common/connection/Xml.h"

#include <tinyxml.h>

#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

namespace
{
using Token = StanzaReader::Token;

std::vector<std::string> Read(std::string_view stream, size_t pieceSize)
{
    StanzaReader reader(4096);
    std::vector<std::string> tokens;
    std::string text;
    for (size_t place = 0; place < stream.size(); place += pieceSize) {
        reader.Add(stream.substr(place, pieceSize));
        for (Token token; (token = reader.Next(text)) != Token::More;) {
            if (token == Token::Broken)
                return tokens;
            tokens.push_back(text);
        }
    }
    return tokens;
}

/// Counts the elements by their tags: "<" stands nowhere else but in sections of plain text.
size_t CountTags(const std::string& stanza)
{
    size_t count = 0;
    for (size_t place = 0; (place = stanza.find('<', place)) != std::string::npos; ++place)
        if (stanza.compare(place, 9, "<![CDATA[") == 0)
            place = stanza.find("]]>", place);
        else
            count += stanza[place + 1] != '/';
    return count;
}

size_t CountElements(const TiXmlElement* element)
{
    size_t count = 0;
    for (; element; element = element->NextSiblingElement())
        count += 1 + CountElements(element->FirstChildElement());
    return count;
}
} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    TiXmlBase::SetCondenseWhiteSpace(false);
    const std::string_view stream(reinterpret_cast<const char*>(data), size);
    const std::vector<std::string> stanzas = Read(stream, 1);
    if (stanzas != Read(stream, size + 1) || stanzas != Read(stream, 3))
        std::abort(); // the pieces must make no difference
    for (const std::string& stanza : stanzas)
        if (const auto document = ParseXmlString(stanza)) {
            const TiXmlElement* root = document->RootElement();
            if (CountElements(root) != CountTags(stanza) || root->NextSibling())
                std::abort(); // the tree must see what the reader has seen
            const std::string text = ElementText(root);
            const auto again = ParseXmlString(WriteElement("a", {{"b", text}}, XmlText(text)));
            if (!again)
                std::abort(); // what was read can be sent
        }
    return 0;
}

#ifndef WITH_LIBFUZZER
int main(int argc, char** argv)
{
    for (int i = 1; i < argc; ++i) {
        std::ifstream file(argv[i], std::ios::binary);
        const std::string bytes(std::istreambuf_iterator<char>(file), {});
        LLVMFuzzerTestOneInput(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
    }
}
#endif
