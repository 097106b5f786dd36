#include "common/nim/NimDailies.h"

#include "common/nim/NIMRecord.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/SessionState.h"
#include "common/trackers/HostedMedia.h"

bool CanAddDaily(SessionController& controller, int dailiesId)
{
    const SessionState& state = *controller.GetState();
    return MayChangePlaylist(state) && !state.playList.ContainsNimDailies(dailiesId);
}

bool AddDailyToSession(SessionController& controller, const NIMRecord& daily, int taskId,
                       const std::string& movieUrl)
{
    const bool encrypt = Preferences::GetInstance()->ftrackEncryptAtRest; // NIM has no preferences of its own
    AddMovieOptions options;
    options.transferAccount =
        MakeHostedAccount(movieUrl, {.encrypt = encrypt, .isOffline = controller.GetState()->IsOffline()});
    if (!CanAddDaily(controller, daily.id) || daily.moviePath.empty() || !options.transferAccount)
        return false;
    options.fileName = daily.name;
    options.ownerShouldAutomaticallyDownload = options.guestShouldAutomaticallyDownload = true;
    options.keepWhenMissing = true;
    options.trackerIds.nimDailiesId = daily.id;
    options.trackerIds.nimTaskId = taskId;
    controller.GetOperations().AddMovies("", options, {});
    return controller.GetState()->playList.ContainsNimDailies(daily.id);
}
