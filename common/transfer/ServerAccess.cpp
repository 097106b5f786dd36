#include "common/transfer/ServerAccess.h"

#include "common/foundations/GuiQueue.h"
#include "common/foundations/Text.h"
#include "common/foundations/UserPassword.h"
#include "common/transfer/FTPAccount.h"
#include "common/transfer/FileTransferAccount.h"
#include "common/transfer/ServerVisit.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>
#include <vector>

namespace
{

/// The last answer for a server.
struct Answer {
    bool Replaces(const UserPassword& login) const
    {
        return std::ranges::find(refused, login) != refused.end();
    }

    int number = 0;                    ///< grows with each one
    std::optional<UserPassword> login; ///< none: the user has declined
    bool isProved = false;             ///< the server has accepted the log-in
    std::vector<UserPassword> refused; ///< by the server before; several when the user has mistyped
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

/// True once for each answer: the first time that the server accepts it.
bool IsAnswerProved(const URL& url, const UserPassword& accepted)
{
    Questions& questions = GetQuestions();
    const std::lock_guard lock(questions.mutex);
    Answer& answer = questions.answers[url.GetServerAddress()];
    return answer.login == accepted && !std::exchange(answer.isProved, true);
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
    if (answer.login != refused) // else that answer was mistyped, and this one stands for it, too
        answer.refused.clear();
    answer.refused.push_back(refused);
    answer.login.reset();
    answer.isProved = false;
    if (isGiven)
        answer.login = UserPassword{account.url.user, account.url.password};
    return isGiven;
}

/// Passwords do not travel with the accounts of others, and a refused log-in counts against the user whose
/// name it bears. So the user is asked at once, unless the place may be one for everybody.
bool NeedsPassword(const URL& url)
{
    constexpr std::array privateSchemes = {"sftp", "fasp", "faspex", "ss"};
    const std::string scheme = StringToLower(url.scheme);
    const bool isForAll = url.user.empty() || url.user == "anonymous" || url.user == "ftp";
    return url.password.empty() && (std::ranges::find(privateSchemes, scheme) != privateSchemes.end() ||
                                    (!isForAll && (scheme == "ftp" || scheme == "ftps")));
}

/// What a server says of its files it says behind the log-in.
bool TellsOfAcceptance(const TransferResult& result)
{
    return result.IsDone() || result.text == fileNotOnServerText || result.text == fileNotTakenText ||
           result.text == noRoomText;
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

UserPassword ServerAccess::GetLogin() const
{
    return {account->url.user, account->url.password};
}

/// Accounts keep an outdated password. Sent anew for each file and each folder, it would get the user locked
/// out. An access that was started without a password before the answer has none yet.
void ServerAccess::ReplaceRefusedLogin()
{
    URL& url = account->url;
    const Answer last = GetLastAnswer(url);
    const bool isAnswerForUs = !url.password.empty() || last.number != knownAnswer;
    if (last.login && isAnswerForUs && last.Replaces(GetLogin())) {
        url.user = last.login->user;
        url.password = last.login->password;
    }
}

/// The user has been asked about this log-in since we were started, and has not given another. Without a
/// password the file may be one that everybody can have.
bool ServerAccess::IsDeclined() const
{
    const URL& url = account->url;
    const Answer last = GetLastAnswer(url);
    return !url.password.empty() && last.number != knownAnswer && !last.login && last.Replaces(GetLogin());
}

bool ServerAccess::HasPlace() const
{
    return IsCancelled() || ServerVisit::IsWelcome(account->url.GetServerAddress(), GetLogin());
}

void ServerAccess::TellAccepted()
{
    if (IsAnswerProved(account->url, GetLogin())) // before others come, who need what is stored then
        TellTransferHost([url = account->url](ITransferHost& host) { host.LoginAccepted(url); });
    LetOthersIn();
}

void ServerAccess::LetOthersIn()
{
    if (const std::shared_ptr<ServerVisit> present = visit.lock())
        present->TellAccepted(GetLogin());
}

TransferResult ServerAccess::TryWithLogin(const Attempt& attempt, const TellStage& tellStage)
{
    if (IsCancelled())
        return TransferResult::Cancelled;
    ReplaceRefusedLogin();
    if (IsDeclined())
        return TransferResult::UnAuthorised;
    const auto place = std::make_shared<ServerVisit>(account->url.GetServerAddress(), GetLogin());
    if (!place->HasPlace())
        return TransferResult::ServerBusy;
    visit = place;
    while (!IsCancelled()) {
        TransferResult result = NeedsPassword(account->url) ? TransferResult::LoginRefused : attempt();
        if (result.kind == TransferResult::NotCalledBack) {
            dynamic_cast<FTPAccount&>(*account).passive = true; // in our copy: the user's choice stays
        } else if (result.kind != TransferResult::LoginRefused) {
            if (result.kind == TransferResult::ServerBusy)
                place->TellFull();
            else if (TellsOfAcceptance(result))
                TellAccepted();
            else if (!IsCancelled())
                LetOthersIn();
            return result.kind == TransferResult::Failed && IsCancelled() ? TransferResult::Cancelled
                                                                          : result;
        } else if (!place->TellRefused(GetLogin())) {
            return TransferResult::ServerBusy;
        } else if (result = GetOtherLogin(tellStage); !result.IsDone()) {
            return result;
        }
    }
    return TransferResult::Cancelled;
}

/// Done when there is one to try.
TransferResult ServerAccess::GetOtherLogin(const TellStage& tellStage)
{
    tellStage(LoginStage::Waiting);
    const Turn turn(*this);
    if (IsCancelled())
        return TransferResult::Cancelled;
    URL& url = account->url;
    const Answer last = GetLastAnswer(url);
    if (std::exchange(knownAnswer, last.number) != last.number && last.login != GetLogin()) {
        if (!last.login)
            return TransferResult::UnAuthorised;
        url.user = last.login->user;
        url.password = last.login->password;
        return TransferResult::Done;
    }
    tellStage(LoginStage::Asking);
    if (!RequestTransferAuthentication(*account))
        return IsCancelled() ? TransferResult::Cancelled : TransferResult::UnAuthorised;
    ForgetAnswers();
    return TransferResult::Done;
}

TransferResult ServerAccess::RunWithLogin(const Attempt& attempt, const TellStage& tellStage)
{
    while (true) {
        TransferResult result = TryWithLogin(attempt, tellStage);
        if (result.kind != TransferResult::ServerBusy)
            return result;
        tellStage(LoginStage::Waiting);
        while (!HasPlace())
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
}
