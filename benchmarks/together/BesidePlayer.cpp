// The whole program beside mpv, with the same 2160p film on the same virtual display: how long it takes from
// the start of the process to the first picture, and the most memory that it holds until the film is over.
#include "benchmarks/Figure.h"
#include "tests/peers/Peer.h"
#include "tests/support/TestHome.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace
{

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

constexpr int filmFrames = 240;
constexpr auto filmLength = 10s;

/// A command of the shell that runs as long as the object lives.
class Process
{
public:
    explicit Process(const std::string& command)
    {
        const std::string line = "exec " + command + " >/dev/null 2>&1";
        id = fork();
        if (id != 0)
            return;
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        execl("/bin/sh", "sh", "-c", line.c_str(), nullptr);
        _exit(127);
    }
    ~Process()
    {
        kill(id, SIGKILL);
        waitpid(id, nullptr, 0);
    }
    Process(const Process&) = delete;
    Process& operator=(const Process&) = delete;

    double GetPeakMegabytes() const
    {
        const std::string status = TestHome::Slurp("/proc/" + std::to_string(id) + "/status");
        const std::string name = "VmHWM:";
        const size_t place = status.find(name);
        return place == std::string::npos ? 0 : std::atof(status.c_str() + place + name.size()) / 1024;
    }

private:
    pid_t id;
};

void Run(const std::string& command)
{
    if (std::system(command.c_str()) != 0) {
        std::fprintf(stderr, "This has failed: %s\n", command.c_str());
        std::exit(1);
    }
}

/// Its middle is magenta, which no window is, with noise that tells each frame from the one before.
std::string GetFilm()
{
    const std::string folder = BUILD_FOLDER "/benchmarks/media/";
    const std::string path = folder + "marked-uhd.mp4";
    if (!std::filesystem::exists(path)) {
        std::filesystem::create_directories(folder);
        const std::string second = folder + "marked-second.mp4";
        Run("ffmpeg -nostdin -v error -y -f lavfi -i testsrc2=s=3840x2160:r=24:d=2,"
            "drawbox=iw/4:ih/4:iw/2:ih/2:magenta:fill,noise=alls=12:allf=t "
            "-c:v libx264 -preset veryfast -pix_fmt yuv420p " +
            second);
        Run("ffmpeg -nostdin -v error -stream_loop 4 -i " + second + " -c copy " + path);
    }
    return path;
}

/// A short row from the middle of the screen.
std::vector<unsigned long> Look(Display* display)
{
    constexpr int length = 128;
    XImage* image =
        XGetImage(display, DefaultRootWindow(display), 640 - length / 2, 380, length, 1, AllPlanes, ZPixmap);
    std::vector<unsigned long> row;
    for (int x = 0; x < length; ++x)
        row.push_back(XGetPixel(image, x, 0) & 0xffffff);
    XDestroyImage(image);
    std::this_thread::sleep_for(4ms);
    return row;
}

bool ShowsFilm(const std::vector<unsigned long>& row)
{
    return std::all_of(row.begin(), row.end(),
                       [](unsigned long pixel) { return (pixel & 0x808080) == 0x800080; });
}

struct Figures {
    double firstPicture = 1e300; ///< milliseconds
    std::vector<double> memory;  ///< megabytes, of each turn
    int pictures = 0;            ///< that were seen while the film played
};

/// Chance lets either player hold a picture more or less at its peak, so the best turn says little.
double GetMiddle(std::vector<double> values)
{
    std::sort(values.begin(), values.end());
    return values[values.size() / 2];
}

/// Both players begin paused, and play on the space bar. The memory of every turn is kept, and the best of
/// the other figures. False when no picture comes.
bool Measure(Display* display, const std::string& command, Figures& figures)
{
    while (ShowsFilm(Look(display))) { // of the player before
    }
    const Clock::time_point start = Clock::now();
    const Process player(command);
    while (!ShowsFilm(Look(display))) {
        if (Clock::now() > start + 60s)
            return false;
    }
    figures.firstPicture = std::min(figures.firstPicture,
                                    std::chrono::duration<double, std::milli>(Clock::now() - start).count());

    std::this_thread::sleep_for(1s);
    std::vector<unsigned long> before = Look(display);
    Run("xdotool key space");
    int pictures = 1;
    for (const Clock::time_point end = Clock::now() + filmLength + 1s; Clock::now() < end;) {
        std::vector<unsigned long> row = Look(display);
        pictures += row != before;
        before = std::move(row);
    }
    figures.pictures = std::max(figures.pictures, pictures);
    figures.memory.push_back(player.GetPeakMegabytes());
    return true;
}

} // namespace

/// An argument says how often each player is started.
int main(int argc, char** argv)
{
    const int turns = argc > 1 ? std::atoi(argv[1]) : 3;
    const std::string film = GetFilm();
    const TestHome home;
    const Process screen("Xvfb -displayfd 3 -screen 0 1280x800x24 -nolisten tcp 3>" + home / "display");
    while (!TestHome::Slurp(home / "display").ends_with('\n'))
        std::this_thread::sleep_for(10ms);
    setenv("DISPLAY", (":" + std::to_string(std::stoi(TestHome::Slurp(home / "display")))).c_str(), 1);
    Display* display = XOpenDisplay(nullptr);
    if (!display)
        return 1;
    const Process windowManager("openbox");

    Peer server({"session-server", "--end-with-parent", "--account", "anna red"});
    setenv("QUORVANE_LOGIN_SERVER", "localhost", 1);
    setenv("QUORVANE_LOGIN_PORT", server["tls"].c_str(), 1);
    Figures ours, theirs;
    for (int turn = 0; turn < turns; ++turn) {
        home.Put("config/quorvane/settings",
                 "AcceptedLicenseVersion=" QUORVANE_VERSION
                 "\nServiceUpdateUrl=\nLooping=0\nWindowWidth=1270\nWindowHeight=770\n"
                 "ServiceCaFile=" +
                     server["ca"] + "\nServiceWebUrl=https://localhost:" + server["web"] + "\n");
        if (!Measure(display,
                     "mpv --no-config --vo=gpu --gpu-sw --pause --keep-open --geometry=1270x770+0+0 " + film,
                     theirs)) {
            // That of Debian 13 often stays black on a virtual display.
            std::printf("# media.memory_2160, media.first_picture_2160: mpv shows nothing to compare with\n");
            return 0;
        }
        if (!Measure(display, PROGRAM " --username=anna --password=red --add=" + film, ours))
            return 1;
    }
    const double memory = GetMiddle(ours.memory);
    const double theirMemory = GetMiddle(theirs.memory);
    std::printf("# media.memory_2160: %.0f MB with %d pictures of %d, mpv %.0f MB with %d\n", memory,
                ours.pictures, filmFrames, theirMemory, theirs.pictures);
    // The toolkit's and the program's own libraries are 30 MB that mpv does without; the film takes less.
    PrintAtMost("media.memory_2160", memory / theirMemory, "of mpv", 1);
    std::printf("# media.first_picture_2160: %.0f ms, mpv %.0f\n", ours.firstPicture, theirs.firstPicture);
    PrintAtMost("media.first_picture_2160", ours.firstPicture / theirs.firstPicture, "of mpv", 1);
    XCloseDisplay(display);
}
