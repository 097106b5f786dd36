#include "common/application/SessionLife.h"

#include "common/application/ApplicationInterface.h"
#include "common/application/IApplication.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/JobQueue.h"

#include <unistd.h>

void SessionLife::Quit()
{
    if (quitting.exchange(true))
        return;
    ApplicationInterface& app = App();
    app.uriListener.Stop(); // from now on another copy of the program answers
    GuiQueue::Stop();
    app.preferences.Save();
    app.preferences.Flush();
    app.temporaryDownloads.DeleteAll();
    // Of a folder that the user has chosen only an empty one goes.
    rmdir(std::string(app.preferences->DefaultDownloadFolder).c_str());
    JobQueue::StopAll(std::chrono::seconds(5));
    app.application->Exit();
}
