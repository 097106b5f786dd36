/*
 * Typed lines become calls on the client of a review session, and what they tell comes back as
 * text. On keeps each command under its name in one table, as a function that takes a Words and
 * gives a string. Words is a stream over the line, so a command gets its arguments in the order in
 * which it asks for them.
 */
#pragma once

#include "tests/support/ReviewClient.h"

#include "common/annotations/Geometry.h"
#include "tests/support/StoredItem.h"

#include <functional>
#include <map>
#include <sstream>
#include <string>
#include <type_traits>
#include <vector>

class IDisplayEntry;

/// The words of a command behind its name.
class Words
{
public:
    explicit Words(const std::string& line) : stream(line) {}

    // Without a further word this gives Value{}, such as 0 or an empty text. A word that cannot be
    // read leaves the stream failed, so the calls after it give Value{} too.
    template <class Value = int> Value Next()
    {
        Value value{};
        stream >> value;
        return value;
    }
    std::string Word() { return Next<std::string>(); }
    std::string Rest();
    MovieIndex Movie() { return MovieIndex::FromNumber(Next()); }
    std::vector<MovieIndex> Movies()
    {
        std::vector<MovieIndex> movies;
        // Ends at the first word that is no number. The stream has failed by then, so a list has
        // to be the last argument.
        for (int number; stream >> number;)
            movies.push_back(MovieIndex::FromNumber(number));
        return movies;
    }

    template <class Value> std::vector<Value> All()
    {
        std::vector<Value> values;
        for (Value value; stream >> value;)
            values.push_back(value);
        return values;
    }
    QVBox2<float> Box();

private:
    std::istringstream stream;
};

/// What people do in a session, as typed commands.
class Console
{
public:
    Console();

    static const char* GetUsage();
    std::string Run(const std::string& line); ///< what the command tells

private:
    template <class Run> void On(const char* name, Run run)
    {
        commands[name] = [run](Words& words) -> std::string {
            // A command without a result tells an empty text, so that both kinds fit the one type
            // in the table.
            if constexpr (std::is_void_v<decltype(run(words))>) {
                run(words);
                return "";
            } else {
                return run(words);
            }
        };
    }
    void AddSessionCommands();
    void AddPlaylistCommands();
    void AddPlayingCommands();
    void AddViewingCommands();
    void AddDrawingCommands();

    MovieListEntry GetItem(MovieIndex movie) { return state.playList.GetEntry(movie); }
    const std::string& Room() const { return client.controller->GetSessionAddress(); }
    std::string Add(MovieIndex movie, int frame, std::unique_ptr<IDisplayEntry> drawing);
    std::string Draw(Words& words, bool isEraser);

    ReviewClient client;
    // Both references point into the client, which must therefore be declared, and so built,
    // before them.
    SessionState& state = *client.controller->GetState();
    SessionOperations& operations = client.controller->GetOperations();
    uint32_t colour = 0xFFFFFFFF;
    std::map<std::string, std::function<std::string(Words&)>> commands;
};
