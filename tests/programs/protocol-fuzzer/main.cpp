// protocol-fuzzer SECONDS FILE [SEED]
// Lets a client hear damaged lines for so long. Each body is written into the file first: after a crash it
// holds the one that did it, for tests/common/protocol/HearAnythingTest.cpp. Build it with a sanitizer.
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Text.h"
#include "tests/common/protocol/HearAnything.h"
#include "tests/common/protocol/Lines.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <random>

namespace
{

// Values at or past the edge of what a field may hold: 2147483648 is one more than a 32-bit int
// can take, 1e39 is too large for a float, "%0" is an escape cut short, and \xFF is no valid
// UTF-8.
const std::vector<std::string> oddFields = {"",
                                            "-1",
                                            "0",
                                            "2147483648",
                                            "-9999999999999999999",
                                            "4294967295",
                                            "1e39",
                                            "-1e-999",
                                            "nan",
                                            "inf",
                                            "\"",
                                            "\"\"",
                                            "%",
                                            "%0",
                                            "\"%00%FF%\"",
                                            "16#",
                                            "/",
                                            "3/4",
                                            "..",
                                            "\"..\"",
                                            "x:1",
                                            "3",
                                            "\xFF",
                                            "undefined",
                                            "1/5/\"a\"/undefined",
                                            "2/3/\"%2F..\"/16#aa"};

// Makes bodies out of well-formed lines that it then damages. All its chances come from one
// generator, so a seed gives the same bodies in the same order as long as the lines and the odd
// fields stay the same.
class Damager
{
public:
    explicit Damager(unsigned seed) : random(seed)
    {
        // The cases of the protocol tests serve as the stock, so a line added there is damaged
        // here as well. The list must not be empty, since Any divides by its size.
        for (const WrittenCase& written : GetWrittenCases())
            lines.push_back(written.line);
        for (const ReadCase& read : GetReadCases())
            lines.push_back(read.line);
        lines.insert(lines.end(),
                     {"NEW_MOVIES_V13;2;1/5/\"a.mov\"/16#aa;2/6/\"b.mov\"/undefined",
                      "NEW_MOVIES;1;5/\"a.mov\"/16#aa", "CHANGE_MOVIE;4;0", "REPLAY_START", "REPLAY_STOP"});
    }

    // One body in four is a replay, which has its own first line and a sender before each line.
    // The others are one to six bare lines.
    std::string MakeBody()
    {
        const bool isReplay = Below(4) == 0;
        std::string body = isReplay ? "REPLAY_START_V13\r\n" : "";
        for (size_t count = 1 + Below(6); count > 0; --count) {
            std::string line = MakeLine();
            // Half of the lines come from the client's own name and half from another participant,
            // so both ways of hearing a line get their turn.
            if (isReplay)
                line.insert(0, Below(2) ? "\"key@rooms/me\";" : "\"key@rooms/ann\";");
            body += line + "\r\n";
        }
        // Two bodies in three keep their bytes; the third gets up to three random ones anywhere,
        // line ends included. A body holds at least one line end, so the limit is never 0.
        for (size_t count = Below(3) ? 0 : Below(4); count > 0; --count)
            body[Below(body.size())] = static_cast<char>(Below(256));
        return body;
    }

private:
    // The limit must be above 0, as it is a divisor. The result runs from 0 to limit - 1.
    size_t Below(size_t limit) { return random() % limit; }
    template <class List> const auto& Any(const List& list) { return list[Below(list.size())]; }

    // Takes a good line and changes it up to three times, then joins the fields again. With 0
    // drawn it stays as it was. No change takes a field away, so fields[0] and the choice of a
    // place hold throughout.
    std::string MakeLine()
    {
        std::vector<std::string> fields = SplitString(Any(lines), ';');
        for (size_t count = Below(4); count > 0; --count) {
            const size_t place = Below(fields.size());
            switch (Below(6)) {
            case 0:
                fields.insert(fields.begin() + static_cast<std::ptrdiff_t>(place), Any(oddFields));
                break;
            case 1:
                // A run of 0 to 299 equal characters from '0' to 'k'. The semicolon lies among
                // them, and a run of three of those becomes three more separators in the finished
                // line.
                fields[place] = std::string(Below(300), static_cast<char>('0' + Below(60)));
                break;
            case 2:
                // Puts the name of another message before these fields, so that their number and
                // kinds do not fit it.
                fields[0] = SplitString(Any(lines), ';')[0];
                break;
            default:
                fields[place] = Any(oddFields);
            }
        }
        std::string line = fields[0];
        for (size_t i = 1; i < fields.size(); ++i)
            line += ";" + fields[i];
        return line;
    }

    std::mt19937 random;
    std::vector<std::string> lines;
};

} // namespace

int main(int count, char** arguments)
{
    if (count < 3) {
        std::fputs("protocol-fuzzer SECONDS FILE [SEED]\n", stderr);
        return 2;
    }
    GuiQueue::Start([] {});
    // Without a seed a random one is taken. It is printed at the end, so that the run can be
    // repeated.
    const unsigned seed = count > 3 ? unsigned(std::atoi(arguments[3])) : std::random_device()();
    Damager damager(seed);
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(std::atoi(arguments[1]));
    size_t bodies = 0;
    for (; std::chrono::steady_clock::now() < end; ++bodies) {
        const std::string body = damager.MakeBody();
        // Opened anew for each body and closed before the client hears it, so the file is complete
        // if that call brings the process down. If it cannot be opened, the body is heard all the
        // same.
        if (std::FILE* file = std::fopen(arguments[2], "w")) {
            std::fwrite(body.data(), 1, body.size(), file);
            std::fclose(file);
        }
        HearAnything(body);
    }
    // Reached only if nothing crashed, so a file that is left over holds a body that did harm.
    std::remove(arguments[2]);
    std::printf("%zu bodies with the seed %u\n", bodies, seed);
}
