#include "common/connection/StanzaReader.h"

#include <gtest/gtest.h>

#include <vector>

namespace
{
using Token = StanzaReader::Token;

struct Reading {
    std::vector<std::string> stanzas;
    std::string fault;
};

Reading Read(const std::string& stream, size_t pieceSize, size_t sizeLimit = 1 << 20)
{
    StanzaReader reader(sizeLimit);
    Reading result;
    for (size_t place = 0; place < stream.size(); place += pieceSize) {
        reader.Add(std::string_view(stream).substr(place, pieceSize));
        std::string text;
        for (Token token; (token = reader.Next(text)) != Token::More;) {
            if (token == Token::Broken) {
                result.fault = reader.GetFault();
                return result;
            }
            result.stanzas.push_back(text);
        }
    }
    return result;
}

std::string Nest(int levels)
{
    std::string opening, closing;
    for (int level = 0; level < levels; ++level) {
        opening += "<a>";
        closing += "</a>";
    }
    return opening + closing;
}
} // namespace

TEST(StanzaReader, CutsTheStreamAtWholeStanzas)
{
    const std::vector<std::string> stanzas = {
        "<stream:stream xmlns='jabber:client' to=\"a>b\">",
        "<stream:features/>",
        "<message from='a/b'><body>1 > 0, a raw \"quote' and\r\na line</body></message>",
        "<presence to='it says \"/>\"' />",
        "<iq><query a = \"/iq>\"  b='1'/><query></query ></iq>",
        "<a b='&lt;&#13;'>&#x0D;&amp;<b/>&quot;</a>",
        "<a><a/><a><![CDATA[&</a>]]]]><![CDATA[>]]></a></a>",
        "<m>\xC3\xA9\xE9</m>",
        Nest(200),
        "</stream:stream>"};
    std::string stream = "<?xml version='1.0' encoding='UTF-8'?> ";
    for (const std::string& stanza : stanzas)
        stream += stanza + "\r\n ";
    for (const size_t pieceSize : {size_t(1), size_t(2), size_t(7), stream.size()})
        EXPECT_EQ(Read(stream, pieceSize).stanzas, stanzas) << pieceSize;
}

TEST(StanzaReader, RefusesWhatIsNoStanza)
{

    std::string nestedByReferences = "<a>"; // TinyXML sees another element within each
    for (int i = 0; i < 300; ++i)
        nestedByReferences += "<b>&#</b>#1;";
    const std::vector<std::string> streams = {"hello",
                                              "<a></b>",
                                              "</a>",
                                              "<a><b></a></b>",
                                              "<a b='<'/>",
                                              "<a b=c/>",
                                              "<a =''/>",
                                              "<a/ >",
                                              "< a/>",
                                              "<a><1/></a>",
                                              "<!DOCTYPE a [<!ENTITY b 'c'>]>",
                                              "<a><!-- - --></a>",
                                              "<a><?b?></a>",
                                              "<?b?>",
                                              "<?xml version='1.0' encoding='UTF-16'?>",
                                              std::string("<a>\0</a>", 8),
                                              std::string("\xFF\xFE<\0a\0", 6),
                                              "<a><![CDATA[\x01]]></a>",

                                              nestedByReferences + "</a>",
                                              "<a>&#b<b/>#x1;</a>",
                                              "<a>Tom & Jerry</a>",
                                              "<a b='&;'/>",
                                              "<a>&#x00000000D;</a>",
                                              "<a>" + std::string(1000, 'x'),
                                              "<a b='" + std::string(1000, 'x')};
    for (const std::string& stream : streams)
        for (const size_t pieceSize : {size_t(1), stream.size()})
            EXPECT_NE(Read(stream, pieceSize, stream.size() > 2000 ? 1 << 20 : 900).fault, "")
                << stream.substr(0, 100);
}

TEST(StanzaReader, SkipsAStanzaBeyondItsLimitsAndGoesOn)
{
    std::string attributes = "<a";
    for (int i = 0; i < 201; ++i)
        attributes += " b" + std::to_string(i) + "=''";
    std::string elements = "<a>";
    for (int i = 0; i < 200'000; ++i)
        elements += "<b/>";
    for (const std::string& stanza : {Nest(250), attributes + "/>", elements + "</a>"}) {
        const Reading reading = Read("<first/>" + stanza + stanza + "<last/>", 4096);
        EXPECT_EQ(reading.fault, "");
        EXPECT_EQ(reading.stanzas, (std::vector<std::string>{"<first/>", "<last/>"}));
    }
}

TEST(StanzaReader, ReadsALongStanzaInOnePass)
{
    // Anything quadratic would take minutes.
    const std::string piece(16 * 1024, 'x');
    StanzaReader reader;
    std::string text;
    reader.Add("<a/><message><body>");
    ASSERT_EQ(reader.Next(text), Token::Stanza);
    for (int i = 0; i < 20 * 64; ++i) {
        reader.Add(piece);
        ASSERT_EQ(reader.Next(text), Token::More);
    }
    reader.Add("</body></message>");
    ASSERT_EQ(reader.Next(text), Token::Stanza);
    EXPECT_EQ(text.size(), 20 * 64 * piece.size() + 32);
}
