// The notes window with 2,000 notes, and the chat with 10,000 messages.
#include "benchmarks/widgets/WindowSteps.h"
#include "widgets/controls/MultiLineInput.h"
#include "widgets/notes/FrameMarkerDialog.h"
#include "widgets/notes/NotesGrid.h"
#include "widgets/session/ChatView.h"

namespace
{

using NotesAndChat = WindowSteps;

TEST_F(NotesAndChat, Notes)
{
    AttachNotesWindow(*frame);
    AddFilm(0, Demo("test_video_1.mov"));
    ChooseItem(*OpenOnce(Command_ShowNotes, "Notes").FindWindow(10343), "Frames");
    for (int number = 0; number < 2000; ++number) {
        const std::string path = home / (std::to_string(number) + ".png");
        wxImage(256, 144).SaveFile(wxString::FromUTF8(path));
        std::string text;
        for (int word = 0; word < 60; ++word)
            text += FormatText("word%d ", number + word);
        controller->GetState()->GetDisplayStore()->SetFrameMarker(0, number,
                                                                  {"me", text, "Label", path, true});
    }
    NotesGrid& grid = FrameMarkerDialog::instance->GetCurrentNotesGrid();
    Do([&] { frame->RunCommand(Command_ShowNotes); },
       [&] { return FrameMarkerDialog::instance->IsActive(); });
    ASSERT_EQ(grid.GetRowCount(), 2000);
    Print("notes.open");
    for (int row = 0; row < 2000; row += 100)
        Do([&] { grid.ScrollRowIntoView(row); });
    Print("notes.scroll");
    Do([&] { frame->OnSessionChange(SessionChange::Drawings); });
    Do([&] { grid.BeginEdit(1000); });
    Do([&] { Find<MultiLineInput>(grid).WriteText(L"x"); });
    Do([&] { grid.EndEdit(); });
    Print("notes.edit");
}

TEST_F(NotesAndChat, Chat)
{
    const auto& view = Find<ChatView>(OpenOnce(Command_BuddyList, "Buddy List"));
    const auto say = [&] { communication.Say("me", "CHAT;a%20message%20of%20the%20usual%20length"); };
    const auto shows = [&](int messages) {
        return [&view, messages] { return view.GetNumberOfLines() > 3 * messages; };
    };
    for (int count = 0; count < 10000; ++count)
        Step(say);
    Do([&] { frame->RunCommand(Command_BuddyList); }, shows(10000));
    Print("chat.open");
    Do(say, shows(10001));
    Print("chat.message");
    controller->GetState()->chatText.clear();
    Do([&] { frame->UpdateUserInterface(); }, [&] { return view.IsEmpty(); });
    Print("chat.clear");
}

} // namespace
