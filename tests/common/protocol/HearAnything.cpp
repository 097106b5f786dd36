#include "HearAnything.h"

#include "Lines.h"

#include "common/foundations/GuiQueue.h"
#include "common/protocol/MovieAnnouncement.h"
#include "common/protocol/SignalCentre.h"
#include "common/transfer/AccountArchive.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/StoredItem.h"

#include <stdexcept>

void HearAnything(const std::string& text)
{
    SessionHolder program;
    OrderedMovieList& playList = program.state->playList;
    AddItems(*program.state);
    RecordingCommunication communication(program);
    SessionSender sender(communication);

    SignalCentre& signals = SignalCentre::GetInstance();
    const SignalConnection connections[] = {
        signals.NewMovies.Connect(
            [&](auto&, auto&, const MovieAnnouncement& announcement) { announcement.AddTo(playList); }),
        signals.PlaylistReceived.Connect(
            [&](auto&, const std::vector<MovieIndex>& order, bool) { playList.SetPlayList(order); }),
        signals.SetAccount.Connect([&](auto&, MovieIndex movieIndex, const std::string& account) {
            try {
                StoredItem(playList, movieIndex).transferAccount = ReadAccount(account);
            } catch (const std::runtime_error&) {
            }
        })};
    for (const char* jid : {"key@rooms/ann", "key@rooms", "key@rooms/me"}) {
        sender.SendState("key@rooms", 1, 1);
        sender.SendTextUpdateText("key@rooms", "x", "y");
        communication.OnGroupChatBody(jid, text);
        while (GuiQueue::RunNext()) {
        }
    }
}
