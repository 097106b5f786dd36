/*
 * Turns lines of text into the actions of a participant in a review session, so that a script can
 * play one. The constructor fills a table from command names to handlers; Run takes the first
 * word, finds its handler and lets it read the rest of the same line. Handlers for the session,
 * the playlist, playing and viewing mostly go through the session operations. Drawing commands
 * change the local state and then send the message themselves, and those that make a drawing
 * answer with its ID, which later commands take to name it.
 */
#include "Console.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/foundations/GuiQueue.h"
#include "common/operations/SessionOperations.h"
#include "tests/support/SessionDump.h"
#include "tests/support/StoredItem.h"

#include <algorithm>

// Written by hand and not made from the table, so a command that is added with On has to be
// described here too.
const char* Console::GetUsage()
{
    return R"(review-client: a participant of a review session. Each line of the input is a command; the answer is what it
tells, and a line "." at its end.

The log-in server is $QUORVANE_LOGIN_SERVER:$QUORVANE_LOGIN_PORT. Passwords are the account's name. M is the number
of an item, F a frame, X Y a place from 0 to 1. ID names a drawing; each drawing command tells its own.

join USER ROOM [SUBJECT]   with a subject the session is new; leave
dump                       everything that the participants share; state tells "on line" or "off line"
say WORD, hear WORD        chat; hear waits until it was said
name NAME COLOUR, rename SUBJECT, userdata TEXT, lock guests|drawing|export 0|1

add NAME HASH, remove M..., order M..., group NAME M..., ungroup NAME M..., nogroup NAME, link M M, unlink M
itemdata M TEXT

select M, play RATE FRAME, range IN OUT, handles M IN OUT, rate M RATE

grade M OFFSET GAMMA, mask M WIDTH HEIGHT, aspect M WIDTH HEIGHT, zoom M SCALE X Y, mirror M 0|1 0|1
camera M H V FOV, round 0|1 FOV, compare MODE OPACITY, ghosts 0|1 BEFORE AFTER, stereo IMAGE OVERLAY

line M F X Y..., erase M F X Y..., circle M F X Y X Y, arrow M F X Y X Y [ID of a note], note M F TEXT
retext ID TEXT, move ID X Y X Y, top ID, delete ID, clear M F, undo M F, redo M F
)";
}

// Takes what is left of the line, blanks inside it included, so it has to be the last thing that a
// command reads.
std::string Words::Rest()
{
    std::string text;
    std::getline(stream >> std::ws, text);
    return text;
}

QVBox2<float> Words::Box()
{
    QVBox2<float> box;
    stream >> box.x1 >> box.y1 >> box.x2 >> box.y2;
    return box;
}

// The handlers hold the address of this console, so it must stay in its place for as long as they
// can be called.
Console::Console()
{
    AddSessionCommands();
    AddPlaylistCommands();
    AddPlayingCommands();
    AddViewingCommands();
    AddDrawingCommands();
}

// The handler gets the Words that the name was read from, so it goes on with the second word.
// Names are compared whole, with regard to case.
std::string Console::Run(const std::string& line)
{
    Words words(line);
    const auto command = commands.find(words.Word());
    return command == commands.end() ? "unknown command" : command->second(words);
}

void Console::AddSessionCommands()
{
    On("join", [this](Words& words) {
        // Values are read in declarations of their own, as C++ does not fix the order in which the
        // arguments of a call are evaluated. The handlers keep to this: at most the last value is
        // read inside the call.
        const std::string user = words.Word(), room = words.Word();
        return client.Join(user, room, words.Rest()) ? "joined" : "failed";
    });
    On("leave", [this](Words&) { client.Leave(); });
    On("dump", [this](Words&) { return SessionDump(state).GetText(); });
    On("state", [this](Words&) { return state.IsOffline() ? "off line" : "on line"; });
    On("say", [this](Words& words) { operations.SendChat(words.Word()); });
    On("hear", [this](Words& words) {
        const std::string word = words.Word();
        // Looks through the whole chat, so a word that was said before the command counts too and
        // the answer comes at once. Otherwise the queue is worked on for up to 60 seconds, which
        // lets the message arrive meanwhile.
        const auto isHeard = [&] { return std::count(client.chat.begin(), client.chat.end(), word) > 0; };
        return GuiQueue::RunUntil(isHeard, std::chrono::seconds(60)) ? "" : "nothing heard";
    });
    On("name", [this](Words& words) {
        const std::string name = words.Word();
        // Kept beyond this command: lines, circles and arrows drawn later take this colour.
        colour = words.Next<uint32_t>();
        operations.SetUserInfo(name, colour);
    });
    On("rename", [this](Words& words) { operations.SetSessionSubject(words.Rest()); });
    On("userdata", [this](Words& words) { operations.SetSessionUserData(words.Rest()); });
    On("lock", [this](Words& words) {
        const std::string what = words.Word();
        const bool locked = words.Next<bool>();
        // The two controls tell what is allowed, so they get the opposite of the lock: "lock
        // guests 1" calls SetGuestControl(false). The export setting is itself a lock and takes
        // the value as it is. A word other than guests and drawing is taken for export.
        if (what == "guests")
            client.controller->SetGuestControl(!locked);
        else if (what == "drawing")
            client.controller->SetDrawingControl(!locked);
        else
            client.controller->SetExportingEncryptedMediaLocked(locked);
    });
}

void Console::AddPlaylistCommands()
{
    On("add", [this](Words& words) {
        // An item without a file behind it: name and hash come from the line, while the kind and
        // the 100 frames are fixed, so that frames can be named in later commands.
        MovieListEntry item;
        item.fileName = words.Word();
        item.hash = words.Word();
        item.UpdateSequenceCrc();
        item.fullPathFileName = "/media/" + item.fileName; // nobody looks into it
        item.mediaKind = MediaKind_Movie;
        item.totalFrames = 100;
        operations.RegisterMovie(item);
    });
    On("remove", [this](Words& words) { client.controller->GetOperations().RemoveMovies(words.Movies()); });
    On("order", [this](Words& words) { operations.SetOrder(words.Movies()); });
    On("group", [this](Words& words) {
        const std::string name = words.Word();
        // The group is created before the items are put into it. A line without items still makes
        // the group.
        operations.AddPlaylistGroup(name);
        operations.AddMoviesToGroup(name, words.Movies());
    });
    On("ungroup", [this](Words& words) {
        const std::string name = words.Word();
        operations.SetPlaylistGroup(name, words.Movies());
    });
    On("nogroup", [this](Words& words) { operations.RemovePlaylistGroup(words.Word()); });
    On("link", [this](Words& words) {
        // The first item has to be read before the call, or the two could change places.
        const MovieIndex movie = words.Movie();
        operations.LinkMovies(movie, words.Movie());
    });
    On("unlink", [this](Words& words) { operations.UnlinkMovie(words.Movie()); });
    On("itemdata", [this](Words& words) {
        const MovieIndex movie = words.Movie();
        operations.SetMovieUserData(movie, words.Rest());
    });
}

void Console::AddPlayingCommands()
{
    On("select", [this](Words& words) { operations.SelectMovie(words.Movie()); });
    On("play", [this](Words& words) {
        // The rate comes first on the line and the frame second; "play 0 25" stands still at frame
        // 25.
        const auto rate = words.Next<float>();
        operations.SetPlayState(rate, words.Next());
    });
    On("range", [this](Words& words) {
        const int in = words.Next();
        operations.SetMoviePlayRange(in, words.Next(), true);
    });
    On("handles", [this](Words& words) {
        const MovieIndex movie = words.Movie();
        const int in = words.Next();
        operations.SetMovieHandles(movie, in, words.Next());
    });
    On("rate", [this](Words& words) {
        const MovieIndex movie = words.Movie();
        operations.SetPlaybackRate(movie, words.Next<float>());
    });
}

void Console::AddViewingCommands()
{
    On("grade", [this](Words& words) {
        const MovieIndex movie = words.Movie();
        // Starts from the grading that the item has and changes two of its fields, so that the
        // others are not reset for the participants.
        ColourSettings settings = GetItem(movie).colourSettings;
        settings.offsetAll = words.Next<float>();
        settings.gamma = words.Next<float>();
        operations.SetColourSettings(movie, settings);
    });
    On("mask", [this](Words& words) {
        const MovieIndex movie = words.Movie();
        // A copy of the item's mask, so that what the line does not name is kept. It is centred
        // last, since its place depends on the ratio.
        MovieMask mask = GetItem(movie).movieMask.Copy();
        const auto width = words.Next<float>();
        mask.SetEnabled(true);
        mask.SetRatio(width, words.Next<float>());
        mask.AlignCentre();
        operations.SetMovieMask(movie, mask);
    });
    On("aspect", [this](Words& words) {
        const MovieIndex movie = words.Movie();
        // Unlike the grading this starts afresh, so an earlier aspect of the item has no influence
        // on the result.
        AspectRatioModifiers aspect;
        const auto width = words.Next<float>();
        aspect.Set(width, words.Next<float>(), 1, 1);
        operations.SetMovieAspect(movie, aspect);
    });
    On("zoom", [this](Words& words) {
        const MovieIndex movie = words.Movie();
        ZoomState zoom;
        zoom.scale = words.Next<float>();
        zoom.centreX = words.Next<float>();
        zoom.centreY = words.Next<float>();
        // Brings typed values into the range that the zoom allows before they are sent to the
        // others.
        zoom.Clamp();
        operations.SetMovieZoom(movie, zoom);
    });
    On("mirror", [this](Words& words) {
        const MovieIndex movie = words.Movie();
        const bool flip = words.Next<bool>();
        operations.SetMovieMirrored(movie, flip, words.Next<bool>());
    });
    On("camera", [this](Words& words) {
        const MovieIndex movie = words.Movie();
        const auto horizontal = words.Next<float>(), vertical = words.Next<float>();
        operations.Set360Camera(movie, horizontal, vertical, words.Next());
    });
    On("round", [this](Words& words) {
        const bool on = words.Next<bool>();
        operations.Set360Settings(on, words.Next());
    });
    On("compare", [this](Words& words) {
        // The mode is given as the number of the CompareMode value and is not checked.
        const auto mode = static_cast<CompareMode>(words.Next());
        operations.SetCompareMode(mode, words.Next<float>());
    });
    On("ghosts", [this](Words& words) {
        const bool on = words.Next<bool>();
        const int before = words.Next();
        operations.SetGhosting(on, before, words.Next());
    });
    On("stereo", [this](Words& words) {
        const auto image = words.Next<float>();
        operations.SetStereoDisplaySettings({image, words.Next<float>()});
    });
}

// -- Drawing: as the tools do it, a drawing is kept, can be undone, and is told to the others
// -------------------

std::string Console::Add(MovieIndex movie, int frame, std::unique_ptr<IDisplayEntry> drawing)
{
    // The state takes over the drawing, so from here on the stored one is used. The undo record
    // and the message are both made from it and agree with the ID that is returned.
    const IDisplayEntry& added = state.AddDisplayEntry(movie, frame, std::move(drawing));
    state.PushUndoRecord(added);
    client.sender.SendDisplayEntry(Room(), added);
    return added.objectId;
}

/// A stroke travels while it is drawn.
std::string Console::Draw(Words& words, bool isEraser)
{
    constexpr float width = 2;
    const MovieIndex movie = words.Movie();
    const int frame = words.Next();
    // The rest of the line is read as numbers. With fewer than two of them, at() throws
    // std::out_of_range before anything is added or sent.
    const std::vector<float> places = words.All<float>();
    const QVPoint<float> first{places.at(0), places.at(1)};
    const std::string user = state.ownUserId.Copy();
    std::unique_ptr<LineDisplayEntry> stroke;
    // An eraser is a kind of line here, so both share the steps that follow and differ in the
    // entry, the pressure and the message for a move.
    if (isEraser)
        stroke = std::make_unique<EraseDisplayEntry>(user, first.x, first.y, 0xFF0000FF, width);
    else
        stroke = std::make_unique<LineDisplayEntry>(user, first.x, first.y, colour, width);

    const IDisplayEntry& added = state.AddDisplayEntry(movie, frame, std::move(stroke));
    const std::string id = added.objectId;
    state.PushUndoRecord(added);
    // Sent before any point, because the moves name the stroke by its ID and the others have to
    // know it by then.
    client.sender.SendStrokeStart(Room(), *EntryAs<LineDisplayEntry>(&added));
    // Goes through the numbers in pairs, so a single one left at the end is dropped: five numbers
    // give two points. The first pair is also the place where the stroke was made; it is added
    // again here, marked by the false that i > 0 gives.
    for (size_t i = 0; i + 1 < places.size(); i += 2) {
        const StrokePoint point{places[i], places[i + 1], isEraser ? 1 : 0.5f};
        // A point that the store does not take is not sent either, so the others get no more
        // points than are kept here.
        if (!state.GetDisplayStore()->AddLinePoint(id, point, i > 0))
            continue;
        if (isEraser)
            client.sender.SendEraserMove(Room(), id, point.x, point.y);
        else
            client.sender.SendLineMoveV10(Room(), id, point.x, point.y, point.pressure);
    }
    return id;
}

void Console::AddDrawingCommands()
{
    On("line", [this](Words& words) { return Draw(words, false); });
    On("erase", [this](Words& words) { return Draw(words, true); });
    On("circle", [this](Words& words) {
        const MovieIndex movie = words.Movie();
        const int frame = words.Next();
        return Add(movie, frame,
                   std::make_unique<CircleDisplayEntry>(state.ownUserId.Copy(), words.Box(), colour));
    });
    On("arrow", [this](Words& words) {
        const MovieIndex movie = words.Movie();
        const int frame = words.Next();
        auto arrow = std::make_unique<ArrowDisplayEntry>(state.ownUserId.Copy(), words.Box(), colour, 0);
        // The ID is optional and comes after the box. It is the one that the note command answered
        // with.
        arrow->linkId = words.Word();
        return Add(movie, frame, std::move(arrow));
    });
    On("note", [this](Words& words) {
        const MovieIndex movie = words.Movie();
        const int frame = words.Next();
        // The command names no place, so a new note gets this fixed one; move puts it elsewhere.
        const QVBox2<float> box{0.25f, 0.75f, 0.5f, 0.5f};
        return Add(movie, frame,
                   std::make_unique<TextDisplayEntry>(state.ownUserId.Copy(), box, 1, 2, words.Rest()));
    });
    On("retext", [this](Words& words) {
        const std::string id = words.Word(), text = words.Rest();
        // Gives nothing if no note has this ID. Then nothing is changed and nothing is sent, and
        // the answer does not tell of it.
        TextDisplayEntry* const note = state.GetDisplayStore()->Edit<TextDisplayEntry>(id);
        if (!note)
            return;
        note->SetText(text);
        client.sender.SendTextUpdateText(Room(), id, text);
    });
    On("move", [this](Words& words) {
        const std::string id = words.Word();
        const QVBox2<float> box = words.Box();
        TextDisplayEntry* const note = state.GetDisplayStore()->Edit<TextDisplayEntry>(id);
        if (!note)
            return;
        // The box is replaced as a whole, so move can change the size of a note as well as its
        // place.
        note->box = box;
        client.sender.SendTextUpdatePosition(Room(), id, box);
    });
    On("top", [this](Words& words) {
        const std::string id = words.Word();
        state.MoveDisplayEntryToTop(id);
        client.sender.SendMoveToTop(Room(), id);
    });
    On("delete", [this](Words& words) {
        const std::string id = words.Word();
        state.DeleteDisplayEntry(id);
        client.sender.SendRemoveAnnotation(Room(), id);
    });
    On("clear", [this](Words& words) {
        const MovieIndex movie = words.Movie();
        // Unlike delete, the commands from here on send no message themselves but leave the whole
        // step to the operations. They concern one frame of one item.
        operations.ClearFrame(movie, words.Next());
    });
    On("undo", [this](Words& words) {
        const MovieIndex movie = words.Movie();
        operations.Undo(movie, words.Next());
    });
    On("redo", [this](Words& words) {
        const MovieIndex movie = words.Movie();
        operations.Redo(movie, words.Next());
    });
}
