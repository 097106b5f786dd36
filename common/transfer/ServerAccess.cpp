#include "common/transfer/ServerAccess.h"

#include "common/foundations/GuiQueue.h"
#include "common/foundations/UserPassword.h"
#include "common/transfer/FTPAccount.h"
#include "common/transfer/FileTransferAccount.h"

#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <optional>
#include <utility>

namespace
{

/// The last answer for a server.
struct Answer {
    int number = 0;                    ///< grows with each one
    std::optional<UserPassword> login; ///< none: the user has declined
    UserPassword refused;              ///< what the server had refused before
};

struct Questions {
    std::mutex mutex;
    std::condition_variable closed;
    bool isOpen = false;
    std::map<std::string, Answer> answers; ///< by server address
};

Questions& GetQuestions()
{
    static Questions& questions = *new Questions;
    return questions;
}

Answer GetLastAnswer(const URL& url)
{
    Questions& questions = GetQuestions();
    const std::lock_guard lock(questions.mutex);
    return questions.answers[url.GetServerAddress()];
}

/// The right to ask, which one worker has at a time.
class Turn
{
public:
    /// Waits for it, unless the work is cancelled meanwhile.
    explicit Turn(const ServerAccess& access)
    {
        while (!isOurs && !access.IsCancelled()) {
            std::unique_lock lock(questions.mutex);
            if (questions.closed.wait_for(lock, std::chrono::milliseconds(50),
                                          [this] { return !questions.isOpen; }))
                questions.isOpen = isOurs = true;
        }
    }
    ~Turn()
    {
        const std::lock_guard lock(questions.mutex);
        if (isOurs)
            questions.isOpen = false;
        questions.closed.notify_all();
    }
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;

private:
    Questions& questions = GetQuestions();
    bool isOurs = false;
};

/// True when the account has got another log-in.
bool RequestTransferAuthentication(FileTransferAccount& account)
{
    const UserPassword refused{account.url.user, account.url.password};
    bool isGiven = false;
    RunAndWait([&] { isGiven = GetTransferHost() && GetTransferHost()->GetUrlCredentials(account); });
    ++account.loginAttempts;

    Questions& questions = GetQuestions();
    const std::lock_guard lock(questions.mutex);
    Answer& answer = questions.answers[account.url.GetServerAddress()];
    ++answer.number;
    answer.refused = refused;
    answer.login.reset();
    if (isGiven)
        answer.login = UserPassword{account.url.user, account.url.password};
    return isGiven;
}

/// Accounts keep an outdated password. Sent anew for each file and each folder, it would get the user locked
/// out.
void ReplaceRefusedLogin(URL& url)
{
    const Answer last = GetLastAnswer(url);
    if (last.login && !url.password.empty() && last.refused == UserPassword{url.user, url.password}) {
        url.user = last.login->user;
        url.password = last.login->password;
    }
}

} // namespace

ServerAccess::ServerAccess(const FileTransferAccount& shared, std::function<bool()> isCancelled,
                           SavedLogin savedLogin)
    : account(shared.Clone()), isCancelled(std::move(isCancelled))
{
    account->loginAttempts = 0;
    ForgetAnswers();
    ITransferHost* const host = GetTransferHost();
    if (!host)
        return;
    settings = host->Settings();
    if (savedLogin == SavedLogin::Use && account->url.password.empty())
        host->FillSavedLogin(*account);
}

void ServerAccess::ForgetAnswers()
{
    knownAnswer = GetLastAnswer(account->url).number;
}

/// The user has been asked about this log-in since we were started, and has not given another. Without a
/// password the file may be one that everybody can have.
bool ServerAccess::IsDeclined() const
{
    const URL& url = account->url;
    const Answer last = GetLastAnswer(url);
    return !url.password.empty() && last.number != knownAnswer && !last.login &&
           last.refused == UserPassword{url.user, url.password};
}

TransferResult ServerAccess::RunWithLogin(const std::function<TransferResult()>& attempt,
                                          const std::function<void(LoginStage)>& tellStage)
{
    URL& url = account->url;
    ReplaceRefusedLogin(url);
    if (IsDeclined())
        return TransferResult::UnAuthorised;
    while (!IsCancelled()) {
        TransferResult result = attempt();
        if (result.kind == TransferResult::NotCalledBack) {
            dynamic_cast<FTPAccount&>(*account).passive = true; // in our copy: the user's choice stays
            continue;
        }
        if (result.kind != TransferResult::LoginRefused)
            return result.kind == TransferResult::Failed && IsCancelled() ? TransferResult::Cancelled
                                                                          : result;

        tellStage(LoginStage::Waiting);
        const Turn turn(*this);
        if (IsCancelled())
            break;
        const Answer last = GetLastAnswer(url);
        if (std::exchange(knownAnswer, last.number) != last.number &&
            last.login != UserPassword{url.user, url.password}) {
            if (!last.login)
                return TransferResult::UnAuthorised;
            url.user = last.login->user;
            url.password = last.login->password;
            continue;
        }
        tellStage(LoginStage::Asking);
        if (!RequestTransferAuthentication(*account) && !IsCancelled())
            return TransferResult::UnAuthorised;
        ForgetAnswers();
    }
    return TransferResult::Cancelled;
}
