#include "widgets/movie/MovieWindowDisplay.h"

#include "common/foundations/Log.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/media/MediaBase.h"
#include "widgets/movie/IMovieWindowOwner.h"
#include "widgets/movie/MovieInput.h"
#include "widgets/movie/MovieWindowOverlay.h"

MovieWindowDisplay::MovieWindowDisplay(wxWindow* parent, IMovieWindowOwner& owner, int id)
    : MovieWindow(parent, owner, id)
{
    SetBackgroundColour(*wxBLACK);
    tablet.Open(this);
    Bind(wxEVT_SYS_COLOUR_CHANGED, &MovieWindowDisplay::OnLookChanged, this);
    ApplyVerticalSync();
}

MovieWindowDisplay::~MovieWindowDisplay()
{
    GetMediaHolder().ReleaseMedia(); // its threads call this object, and must not find a part of it
}

void MovieWindowDisplay::OnLookChanged(wxSysColourChangedEvent& event)
{
    event.Skip();
    for (const int eye : {0, 1}) {
        if (MediaBase* media = GetMediaHolder().GetMedia(eye))
            media->SetFrameDirty(true);
    }
    Refresh(false);
}

// -- Media

void MovieWindowDisplay::OpenMedia(const std::string& path, const std::string& secondaryPath, int startFrame,
                                   MovieListEntry& entry)
{
    MovieWindow::OpenMedia(path, secondaryPath, startFrame, entry);
    if (IsMediaOpen())
        GetMediaHolder().SetFrameRange(entry.GetFirstPlayFrame(), entry.GetLastPlayFrame());
    const int volume = static_cast<int>(Preferences::GetInstance()->Volume * 255);
    SetVolume(volume);
    if (const std::shared_ptr<SessionState>& state = GetSession()) {
        state->cameraPitch = entry.cameraPitch;
        state->cameraYaw = entry.cameraYaw;
        const bool zooming = state->view->zoomRectangle.shown;
        state->view->zoomRectangle.shown = false; // it was drawn in the picture before
        if (zooming && HasCapture())
            ReleaseMouse();
    }
    if (input)
        input->NoteShown(entry.movieIndex, secondaryPath);
    GetOwner().OnMediaOpened();
}

bool MovieWindowDisplay::IsLooping() const
{
    return Preferences::GetInstance()->Looping;
}

void MovieWindowDisplay::SetLooping(bool on)
{
    GetMediaHolder().SetLooping(on);
    Preferences::GetInstance().Set(&ApplicationPreferences::Looping, on);
}

// -- The controls over the picture

void MovieWindowDisplay::CreateOverlay(std::unique_ptr<MovieWindowOverlay> made)
{
    overlay = made.get();
    {
        const GlPass gl(GetGlContext(), true);
        GetHooks().headsUp = std::move(made);
    }
    // Bound last, this runs before the handler that paints, while no lock is held yet.
    Bind(wxEVT_PAINT, [this](wxPaintEvent& event) {
        event.Skip();
        overlay->SetScale(static_cast<int>(GetContentScaleFactor()));
        overlay->ReadSession();
    });
}

// -- Drawing ------------------------------------------------------------------------------------------------

void MovieWindowDisplay::EnableTools(const std::shared_ptr<SessionController>& controller)
{
    input = std::make_unique<MovieInput>(*this, GetOwner(), controller);
}

void MovieWindowDisplay::SelectTool(DrawingTool tool)
{
    if (input)
        input->SelectTool(tool);
}

void MovieWindowDisplay::PickColour(std::function<void(uint32_t colour)> picked)
{
    if (input)
        input->PickColour(std::move(picked));
}

/// An input method takes part only while a text is typed on the picture.
int MovieWindowDisplay::GTKIMFilterKeypress(GdkEventKey* event) const
{
    return input && input->IsTyping() ? MovieWindow::GTKIMFilterKeypress(event) : 0;
}

void MovieWindowDisplay::SetCursorFromImage(const std::string& path, int hotSpotX, int hotSpotY)
{
    wxImage image = ResourceBase::NewImageFromResource(path);
    if (!CHECK_THAT(image.IsOk()))
        return;
    image.SetOption(wxIMAGE_OPTION_CUR_HOTSPOT_X, hotSpotX);
    image.SetOption(wxIMAGE_OPTION_CUR_HOTSPOT_Y, hotSpotY);
    SetCursor(wxCursor(image));
}
