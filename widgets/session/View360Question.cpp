#include "widgets/session/View360Question.h"

#include "common/annotations/DisplayStore.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/Quorvane360VideoMessageBox.h"
#include "widgets/boxes/ShowWhenUsable.h"
#include "widgets/session/SessionFrame.h"

void View360Question::Update()
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    const bool mayBeAsked = frame.HasCurrentMovie() && !state->IsGuest();
    const MovieIndex movie = mayBeAsked ? state->currentMovieIndex.load() : MovieIndex_Invalid;
    const bool isDismissed =
        movie != MovieIndex_Invalid && state->playList.GetLockedEntry(movie)->notice360Dismissed;
    const bool isNew = movie != askedFor;
    askedFor = movie;
    if (movie != MovieIndex_Invalid && isNew && !isDismissed && IsNeeded(movie))
        Show();
    else if (box && (isNew || isDismissed || state->view->is360))
        box->Hide();
}

bool View360Question::IsNeeded(MovieIndex movie) const
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    const bool is360 = state->view->is360;
    return !is360 && state->GetDisplayStore()->MovieHasCameraEntries(movie);
}

void View360Question::Show()
{
    if (!box)
        box = new Quorvane360VideoMessageBox("This media contains annotations made whilst 360 mode was "
                                             "enabled.\n\nDo you want to enable 360 mode?",
                                             "360 Annotations?", &frame,
                                             [this](bool enable) { OnAnswered(enable); });
    ShowWhenUsable(*box, Keyboard::Stays);
}

void View360Question::OnAnswered(bool enable)
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    if (!enable) {
        state->playList.ChangeEntry(
            state->currentMovieIndex, [](MovieListEntry& item) { item.notice360Dismissed = true; },
            EntryChange::Incidental);
        return;
    }
    SessionOperations& operations = frame.GetSessionController()->GetOperations();
    if (frame.HasSecondaryMedia())
        operations.UnlinkMovie(state->currentMovieIndex);
    operations.Set360Settings(true, state->view.Copy().fieldOfView360);
    frame.UpdateUserInterface();
}
