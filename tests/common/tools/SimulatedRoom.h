// A room and its participants in one process, where the test decides when each line arrives.
#pragma once

#include "common/foundations/GuiQueue.h"
#include "common/foundations/Text.h"
#include "common/operations/SessionOperations.h"
#include "tests/support/HeadlessSession.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/SessionDump.h"

#include <algorithm>
#include <deque>
#include <string>
#include <vector>

/// The service: gives all lines one order, numbers the items and keeps their order.
class SimulatedRoom
{
public:
    struct Line {
        std::string author, text;
    };
    std::vector<Line> history;

    void Publish(const std::string& author, const std::string& text)
    {
        const std::vector<std::string> tokens = SplitStringOnAny(text, ";");
        if (tokens[0] == "REGISTER_MOVIES_V13") {
            std::string answer = "NEW_MOVIES_V13;" + tokens[1];
            for (std::string item : std::vector(tokens.begin() + 2, tokens.end())) {
                order.push_back(std::to_string(nextNumber++));
                answer += ";" + item.insert(item.find('/'), "/" + order.back());
            }
            history.push_back({author, answer});
        } else if (tokens[0] == "REMOVE_MOVIE") {
            std::erase(order, tokens[1]);
        } else if (tokens[0] == "SET_PLAYLIST") {
            std::ranges::stable_sort(order, {}, [&](const std::string& movie) {
                return std::find(tokens.begin() + 2, tokens.end(), movie);
            });
        } else {
            history.push_back({author, text});
            return;
        }
        std::string playlist = "PLAYLIST;" + std::to_string(order.size());
        for (const std::string& movie : order)
            playlist += ";" + movie;
        history.push_back({author, playlist});
    }

private:
    std::vector<std::string> order;
    int nextNumber = 0;
};

/// A whole client. The signals of a process are told apart by the room, so each knows it by another address.
class SimulatedParticipant
{
    struct Communication : RecordingCommunication {
        using RecordingCommunication::RecordingCommunication;
        std::string UserIdForGroupChatId(const std::string& room) const override
        {
            return room + "/" + room.substr(0, room.find('@'));
        }
    };

    /// Shows the current item beside the one that it is linked with.
    struct View : PretendedView {
        bool HasSecondaryMedia() const override
        {
            const ViewState view = state->view.Copy();
            return IsMediaOpen() && !view.is360 && !view.stereoEnabled &&
                   !state->playList.GetLinkedEntry(state->currentMovieIndex)->fullPathFileName.empty();
        }
        SessionState* state = nullptr;
    };

    /// Sequences have no file of their own.
    struct FilmsAndSequences : IMediaProbe {
        bool Probe(const std::string& path, MovieListEntry& item) override
        {
            if (!item.IsRefFile())
                return films.Probe(path, item);
            item.mediaKind = MediaKind_Movie;
            item.totalFrames = 100;
            return true;
        }
        TextProbe films;
    };
    FilmsAndSequences probe;

public:
    SimulatedParticipant(SimulatedRoom& room, const std::string& name) : name(name), room(room)
    {
        session.view.state = &state;
        session.probe.realProbe = &probe;
        controller.CreateSessionWindow();
        Join();
    }

    /// Whatever the session has held, it is now what the room's history tells.
    void Join()
    {
        while (SendOne()) {
        }
        controller.SetSessionAddress("left@offline");
        controller.SelectMovieAtFrame(MovieIndex_Invalid, 0);
        for (const MovieIndex movie : state.playList.GetPlayList())
            state.RemoveMovieAnnotations(movie);
        state.playList.Clear();
        state.ClearUndo();
        state.view.Set({});
        state.userData.clear();
        state.guestsLocked = state.drawingLocked = false;
        state.exportingEncryptedMediaLocked = true;
        session.view.looping = false;
        session.communication.GetPendingEchoes().Forget(address);
        controller.SetSessionAddress(address);
        state.phase = SessionPhase::Entering;
        state.ownUserId.Set(address + "/" + name);

        heard = 0;
        Hear(address, "REPLAY_START_V13");
        while (HearOne()) {
        }
        Hear(address, "REPLAY_STOP_V13");
    }

    /// The way to the room is lost, and with it what was under way. The session goes on alone.
    void LoseConnection()
    {
        session.communication.lines.clear();
        controller.CloseRoom();
    }

    /// The oldest line that is under way reaches the room. False when there is none, as in the next.
    bool SendOne()
    {
        std::vector<std::string>& lines = session.communication.lines;
        if (lines.empty())
            return false;
        room.Publish(name, lines.front());
        lines.erase(lines.begin());
        return true;
    }
    bool HearOne()
    {
        if (heard == room.history.size())
            return false;
        const SimulatedRoom::Line& line = room.history[heard++];
        Hear(address + "/" + line.author, line.text);
        while (GuiQueue::RunNext()) {
        }
        return true;
    }

    /// All that has to be the same for everybody.
    std::string Dump()
    {
        const bool isSequence = state.playList.GetLockedEntry(state.currentMovieIndex)->IsRefFile();
        // Where an item was left is a matter of each player's clock. Whoever chooses it tells the others.
        for (const MovieIndex movie : state.playList.GetPlayList())
            if (movie != state.currentMovieIndex || isSequence)
                state.playList.ChangeEntry(
                    movie, [](MovieListEntry& item) { item.lastDisplayedFrame = 0; },
                    EntryChange::Incidental);
        std::string text = SessionDump(state).GetText();
        for (size_t at; (at = text.find(address)) != std::string::npos;)
            text.erase(at, address.size());
        if (isSequence) // nobody here knows how long it is
            return text;
        return text + FormatText("playing %d at %g, looping %d\n", controller.GetSharedFrame(),
                                 state.playback.rate, session.view.looping);
    }

    const std::string name, address = name + "@rooms";
    HeadlessSession<Communication, View> session{address};
    SessionController& controller = *session.controller;
    SessionOperations& operations = controller.GetOperations();
    SessionState& state = *controller.GetState();

private:
    void Hear(const std::string& author, const std::string& text)
    {
        session.communication.HandleServerEvent(
            {ServerEvent::ProtocolLine, address, author, SplitStringOnAny(text, ";")});
    }

    SimulatedRoom& room;
    size_t heard = 0;
};
