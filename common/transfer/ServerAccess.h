#pragma once

#include "common/transfer/ITransferHost.h"
#include "common/transfer/TransferResult.h"

#include <functional>
#include <memory>

/// What a worker needs to talk to an account's server: copies of its own of the account and the settings.
struct ServerAccess {
    enum class SavedLogin { Use, Skip };

    /// GUI thread. An account without a password gets the saved one: else every first attempt would be a
    /// useless one, and servers lock accounts for that.
    ServerAccess(const FileTransferAccount& shared, std::function<bool()> isCancelled,
                 SavedLogin savedLogin = SavedLogin::Use);

    bool IsCancelled() const { return AreAllTransfersCancelled() || isCancelled(); }

    enum class LoginStage { Waiting, Asking };

    /// On a worker: repeats `attempt` with other log-ins as long as the server refuses them; UnAuthorised
    /// when the user gives up. One question is open at a time in the whole program, and its answer also
    /// serves all that were started before it. An FTP server that can't connect to this
    /// computer, as from outside of most routers, is tried again with passive transfers.
    TransferResult RunWithLogin(const std::function<TransferResult()>& attempt,
                                const std::function<void(LoginStage)>& tellStage);

    /// On a worker, before the work is repeated: the user may be asked again after a refusal to answer.
    void ForgetAnswers();

    std::shared_ptr<FileTransferAccount> account;
    TransferSettings settings;

private:
    bool IsDeclined() const;

    std::function<bool()> isCancelled;
    int knownAnswer = 0; ///< what was answered later also counts for us
};
