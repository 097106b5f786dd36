// Shows media in the movie window, without a session around it.
//
//     picture-viewer FILE [FILE] [OPTION=VALUE...]
//
// A second file is compared with the first. Options, with their defaults:
//     size=1000x700                    of the window
//     layout=beside or stacked, opacity=0.5
//     stereo=off, beside, anaglyph, interlaced, below or checkerboard;  input=beside or below;  eyes=0 to 3
//     mirror=none, flip, flop or both;  ratio=1:1 (width and height of a pixel);  mask=0 (width : height)
//     zoom=1,0.5,0.5 (the part seen, its centre);  actual=off
//     play=0 (speed);  frame=0;  loop=off
//     together=on                      plays all the files, however many, one after the other as one
//     save=PATH and savesize=800x600   writes what the window shows as a PNG
//     random=off                       jumps, speeds, loops, sizes and openings by chance until the end
//     quit=0                           ends after so many seconds
// Keys: F, D mirror; + and - zoom; S stereo on and off; O opens another file; space plays, arrows step;
// R plays backwards, 1 to 9 at as many times the speed, 0 at half of it; L loops; Home and End.

#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "tests/support/StoredItem.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/controls/Texts.h"
#include "widgets/media/IsolatedDecoding.h"
#include "widgets/media/MakeMedia.h"
#include "widgets/media/MediaBase.h"
#include "widgets/movie/IMovieWindowOwner.h"
#include "widgets/movie/MovieWindowDisplay.h"

#include <wx/filedlg.h>
#include <wx/wx.h>

#include <cstdio>
#include <cstdlib>
#include <map>
#include <string>
#include <vector>

// Declared by hand, which spares the GDK headers for a single call in main.
extern "C" void gdk_set_allowed_backends(const char*);

namespace
{

// The place of a file here is also its number in the playlist. With together=on an item is put in
// front, and the given files move up by one.
std::vector<std::string> files;
// Filled in main before the toolkit starts. If an option is given twice, the later one counts.
std::map<std::string, std::string> options;

// The fallback stands in for an option that is absent, not for one that is empty: "eyes=" gives an
// empty text. Names that nobody asks for are passed over in silence.
std::string Get(const std::string& name, const std::string& fallback = "")
{
    const auto found = options.find(name);
    return found == options.end() ? fallback : found->second;
}

// Gives -1 for a word that is not in the list, which the caller has to tell apart from place 0.
int PlaceIn(const std::string& value, const std::vector<std::string>& names)
{
    const auto found = std::find(names.begin(), names.end(), value);
    return found == names.end() ? -1 : static_cast<int>(found - names.begin());
}

/// Tries the back-ends one after the other, as adding media does.
bool Probe(const std::string& path, MovieListEntry& entry)
{
    // The order matters: the first kind that can read the file is kept, and the later ones are not
    // asked. MakeMedia may give nothing for a kind, which then counts as unable to read it.
    for (const MediaKind kind :
         {MediaKind_ImageSequence, MediaKind_Exr, MediaKind_Image, MediaKind_Pdf, MediaKind_Movie}) {
        const std::unique_ptr<MediaBase> media = MakeMedia(kind, entry.IsRefFile(), false, {});
        if (media && media->Probe(path, entry)) {
            entry.mediaKind = kind;
            return true;
        }
    }
    return false;
}

// Plays the part of the owner that the movie display needs, with a session state made here and no
// server behind it. Callbacks that concern a full application are left empty; the one for a shown
// frame saves the picture and keeps the title up to date.
class Viewer : public wxFrame, public IMovieWindowOwner
{
public:
    Viewer()
        : wxFrame(nullptr, wxID_ANY, wxS("picture-viewer")), state(std::make_shared<SessionState>()),
          movie(new MovieWindowDisplay(this, *this))
    {
        int width = 1000, height = 700;
        // What sscanf cannot read keeps its default, so no size leaves 1000x700, and size=800
        // gives 800x700. The other options read with sscanf work the same way.
        std::sscanf(Get("size").c_str(), "%dx%d", &width, &height);
        SetClientSize(width, height);
        movie->SetSession(state);
        Bind(wxEVT_CHAR_HOOK, &Viewer::OnKey, this);
        Show();
        Preferences::GetInstance()->DisplayThumbnails = false;
        ApplyOptions();
        // The item that stands for the others must have number 0, since OpenItem opens that one
        // and AddItem takes the members from 1 on. Its name is made up; the members come from the
        // list of files.
        if (Get("together") == "on")
            files.insert(files.begin(), "together.ref");
        for (size_t index = 0; index < files.size(); ++index)
            AddItem(static_cast<uint32_t>(index), files[index]);
        // A comparison needs exactly two entries. With three or more, and without together=on,
        // only the first is shown.
        if (files.size() == 2)
            LinkItems(state->playList, 0, 1);
        movie->SetLooping(Get("loop") == "on");
        OpenItem();
        // The timer fires once, and DoAnything starts it again as its last act, so one step is
        // over before the next is timed.
        if (Get("random") == "on") {
            chance.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { DoAnything(); });
            chance.StartOnce(1);
        }
    }

    void OnFrameShown() override
    {
        if (!saved && !Get("save").empty()) {
            // Set before the rendering, so that a frame shown in the course of it does not save a
            // second time. Only the first frame shown is written.
            saved = true;
            int width = 800, height = 600;
            std::sscanf(Get("savesize").c_str(), "%dx%d", &width, &height);
            const Bitmap picture = movie->RenderToBitmap({width, height});
            std::printf("saved: %d\n", SaveBitmap(picture.get(), ImageFormat::Png, Get("save")));
        }
        SetTitle(ToWx(FormatText("frame %d of %d, speed %.1f, %.0f a second", movie->GetCurrentFrame(),
                                 movie->GetFrameCount(), movie->GetPlaybackSpeed(),
                                 movie->GetPlaybackFrameRate())));
    }
    void OnMediaOpened() override {}
    void OnViewChanged() override {}
    void OnPlaybackEnded(int) override {}
    void RequestMovieReload() override {}
    CommandState StateOf(CommandId) const override { return {}; }
    void RunCommand(CommandId) override {}
    void ShowMessage(const std::string& message, const std::string& header) override
    {
        QuorvaneMessageBox(message, header, this);
    }

private:
    // Stereo layouts and the actual size go into the global preferences, the rest into the view of
    // this session. The constructor calls it before the items are added and opened, so that they
    // start with these values.
    void ApplyOptions()
    {
        auto settings = Preferences::GetInstance().operator->();
        settings->StereoInputType =
            Get("input") == "below" ? StereoLayout_TopBottom : StereoLayout_SideBySide;
        settings->RenderFrameNonScaled = Get("actual") == "on";
        // The place in this list is cast to StereoLayout, so the words must keep the order of that
        // type's values: "below" gives 3. "off", or a word not listed, gives -1; the layout is
        // then held at 0 and stereo is switched off below.
        const int output =
            PlaceIn(Get("stereo"), {"beside", "anaglyph", "interlaced", "below", "checkerboard"});
        settings->StereoOutputType = static_cast<StereoLayout>(std::max(output, 0));
        auto view = state->view.Lock();
        view->stereoEnabled = output >= 0;
        view->stereo.eyes = static_cast<StereoEyes>(std::atoi(Get("eyes", "0").c_str()));
        view->compareMode = Get("layout") == "stacked" ? CompareMode_Stacked : CompareMode_SideBySide;
        view->compareOpacity = std::strtof(Get("opacity", "0.5").c_str(), nullptr);
    }

    // Puts an item into the playlist as if another participant had told of it, then ties it to the
    // local file and applies the options for one item. The index must be the place of the path in
    // files.
    void AddItem(uint32_t index, const std::string& path)
    {
        const std::string name = GetFileNameFromPath(path);
        // The third value is made from the index, so it differs between items even if two files in
        // different folders share a name.
        state->playList.AddRemoteMovies(
            {{-1, name, "item" + std::to_string(index), MovieIndex::FromNumber(index)}});
        MovieListEntry& entry = StoredItem(state->playList, MovieIndex::FromNumber(index));
        entry.SetFullPath(path);
        // Starts at 1 because 0 is this item itself. The members are named by number before their
        // own items are added, which works because the numbers follow from the places in files.
        if (entry.IsRefFile()) // it stands for all the others
            for (uint32_t other = 1; other < files.size(); ++other)
                entry.members.push_back({files[other], MovieIndex::FromNumber(other)});
        if (!Probe(path, entry)) {
            // An item that cannot be read stays in the list without a path, so the numbers of the
            // others still hold. OpenItem sees the empty path and does not complain a second time.
            entry.fullPathFileName.clear();
            ShowMessage("\"" + name + "\" could not be read. It is damaged, or no picture.",
                        "Unable to open the file.");
        }
        const std::string mirror = Get("mirror");
        entry.enableFlip = mirror == "flip" || mirror == "both";
        entry.enableFlop = mirror == "flop" || mirror == "both";
        float width = 1, height = 1;
        std::sscanf(Get("ratio").c_str(), "%f:%f", &width, &height);
        entry.aspectRatioModifiers->Set(width, height, 1, 1);
        ZoomState zoom;
        // zoom=2 changes the scale alone and leaves the centre where a new ZoomState has it.
        std::sscanf(Get("zoom").c_str(), "%f,%f,%f", &zoom.scale, &zoom.centreX, &zoom.centreY);
        entry.zoomState = zoom;
        // Both numbers are needed, so mask=0 reads one and sets no mask, while mask=2.39:1 sets
        // one. The size is that of the item, so this comes after Probe; the ratio has to be set
        // before the mask can be centred.
        if (std::sscanf(Get("mask").c_str(), "%f:%f", &width, &height) == 2) {
            entry.movieMask->SetMovieSize(entry.width, entry.height);
            entry.movieMask->SetEnabled(true);
            entry.movieMask->SetRatio(width, height);
            entry.movieMask->AlignCentre();
        }
    }

    void OpenItem()
    {
        // Without a file on the command line the list is empty, and the window waits for the O
        // key.
        if (!state->playList.IsMovieIndexValid(0))
            return;
        state->currentMovieIndex = 0;
        MovieListEntry& entry = StoredItem(state->playList, 0);
        // The second path is passed only when two files are compared. It is empty if that file
        // could not be read.
        const std::string second = files.size() == 2 ? StoredItem(state->playList, 1).fullPathFileName : "";
        const std::string path = entry.fullPathFileName;
        movie->OpenMedia(path, second, std::atoi(Get("frame", "0").c_str()), entry);
        if (!path.empty() && !movie->IsMediaOpen())
            ShowMessage("\"" + entry.fileName + "\" could not be opened.", "Unable to open the file.");
        // With speed 0, or text that is no number, the medium stays as OpenMedia left it.
        if (const float speed = std::strtof(Get("play", "0").c_str(), nullptr))
            movie->Play(speed, movie->GetCurrentFrame());
    }

    // One random step out of twelve: six have a case of their own, and the other half start
    // playing at some frame and speed. A stopped medium is opened again first, so that the later
    // steps have something to work on.
    void DoAnything()
    {
        if (!movie->IsMediaOpen())
            OpenItem();
        // Goes past both ends on purpose of the formula: with 100 frames it lies between -10 and
        // 109. The lower bound of 1 keeps the sum sensible when there are no frames.
        const int frame = static_cast<int>(RandomNumber(std::max(movie->GetFrameCount(), 1) + 20)) - 10;
        static constexpr float speeds[] = {0, 0.5f, 1, 1, 1, 2, 8, -1};
        switch (RandomNumber(12)) {
        case 0:
            movie->StopMedia();
            break;
        case 1:
            OpenItem();
            break;
        case 2:
            SetClientSize(200 + static_cast<int>(RandomNumber(900)),
                          150 + static_cast<int>(RandomNumber(700)));
            break;
        case 3:
            movie->SetLooping(!movie->IsLooping());
            break;
        case 4:
            // A range of at most 30 frames, cut off at 0: frame 50 gives 20 to 50, frame 10 gives
            // 0 to 10, and a negative frame gives 0 to 0.
            movie->GetMediaHolder().SetFrameRange(std::max(frame - 30, 0), std::max(frame, 0));
            break;
        case 5:
            movie->GetMediaHolder().Play(speeds[RandomNumber(8)], movie->GetMediaHolder().GetCurrentFrame());
            break;
        default:
            movie->Play(speeds[RandomNumber(8)], frame);
        }
        // One step in six is followed by a pause of up to 800 ms, the others by at most 60 ms, so
        // that most steps fall into work which the last one started.
        chance.StartOnce(1 + static_cast<int>(RandomNumber(RandomNumber(6) == 0 ? 800 : 60)));
    }

    void OnKey(wxKeyEvent& event)
    {
        MovieListEntry& entry = StoredItem(state->playList, 0);
        const int frame = movie->GetCurrentFrame();
        switch (event.GetKeyCode()) {
        case 'F':
            entry.enableFlip = !entry.enableFlip;
            break;
        case 'D':
            entry.enableFlop = !entry.enableFlop;
            break;
        case '+':
        // The plus sign shares its key with this one on many keyboards, so zooming in works
        // without Shift.
        case '=':
        case WXK_NUMPAD_ADD:
            entry.zoomState->ZoomIn({0.5f, 0.5f});
            break;
        case '-':
        case WXK_NUMPAD_SUBTRACT:
            entry.zoomState->ZoomOut({0.5f, 0.5f});
            break;
        case 'S':
            // The right side is evaluated first, so the copy is done before the view is accessed
            // for writing.
            state->view->stereoEnabled = !state->view.Copy().stereoEnabled;
            break;
        case WXK_SPACE:
            // Any speed but 0 counts as playing and is stopped. Starting again is at normal speed,
            // whatever it was before.
            movie->Play(movie->GetPlaybackSpeed() == 0 ? 1 : 0, frame);
            break;
        // Speed 0 goes to the frame and stays there, so a step also pauses a running movie.
        case WXK_LEFT:
            movie->Play(0, frame - 1);
            break;
        case WXK_RIGHT:
            movie->Play(0, frame + 1);
            break;
        case WXK_HOME:
            movie->Play(movie->GetPlaybackSpeed(), 0);
            break;
        case WXK_END:
            // Frames count from 0: the last of 100 is 99.
            movie->Play(movie->GetPlaybackSpeed(), movie->GetFrameCount() - 1);
            break;
        case 'R':
            movie->Play(-1, frame);
            break;
        case 'L':
            movie->SetLooping(!movie->IsLooping());
            break;
        case 'O': {
            wxFileDialog dialog(this, wxS("Open"));
            if (dialog.ShowModal() != wxID_OK)
                return;
            const std::string path = FromWx(dialog.GetPath());
            // Emptied first, so that the new file gets number 0 again, and files is replaced to
            // match, which also ends a comparison. The reference taken at the top of this method
            // belongs to the old list and must not be used from here on.
            state->playList.Clear();
            files = {path};
            AddItem(0, path);
            OpenItem();
            return;
        }
        default:
            // Digits are speeds: '7' minus '0' is 7, and '0' itself stands for half speed. Other
            // keys are skipped, which lets the toolkit handle them as usual.
            if (event.GetKeyCode() < '0' || event.GetKeyCode() > '9') {
                event.Skip();
                return;
            }
            movie->GetMediaHolder().Play(
                event.GetKeyCode() == '0' ? 0.5f : static_cast<float>(event.GetKeyCode() - '0'),
                movie->GetMediaHolder().GetCurrentFrame());
        }
        // Mirroring, zooming and stereo change the state alone. A paused movie brings no new frame
        // that would show it, so the redraw is asked for here.
        movie->RefreshIfPaused();
    }

    std::shared_ptr<SessionState> state;
    // A child of this window, which destroys it; it must not be deleted here.
    MovieWindowDisplay* movie;
    bool saved = false;
    wxTimer chance;
};

class ViewerApp : public wxApp
{
public:
    bool OnInit() override
    {
        wxInitAllImageHandlers();
        // Ties the queue to the event loop of the toolkit: a notice from the queue posts a call
        // that runs the next piece of work on the GUI thread.
        GuiQueue::Start([this] { CallAfter([] { GuiQueue::RunNext(); }); });
        // Put off until the event loop runs, since the constructor of Viewer opens media and may
        // show message boxes. The window is not kept here because the toolkit deletes a frame
        // after it is closed.
        CallAfter([this] {
            new Viewer;
            // quit=5 closes the window after 5000 ms; 0, or text that is no number, sets no timer.
            if (const int seconds = std::atoi(Get("quit", "0").c_str())) {
                timer.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { GetTopWindow()->Close(); });
                timer.StartOnce(seconds * 1000);
            }
        });
        return true;
    }

    // Written to stderr in place of the toolkit's dialog, so that a run without a user goes on.
    void OnAssertFailure(const wxChar*, int, const wxChar* function, const wxChar*,
                         const wxChar* message) override
    {
        std::fprintf(stderr, "toolkit: %s %s\n", FromWx(function).c_str(), FromWx(message).c_str());
    }

private:
    wxTimer timer;
};

} // namespace

// The toolkit's own main is left out, as the one below has to sort the arguments before it starts.
wxIMPLEMENT_APP_NO_MAIN(ViewerApp);

int main(int argc, char** argv)
{
    for (int index = 1; index < argc; ++index) {
        const std::string argument = argv[index];
        const size_t equals = argument.find('=');
        // A slash before the equals sign marks a path, so save=/tmp/a.png is an option and
        // /media/a=b.mov a file. A file called a=b.mov in the current folder has to be given as
        // ./a=b.mov.
        if (equals != std::string::npos && argument.find('/') > equals)
            options[argument.substr(0, equals)] = argument.substr(equals + 1);
        else
            files.push_back(argument);
    }
    PrepareIsolation();
    // Has to come before wxEntry, as GDK chooses its back-end when it is initialised.
    gdk_set_allowed_backends("x11");
    // The toolkit gets the program name alone and cannot take the files and options for its own
    // arguments.
    argc = 1;
    return wxEntry(argc, argv);
}
