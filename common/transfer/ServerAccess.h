#pragma once

#include "common/foundations/UserPassword.h"
#include "common/transfer/ITransferHost.h"
#include "common/transfer/TransferResult.h"

#include <functional>
#include <memory>

class ServerVisit;

/// What a worker needs to talk to an account's server: copies of its own of the account and the settings.
struct ServerAccess {
    enum class SavedLogin { Use, Skip };

    /// GUI thread. An account without a password gets the saved one: else every first attempt would be a
    /// useless one, and servers lock accounts for that.
    ServerAccess(const FileTransferAccount& shared, std::function<bool()> isCancelled,
                 SavedLogin savedLogin = SavedLogin::Use);

    bool IsCancelled() const { return AreAllTransfersCancelled() || isCancelled(); }

    enum class LoginStage { Waiting, Asking };
    using Attempt = std::function<TransferResult()>;
    using TellStage = std::function<void(LoginStage)>;

    /// On a worker: repeats `attempt` with other log-ins as long as the server refuses them; UnAuthorised
    /// when the user gives up. One question is open at a time in the whole program, and its answer also
    /// serves all that were started before it. An FTP server that can't connect to this
    /// computer, as from outside of most routers, is tried again with passive transfers.
    ///
    /// ServerBusy when the server has no place for us now (ServerVisit). Then there is reason to call this
    /// again as soon as HasPlace.
    TransferResult TryWithLogin(const Attempt& attempt, const TellStage& tellStage);
    /// The same, but waits for the place.
    TransferResult RunWithLogin(const Attempt& attempt, const TellStage& tellStage);

    bool HasPlace() const; ///< on a worker; also when all is cancelled
    /// On a worker, during an attempt: the server has accepted the log-in, which is worth keeping now.
    void TellAccepted();
    /// The same, but the server has only not refused it yet. Others need not wait for hours until it has
    /// judged.
    void LetOthersIn();

    /// On a worker, before the work is repeated: the user may be asked again after a refusal to answer.
    void ForgetAnswers();

    std::shared_ptr<FileTransferAccount> account;
    TransferSettings settings;

private:
    UserPassword GetLogin() const;
    void ReplaceRefusedLogin();
    bool IsDeclined() const;
    TransferResult GetOtherLogin(const TellStage& tellStage);

    std::function<bool()> isCancelled;
    int knownAnswer = 0; ///< what was answered later also counts for us
    std::weak_ptr<ServerVisit> visit;
};
