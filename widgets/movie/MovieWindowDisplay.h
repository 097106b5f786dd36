#pragma once

#include "common/session/DrawingTool.h"
#include "widgets/movie/MovieWindow.h"
#include "widgets/movie/TabletInterface.h"

#include <cstdint>
#include <functional>
#include <memory>

class MovieInput;
class MovieWindowOverlay;
class SessionController;

/// The movie window of the session: it plays what it opens, and one draws in it.
class MovieWindowDisplay : public MovieWindow
{
public:
    MovieWindowDisplay(wxWindow* parent, IMovieWindowOwner& owner, int id = wxID_ANY);
    ~MovieWindowDisplay() override;

    void OpenMedia(const std::string& path, const std::string& secondaryPath, int startFrame,
                   MovieListEntry& entry) override;

    int GetCurrentFrame() { return GetMediaHolder().GetCurrentFrame(); }
    float GetPlaybackSpeed() { return GetMediaHolder().GetPlaybackSpeed(); }
    bool IsLooping() const;
    void SetLooping(bool on); ///< and for everything that is opened later
    void SetVolume(int volume) { GetMediaHolder().SetVolume(volume); } ///< 0 to 256

    // -- The controls over the picture

    void CreateOverlay(std::unique_ptr<MovieWindowOverlay> made); ///< once
    MovieWindowOverlay* GetOverlay() const { return overlay; }    ///< null until then

    // -- Drawing

    /// From now on the picture can be drawn on, zoomed and pointed at: in this session, whose state it has.
    void EnableTools(const std::shared_ptr<SessionController>& controller);
    void SelectTool(DrawingTool tool); ///< sets SessionState::drawingTool
    /// The next press gives the colour under the pointer instead, and so does each after it until this is
    /// called without a function.
    void PickColour(std::function<void(uint32_t colour)> picked);
    TabletInterface& GetTablet() { return tablet; }
    /// One of the program's pictures as the pointer; the hot spot is its point.
    void SetCursorFromImage(const std::string& path, int hotSpotX, int hotSpotY);

private:
    int GTKIMFilterKeypress(GdkEventKey* event) const override;
    void OnLookChanged(wxSysColourChangedEvent& event);

    TabletInterface tablet;
    MovieWindowOverlay* overlay = nullptr; ///< the painter owns it, since it holds textures
    std::unique_ptr<MovieInput> input;
};
