// The two playlist windows with 10,000 items, each with a thumbnail of its own.
#include "benchmarks/widgets/WindowSteps.h"
#include "widgets/playlist/AttachPlaylistWindows.h"
#include "widgets/playlist/MovieGrid.h"

#include <wx/srchctrl.h>

#include <sys/inotify.h>
#include <unistd.h>

#include <filesystem>

namespace
{

constexpr int itemCount = 10000;

class ManyItems : public WindowSteps
{
protected:
    ManyItems()
    {
        AttachPlaylistWindows(*frame);
        OrderedMovieList& playList = controller->GetState()->playList;
        std::vector<NewMovieRecord> records;
        std::vector<MovieIndex> order;
        for (int number = 0; number < itemCount; ++number) {
            order.push_back(MovieIndex::FromNumber(number));
            records.push_back({-1,
                               FormatText("sq%03d_shot%04d_comp_v%03d.mov", number % 37,
                                          number * 7919 % itemCount, number % 11),
                               std::to_string(number), order.back()});
        }
        playList.AddRemoteMovies(records);
        playList.SetPlayList(order);

        std::filesystem::create_directories(home / "thumbnails");
        wxImage(256, 144).SaveFile(wxString::FromUTF8(home / "picture.png"));
        for (const MovieIndex movie : order) {
            MovieListEntry& item = StoredItem(playList, movie);
            item.fullPathFileName = "/projects/film/" + item.fileName;
            item.thumbnailPath = home / ("thumbnails/" + item.hash + ".png");
            std::filesystem::create_hard_link(home / "picture.png", item.thumbnailPath);
        }
        inotify_add_watch(watch, (home / "thumbnails").c_str(), IN_OPEN);
    }
    ~ManyItems() override { close(watch); }

    int CountReadThumbnails()
    {
        int count = 0;
        alignas(inotify_event) char events[4096];
        for (ssize_t size; (size = read(watch, events, sizeof events)) > 0;)
            for (ssize_t at = 0; at < size; ++count)
                at += sizeof(inotify_event) + reinterpret_cast<inotify_event*>(events + at)->len;
        return count;
    }

    void MeasureList(const std::string& name, MovieGrid& grid)
    {
        for (int round = 0; round < 4; ++round)
            Do([&] { grid.labelClicked(round == 3 ? 2 : 0); });
        Print((name + ".sort").c_str());

        std::vector<MovieIndex> order = controller->GetState()->playList.GetPlayList();
        std::ranges::reverse(order);
        std::string line = "PLAYLIST;" + std::to_string(itemCount);
        for (const MovieIndex movie : order)
            line += ";" + std::to_string(movie.ToNumber());
        Do([&] { communication.Say("ben", line); }, [&] { return grid.GetMovies() == order; });
        Print((name + ".change").c_str());

        for (int row = 0; row < itemCount; row += 500)
            Do([&] { grid.ScrollRowIntoView(row); });
        Print((name + ".scroll").c_str());
    }

    const int watch = inotify_init1(IN_NONBLOCK);
};

TEST_F(ManyItems, MediaManager)
{
    wxTopLevelWindow& window = OpenOnce(Command_ViewPlaylist, "Playlist Viewer");
    MovieGrid& grid = Find<MovieGrid>(window);
    Do([&] { frame->RunCommand(Command_ViewPlaylist); }, [&] { return window.IsActive(); });
    ASSERT_EQ(grid.GetRowCount(), itemCount);
    Print("playlist.open");
    PrintAtMost("playlist.thumbnails_read", CountReadThumbnails(), "files", 8);

    for (const wchar_t* text : {L"s", L"sq", L"sq01", L""})
        Do([&] { Find<wxSearchCtrl>(window).SetValue(text); });
    Print("playlist.search");
    MeasureList("playlist", grid);
}

TEST_F(ManyItems, CompactPlaylist)
{
    wxTopLevelWindow& window = OpenOnce(Command_ViewMinimalPlaylist, "Playlist");
    Do([&] { frame->RunCommand(Command_ViewMinimalPlaylist); }, [&] { return window.IsActive(); });
    Print("compact_playlist.open");
    MeasureList("compact_playlist", Find<MovieGrid>(window));
}

} // namespace
