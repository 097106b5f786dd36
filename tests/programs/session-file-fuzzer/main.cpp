// session-file-fuzzer SECONDS FILE [SEED]
// Opens damaged session files for so long. What came into the session is saved, and must be opened again
// without a difference. Each damaged file is written to FILE first: after a fault it holds the one that did
// it, for tests/common/operations/SessionFilesTest.cpp. Build it with a sanitizer.
#include "common/documents/SessionFile.h"
#include "common/foundations/GuiQueue.h"
#include "common/operations/SessionOperations.h"
#include "tests/support/FullSession.h"
#include "tests/support/HeadlessSession.h"
#include "tests/support/TestHome.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <random>
#include <vector>

namespace
{

const std::string oldFile = R"(<session version="2" movies="2">
    <groups groupSize="2" groupElement_0="A" groupElement_1="B"/>
    <movie><name>a.mov</name><path>/a.mov</path><url>ftp://host/a.mov</url><hash>12</hash>
    <playRange inFrame="3" outFrame="9" playOnlyRange="false"/><groups><group>C</group></groups>
    <AspectRatioModifiers sourceAspectRatioWidth="2"/><Zoom factor="0.5" centerx="0.5" centery="0.5"/>
    <ColourSettings redMul="1" lin2log="1" lutpath="a"/><Mask enabled="1" width_ratio="2" alpha="0.5"/>
    <marker><in>0</in><name>first</name></marker><drawing><in>12</in><objects>
    <line colour="4278190335" thickness="2"><p alpha="1" x="0.1" y="0.1"/><p alpha="1" x="0.3" y="0.3"/></line>
    <arrow colour="1" x1="0" y1="0" x2="1" y2="1" flags="2"/><circle colour="1" x1="0" y1="0" x2="1" y2="1"/>
    <text backgroundColour="1" textColour="2" left="0" right="1" top="1" bottom="0">He</text>
    </objects></drawing></movie></session>)";

// Values at the edges of what a reader takes: the limits of a 32-bit int and one beyond the
// unsigned range, numbers too large or nearly too small for a float, words in place of numbers,
// paths that climb out of their folder, character references, stray markup and bytes that are not
// UTF-8.
const std::vector<std::string> oddTexts = {
    "",       "0",     "-1",   "2147483647", "-2147483648", "4294967296",   "1e39",  "-1e39",       "1e-45",
    "3e38",   "nan",   "inf",  "true",       "#",           "#zzzzzz",      "..",    "../../x.ref", "%",
    "&#x41;", "&#x1;", "&#0;", "&lt;",       "\xFF",        "\xEF\xBF\xBF", "x.ref", " ",           "\n",
    ";;1;",   "<a/>",  "1"};

// All choices come from one generator, so a seed brings the same row of choices again. Another
// call of Below, or one fewer, changes everything that follows it.
class Damager
{
public:
    explicit Damager(unsigned seed) : random(seed) {}

    std::string MakeFile()
    {
        // Below(4) is 0 in about one case of four, and then the old file is taken.
        std::string file = Below(4) ? fullFile : oldFile;
        // One to six damages, each done to what the earlier ones left.
        for (size_t count = 1 + Below(6); count > 0; --count)
            Damage(file);
        return file;
    }

private:
    // The limit must not be 0, since that would be a division by zero.
    size_t Below(size_t limit) { return random() % limit; }

    void Damage(std::string& file)
    {
        // Earlier damages can have shortened the file, and Below needs at least one byte to choose
        // from.
        if (file.size() < 2)
            return;
        const size_t place = Below(file.size());
        // Both are looked for from the place onwards and are npos if nothing follows.
        const size_t quote = file.find("=\"", place), tag = file.find('<', place);
        switch (Below(8)) {
        case 0: // one byte
            file[place] = static_cast<char>(Below(256));
            break;
        case 1: // a piece is missing
            file.erase(place, Below(200));
            break;
        case 2: // an element comes again, elsewhere
            // The copied piece begins at the last tag start up to 499 bytes behind this one. With
            // tags at 100 and 140 and a reach of 60, the search goes back from 160, finds 140, and
            // the piece is inserted at 100. It finds at least the tag itself, so substr gets a
            // valid start.
            if (tag != std::string::npos)
                file.insert(tag, file.substr(file.rfind('<', tag + Below(500)), Below(300)));
            break;
        case 3: // a text between tags
            if (const size_t end = file.find('>', place); end != std::string::npos)
                file.insert(end + 1, oddTexts[Below(oddTexts.size())]);
            break;
        // Takes four of the eight numbers, so about half of all damages are tried on attribute
        // values.
        default: // an attribute
            // In width="2" the value begins two bytes behind the equals sign's place and ends
            // before the next quote, so one byte is replaced. If no attribute follows, quote is
            // npos, quote + 2 wraps round to 1, and the comparison with end fails.
            if (const size_t end = file.find('"', quote + 2); quote < end && end != std::string::npos) {
                file.replace(quote + 2, end - quote - 2, oddTexts[Below(oddTexts.size())]);
            }
        }
    }

    std::mt19937 random;
    const std::string fullFile = WriteSessionXml(FullSession());
};

} // namespace

/// What a program without a server has in its session after opening the file.
static std::string OpenAndWrite(const std::string& path, SessionFileResult& result)
{
    // Each call makes a new session, so nothing from the file before can hide a difference.
    HeadlessSession<QuorvaneClientCommunication> session("key@offline");
    SessionState& state = *session.controller->GetState();
    state.phase = SessionPhase::Local;
    state.AddParticipant("offline");
    result = session.controller->GetOperations().OpenSessionFile(path);
    return WriteSessionXml(session.controller->GetOperations().TakeSnapshot());
}

static void Put(const std::string& path, const std::string& content)
{
    // The stream is a temporary and is closed at the end of the statement, so the content is
    // handed over before the file is opened again.
    std::ofstream(path, std::ios::binary) << content;
}

int main(int count, char** arguments)
{
    if (count < 3) {
        std::fputs("session-file-fuzzer SECONDS FILE [SEED]\n", stderr);
        return 2;
    }
    const TestHome home;
    GuiQueue::Start([] {});
    // The seed is printed at the end of a run and with a difference, so that the run can be
    // repeated with it.
    const unsigned seed = count > 3 ? unsigned(std::atoi(arguments[3])) : std::random_device()();
    Damager damager(seed);
    // The steady clock does not jump when the system's time is set. It is looked at only between
    // two files, so the last one may take longer.
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(std::atoi(arguments[1]));
    size_t files = 0, opened = 0;
    for (; std::chrono::steady_clock::now() < end; ++files) {
        Put(arguments[2], damager.MakeFile());
        SessionFileResult result{};
        // Three passes: the damaged file gives read.qvj, that gives written.qvj, and that gives
        // the last text. Only the last two are compared, since the first pass may drop damaged
        // parts and rounds the numbers.
        Put(home / "read.qvj", OpenAndWrite(arguments[2], result));
        // Must be counted here, because the next call overwrites result.
        opened += result != SessionFileResult::NoSessionFile;
        const std::string written = OpenAndWrite(home / "read.qvj", result); // numbers have their six digits
        Put(home / "written.qvj", written);
        const std::string again = OpenAndWrite(home / "written.qvj", result);
        // By now result tells of written.qvj, a file that the program wrote itself, so anything
        // but Read is an error.
        if (result != SessionFileResult::Read || again != written) {
            Put(std::string(arguments[2]) + ".written", written);
            Put(std::string(arguments[2]) + ".again", again);
            std::fprintf(stderr, "%s is not read back the same (seed %u)\n", arguments[2], seed);
            return 1;
        }
    }
    std::remove(arguments[2]);
    std::printf("%zu files with the seed %u, %zu of them opened\n", files, seed, opened);
}
