#include "widgets/application/PreferenceWindows.h"

#include "common/application/ApplicationInterface.h"
#include "common/graphics/VideoOutput.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/ProvideFeedbackDialog.h"
#include "widgets/boxes/QuorvaneConnectionFailed.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/preferences/PreferencesDialog.h"
#include "widgets/preferences/PreferencesHost.h"
#include "widgets/preferences/ScriptDebug.h"
#include "widgets/session/SessionFrame.h"

using Page = PreferencesDialog::Page;

static void FollowPreferences(Affects affected)
{
    if (PreferencesDialog::instance)
        PreferencesDialog::instance->ShowSwitches();
    SessionFrame* const frame = SessionFrame::instance;
    if (!frame)
        return;
    SessionState& state = *frame->GetSessionState();
    switch (affected) {
    case Affects::Nothing:
        return;
    case Affects::TimersAndLayout:
        frame->ApplyPreferences();
        break;
    case Affects::Views:
        frame->UpdateUserInterface();
        break;
    case Affects::Colours:
        frame->GetMovieWindow().UpdateColourLuts();
        for (const MovieIndex movie : state.playList.GetPlayList())
            state.MarkMovieFramesChanged(movie);
        break;
    case Affects::SavedFrames:
        state.RebuildChangedFrames();
        break;
    case Affects::ExportFolder:
        state.exportFolder.clear();
        break;
    }
    frame->RedrawMovie();
}

static void ShowVideoOutput()
{
    if (SessionFrame* const frame = SessionFrame::instance) {
        frame->GetSessionState()->view->videoOutputEnabled = preferencesHost.videoOutput->IsRunning();
        frame->RedrawMovie();
    }
}

static void ForgetLogin()
{
    if (SessionFrame* const frame = SessionFrame::instance)
        frame->ForgetLoginAnswers();
}

static void SendFeedback(const std::string& subject, const std::string& body,
                         ProvideFeedbackDialog::Done done)
{
    using Result = ProvideFeedbackDialog::Result;
    App().reports.SendFeedback({subject, body}, [done](MailResult result, const std::string& storedAs) {
        done(result == MailResult::Sent       ? Result::Sent
             : result == MailResult::NotSetUp ? Result::Stored
                                              : Result::Failed,
             storedAs);
    });
}

void AttachPreferenceWindows(SessionFrame& frame)
{
    static VideoOutput& videoOutput = *new VideoOutput; // playing media may use it until the process ends
    frame.GetMovieWindow().SetVideoOutput(&videoOutput);
    Preferences::GetInstance().changed = FollowPreferences;
    preferencesHost = {[] { ShowScriptDebug(SessionFrame::instance); }, ShowVideoOutput, ForgetLogin,
                       &videoOutput};
    OpenConnectionPreferences = [](wxWindow* parent) { ShowPreferencesDialog(parent, Page::Connection); };
    ProvideFeedbackDialog::send = SendFeedback;

    frame.Attach(Command_Preferences, {nullptr, [&frame] { ShowPreferencesDialog(&frame, Page::General); }});
    frame.Attach(Command_ConfigureScripts,
                 {nullptr, [&frame] { ShowPreferencesDialog(&frame, Page::Scripts); }});
    frame.Attach(Command_SendFeedback, {nullptr, [&frame] { ShowFeedbackDialog(frame); }});
}
