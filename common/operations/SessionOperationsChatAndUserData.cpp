// Texts that everybody gets: chat, the names of the session and of this user, and user data.
#include "common/operations/ISessionView.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/SessionSender.h"
#include "common/scripts/UserScriptDebugLog.h"
#include "common/session/SessionState.h"

void SessionOperations::SetSessionUserData(const std::string& text)
{
    if (!State().IsSessionActive())
        return;
    State().SetUserData(text);
    LogSessionUserData(text);
    Sender().SendSessionUserdata(Room(), text);
}

void SessionOperations::SetMovieUserData(MovieIndex movie, const std::string& text)
{
    if (!State().IsSessionActive() || !State().playList.IsMovieIndexValid(movie))
        return;
    State().SetMovieUserData(movie, text);
    LogMovieUserData(State().playList.GetEntry(movie).fileName, text);
    Sender().SendMovieUserdata(Room(), movie, text);
}

void SessionOperations::SetSessionSubject(const std::string& name)
{
    State().subject = name;
    Sender().SendSessionSubject(Room(), name);
    View().OnSessionChange(SessionChange::Everything);
}

void SessionOperations::SendChat(const std::string& text)
{
    Sender().SendChat(Room(), text);
}

void SessionOperations::SetUserInfo(const std::string& name, uint32_t colour)
{
    const std::string userId = State().ownUserId.Copy();
    State().AddParticipant(userId);
    State().participants[userId].displayName = name;
    State().participants[userId].drawingColour = colour;
    Sender().SendUserInfo(Room(), name, colour);
    View().OnSessionChange(SessionChange::Participants);
}
