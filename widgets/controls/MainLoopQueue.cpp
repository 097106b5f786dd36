#include "widgets/controls/MainLoopQueue.h"

#include "common/foundations/GuiQueue.h"

#include <glib.h>
#include <wx/app.h>

static gboolean RunNextPiece(gpointer)
{
    GuiQueue::RunNext();
    wxWakeUpIdle(); // windows that the work has changed are laid out and deleted in idle time
    return G_SOURCE_REMOVE;
}

/// Not by CallAfter: wxWidgets takes no input as long as such calls keep coming.
void StartGuiQueueOnMainLoop()
{
    GuiQueue::Start([] { g_idle_add_full(G_PRIORITY_LOW, RunNextPiece, nullptr, nullptr); });
}
