#pragma once

#include "widgets/movie/MovieWindow.h"
#include "widgets/movie/TabletInterface.h"

/// The movie window of the session: it plays what it opens.
class MovieWindowDisplay : public MovieWindow
{
public:
    MovieWindowDisplay(wxWindow* parent, IMovieWindowOwner& owner, int id = wxID_ANY);

    void OpenMedia(const std::string& path, const std::string& secondaryPath, int startFrame,
                   MovieListEntry& entry) override;

    int GetCurrentFrame() { return GetMediaHolder().GetCurrentFrame(); }
    float GetPlaybackSpeed() { return GetMediaHolder().GetPlaybackSpeed(); }
    void SetPlaybackSpeed(float speed); ///< other speeds than 0 and 1 don't wait for the screen's refresh
    bool IsLooping() const;
    void SetLooping(bool on); ///< and for everything that is opened later
    void SetVolume(int volume) { GetMediaHolder().SetVolume(volume); } ///< 0 to 256
    void ApplyVerticalSync();                                          ///< the preference has changed

    TabletInterface& GetTablet() { return tablet; }
    /// One of the program's pictures as the pointer; the hot spot is its point.
    void SetCursorFromImage(const std::string& path, int hotSpotX, int hotSpotY);

private:
    void OnLookChanged(wxSysColourChangedEvent& event);

    TabletInterface tablet;
};
