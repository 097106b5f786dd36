#pragma once

#include "common/shotgrid/ShotgunNetwork.h"
#include "common/shotgrid/ShotgunRecords.h"

#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

/// What all windows need to know of the site: its people, and the statuses of Versions. GUI thread.
class ShotgunSite
{
public:
    /// Asks for what is neither known nor on its way: after a log-in, and again when it is needed.
    void Load();
    void ReadStatusSchema(int projectId); ///< which statuses that project hides
    void Forget();                        ///< at a log-out
    bool IsUpdating() const
    {
        return userRequests.IsBusy() || statusRequests.IsBusy() || projectRequests.IsBusy();
    }

    std::function<void()> onChanged = [] {};

    /// The users by name, then the groups. Empty until all have arrived.
    const std::vector<ShotgunAddressee>& GetAddressees() const { return addressees; }

    std::vector<StatusValue> GetStatuses(int projectId) const; ///< none while the project's are not known
    // Empty for a status that the site lacks
    std::string StatusCodeFromName(const std::string& name) const;
    std::string StatusNameFromCode(const std::string& code) const;

    /// By attachment: the frames that were uploaded in this run, for a site that renames the files.
    std::map<int, int> attachmentFrames;

private:
    void FindUsers();

    std::vector<ShotgunAddressee> addressees;
    std::vector<StatusValue> versionStatuses;
    std::map<int, std::set<std::string>> hiddenCodes; ///< by project
    ShotgunNetwork userRequests{ShotgunPriority::Browser}, statusRequests{ShotgunPriority::Browser},
        projectRequests{ShotgunPriority::Browser};
};
