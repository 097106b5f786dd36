#include "common/documents/SessionFile.h"
#include "common/foundations/Files.h"
#include "tests/common/operations/TestSession.h"
#include "tests/support/FullSession.h"

namespace
{
/// Another computer's program without a server.
struct Program {
    Program()
    {
        SessionState& state = *session.controller->GetState();
        state.isGuest = false;
        state.sessionActive = true;
        state.AddParticipant("offline");
        state.participants["offline"].displayName = "Zoë";
        session.controller->CreateSessionWindow();
    }
    SessionState& State() { return *session.controller->GetState(); }
    SessionOperations& Operations() { return session.controller->GetOperations(); }

    HeadlessSession<RecordingCommunication, RecordingView> session{"key@offline"};
};

class SessionFiles : public TestSession
{
protected:
    SessionFiles()
    {
        home.Put("films/été & 日本.mov", "640 480 100");
        home.Put("films/still.png", "64 48 1");
        home.Put("note.png", "a picture");
        SessionSnapshot full = FullSession(home / "films");
        full.annotations.SetFrameMarker(5, 0, FrameMarker("me", "", "Label", home / "note.png"));
        written = WriteSessionXml(full);
        home.Put("full.qvj", written);
    }
    std::string written;
};
} // namespace

TEST_F(SessionFiles, GoFromProgramToProgramWithoutADifference)
{
    Program first, second;
    ASSERT_EQ(first.Operations().OpenSessionFile(home / "full.qvj"), 1);
    EXPECT_TRUE(first.State().saved);
    ASSERT_TRUE(first.Operations().SaveSession(home / "first.qvj"));
    // Items get new numbers, and their frame rates from the files.
    for (const auto& [old, now] : {std::pair("movieIndex=\"5\"", "movieIndex=\"0\""),
                                   {"movieIndex=\"3\"", "movieIndex=\"1\""},
                                   {"movieIndex=\"7\"", "movieIndex=\"2\""},
                                   {">7;3<", ">2;1<"},
                                   {" framesPerSecond=\"23.976\"", ""}})
        ReplaceAll(written, old, now);
    EXPECT_EQ(TestHome::Slurp(home / "first.qvj"), written);

    ASSERT_EQ(second.Operations().OpenSessionFile(home / "first.qvj"), 1);
    ASSERT_TRUE(second.Operations().SaveSession(home / "second.qvj"));
    EXPECT_EQ(TestHome::Slurp(home / "second.qvj"), written);
}
