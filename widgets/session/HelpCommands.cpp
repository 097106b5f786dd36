#include "common/application/ApplicationInterface.h"
#include "common/preferences/WebPages.h"
#include "widgets/boxes/AboutDialog.h"
#include "widgets/boxes/LegalDialog.h"
#include "widgets/session/AttachCommands.h"
#include "widgets/session/SessionFrame.h"

void AttachHelpCommands(SessionFrame& frame)
{
    frame.Attach(Command_Help, {nullptr, OpenHelp});
    frame.Attach(Command_CheckForUpdates, {nullptr, [] { App().reports.CheckForUpdates(true); }});
    frame.Attach(Command_Legal, {nullptr, [&frame] { LegalDialog(&frame).ShowModal(); }});
    frame.Attach(Command_About, {nullptr, [&frame] { AboutDialog(&frame).ShowModal(); }});
}
