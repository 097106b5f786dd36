#include "widgets/application/CrashReports.h"

#include "common/application/ApplicationInterface.h"
#include "common/application/IApplication.h"
#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/IBusyBox.h"
#include "common/foundations/Text.h"
#include "widgets/controls/Texts.h"

#include <wx/mstream.h>
#include <wx/zipstrm.h>

#include <algorithm>
#include <cstdio>
#include <memory>
#include <unistd.h>

namespace
{

constexpr char header[] = "Quorvane closed unexpectedly.";

/// Version and system stand before the first empty line.
std::string GetVersionText(const std::string& report)
{
    return report.substr(0, report.find("\n\n")) + "\n";
}

std::string Zip(const std::string& name, const std::string& report)
{
    wxMemoryOutputStream archive;
    {
        wxZipOutputStream zip(archive);
        zip.PutNextEntry(ToWx(name));
        zip.Write(report.data(), report.size());
        zip.PutNextEntry(L"version.txt");
        const std::string version = GetVersionText(report);
        zip.Write(version.data(), version.size());
    }
    const wxStreamBuffer* buffer = archive.GetOutputStreamBuffer();
    return {static_cast<const char*>(buffer->GetBufferStart()), buffer->GetIntPosition()};
}

/// Packs new reports and gives the paths of all that wait.
std::vector<std::string> PackReports(const std::string& folder)
{
    std::vector<std::string> archives;
    for (const std::string& path : ListDirectory(folder)) {
        const std::string extension = GetFileExtension(path);
        if (extension == "zip")
            archives.push_back(path);
        const std::optional<std::string> report = extension == "txt" ? ReadWholeFile(path) : std::nullopt;
        if (!report)
            continue;
        const std::string archive = path.substr(0, path.size() - extension.size()) + "zip";
        if (!WritePrivateFile(archive, Zip(GetFileNameFromPath(path), *report)))
            continue;
        unlink(path.c_str());
        archives.push_back(archive);
    }
    return archives;
}

void KeepReports(const std::string& folder, const std::vector<std::string>& reports)
{
    const std::string kept = JoinPath(folder, "kept");
    MakeDirectories(kept);
    for (const std::string& report : reports)
        std::rename(report.c_str(), JoinPath(kept, GetFileNameFromPath(report)).c_str());
    App().application->ShowMessage(
        FormatText("No mail account is set up. The report has been stored in %s.", kept.c_str()), header);
}

/// What could not be sent stays for the next start. The server that has failed once is not asked again.
void SendReports(const std::vector<std::string>& reports)
{
    struct Sending {
        bool isAwaited = true, hasFailed = false;
    };
    const auto sending = std::make_shared<Sending>();
    App().reports.queue.Add([reports, sending] {
        const bool areSent = std::ranges::all_of(reports, [](const std::string& report) {
            const Mail mail{"Quorvane Crash", "Quorvane " QUORVANE_VERSION " closed unexpectedly.\n", report};
            return Reports::SendMail(mail) == MailResult::Sent && unlink(report.c_str()) == 0;
        });
        RunLater([sending, areSent] {
            sending->hasFailed = !areSent;
            if (sending->isAwaited)
                App().application->BusyBox().Close();
        });
    });
    App().application->BusyBox().Show(IBusyBox::GoOn, "Submitting crash reports");
    sending->isAwaited = false; // the user may have stopped waiting
    if (sending->hasFailed)
        App().application->ShowMessage(
            "The mail server did not take the crash report. You will be asked again at the next start.",
            header);
}

} // namespace

std::string GetCrashFolder()
{
    return JoinPath(GetUserDataFolder(), "crashes");
}

void OfferCrashReports(const std::string& folder)
{
    if (App().preferences->NeverAskCrashReports)
        return;
    const std::vector<std::string> reports = PackReports(folder);
    if (reports.empty())
        return;
    if (!Reports::IsMailSetUp())
        return KeepReports(folder, reports);
    constexpr int send = 2;
    constexpr int neverAsk = 4;
    const int answer =
        App().application->Ask("Would you like to send the crash report to the makers of Quorvane?", header,
                               "Send", "Don't Send", "Don't Ask Again");
    if (answer == send)
        return SendReports(reports);
    if (answer != neverAsk)
        return;
    App().preferences.Set(&ApplicationPreferences::NeverAskCrashReports, true);
}

void TellOfUnsavedWork()
{
    std::string copies;
    App().unsavedWork.Open(GetUserDataFolder(), [&](const std::string& copy) { copies += '\n' + copy; });
    if (!copies.empty())
        App().application->ShowMessage(
            "Load Session in the start dialog, or Session > Open Session, opens what was saved "
            "automatically:" +
                copies,
            "Quorvane was ended before the session was saved.");
}
