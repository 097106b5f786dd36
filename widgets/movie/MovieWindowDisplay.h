#pragma once

#include "common/graphics/BrushTexture.h"
#include "widgets/movie/MovieWindow.h"
#include "widgets/movie/TabletInterface.h"

/// The movie window on the screen: with the brush and the other participants' pointers over the picture, and
/// the controls of playback.
class MovieWindowDisplay : public MovieWindow
{
public:
    MovieWindowDisplay(wxWindow* parent, IMovieWindowOwner& owner, int id = wxID_ANY);
    ~MovieWindowDisplay() override;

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

protected:
    void InitDisplay() override;
    void FillDrawContext(AnnotationDrawContext& context) const override;
    void DrawPointers(const RenderPass& pass) override;
    void DrawBrushCursor(const RenderPass& pass) override;

private:
    void OnLookChanged(wxSysColourChangedEvent& event);

    BrushTexture brushTexture;
    BrushTexture brushRingTexture;
    TabletInterface tablet;
};
