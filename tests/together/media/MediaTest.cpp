#include "tests/support/SessionServer.h"
#include "tests/support/TestHome.h"
#include "tests/together/review/Participant.h"

#include <string>

namespace
{

constexpr int pictures = 5;

/// A BMP file of 2 by 2 pixels.
std::string MakePicture(char grey)
{
    std::string file("BM\x46\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\x02\0\0\0\x02\0\0\0\x01\0\x18\0", 30);
    file.resize(54);
    return file + std::string(16, grey);
}

int Count(const std::string& text, const std::string& word)
{
    int count = 0;
    for (size_t at = text.find(word); at != std::string::npos; at = text.find(word, at + 1))
        ++count;
    return count;
}

} // namespace

TEST(Media, IsAddedByOneAndLocatedByTheOther)
{
    const TestHome home;
    for (int picture = 0; picture < pictures; ++picture) {
        const std::string content = MakePicture(static_cast<char>('a' + picture));
        home.Put("anna/reel/" + std::to_string(picture) + ".bmp", content);
        home.Put("ben/elsewhere/other name " + std::to_string(picture) + ".bmp", content);
    }
    home.Put("anna/notes.txt", "no media");
    {
        SessionServer server({"anna anna", "ben ben"}, home / "transcript");
        setenv("QUORVANE_LOGIN_SERVER", "localhost", 1);
        setenv("QUORVANE_LOGIN_PORT", std::to_string(server.GetPort("plain")).c_str(), 1);
        Participant anna("anna"), ben("ben");
        ASSERT_EQ(anna("join anna abc@conference.localhost Dailies"), "joined\n");
        EXPECT_EQ(anna("add " + (home / "anna")), "added 5, present 0, refused 1\n");
        std::filesystem::remove_all(home / "anna"); // ben is at another computer
        ASSERT_EQ(ben("join ben abc@conference.localhost"), "joined\n");
        EXPECT_EQ(ben("add " + (home / "ben")), "added 0, present 0, refused 0\n");
        EXPECT_EQ(ben("playlist"), "5 items, 5 with a file\n");
        EXPECT_EQ(anna("playlist"), "5 items, 5 with a file\n");
    }
    const std::string transcript = TestHome::Slurp(home / "transcript");
    EXPECT_LE(Count(transcript, "\tREGISTER_MOVIES_V13;"), pictures) << "many ask for their numbers at once";
    EXPECT_EQ(Count(transcript, "\tMOVIE_LOCATED;"), 2 * pictures);
}
