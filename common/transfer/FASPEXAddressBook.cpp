/*
 * Fetches an address book in a queued job and passes the entries to the host. The job holds its
 * own copies of the access and of the shared isDropped flag, never the object itself, so the
 * object may be destroyed while the job waits or runs.
 */
#include "common/transfer/FASPEXAddressBook.h"

#include "common/foundations/JobQueue.h"
#include "common/foundations/Log.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/FaspexClient.h"

namespace
{

std::vector<FaspexAddressBookEntry> FetchEntries(ServerAccess& access)
{
    std::vector<FaspexAddressBookEntry> entries;
    FaspexClient client(access);
    TransferResult result =
        access.RunWithLogin([&] { return client.LogIn(); }, [](ServerAccess::LoginStage) {});
    if (result.IsDone())
        result = client.GetAddressBook(entries);
    if (result.kind == TransferResult::Failed)
        LogLine("The Faspex address book could not be fetched: " + result.text);
    return entries;
}

} // namespace

FASPEXAddressBook::FASPEXAddressBook(const std::shared_ptr<FASPEXAccount>& account)
{
    // Never deleted, so that no destructor of the queue runs at program exit while a fetch may be
    // under way.
    static JobQueue& queue = *new JobQueue(1);
    ServerAccess access(*account, [isDropped = isDropped] { return isDropped->load(); });
    queue.Add([access, isDropped = isDropped]() mutable {
        // The capture's initializer does the fetching, so it runs in the job; only the finished
        // list goes to the host's thread, where the flag is looked at once more.
        TellTransferHost([entries = FetchEntries(access), isDropped](ITransferHost& host) {
            if (!*isDropped)
                host.AddressBookReady(entries);
        });
    });
}

FASPEXAddressBook::~FASPEXAddressBook()
{
    *isDropped = true;
}
