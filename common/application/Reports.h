#pragma once

#include "common/foundations/JobQueue.h"

#include <functional>
#include <string>

struct Mail {
    std::string subject, body;
    std::string attachment; ///< path, or empty
};

enum class MailResult {
    Sent,
    Failed,
    NotSetUp ///< the settings file names no server, sender or recipient
};

/// Mails feedback and crash reports, and checks for updates. GUI thread, unless a function says otherwise.
class Reports
{
public:
    /// Asks the project's site for the latest version and tells of a newer one. `interactive`: the user has
    /// asked, so they are told in every case.
    void CheckForUpdates(bool interactive);

    /// Any thread; takes up to 30 s.
    static MailResult SendMail(const Mail& mail);
    static bool IsMailSetUp(); ///< any thread

    /// Sends feedback by a job. `done` is called on the GUI thread; without a mail account the text is kept
    /// in the file `storedAs`.
    void SendFeedback(const Mail& mail, std::function<void(MailResult, const std::string& storedAs)> done);

    JobQueue queue{1}; ///< for everything that is mailed or asked
};
