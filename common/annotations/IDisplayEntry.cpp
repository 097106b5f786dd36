#include "common/annotations/IDisplayEntry.h"

#include "common/foundations/AppPaths.h"

#include <atomic>

namespace
{

std::string NewObjectId()
{
    static std::atomic<unsigned> counter = 0;
    return GetClientId() + ":" + std::to_string(counter++);
}

} // namespace

IDisplayEntry::IDisplayEntry(std::string userName, std::string objectId)
    : userName(std::move(userName)), objectId(objectId.empty() ? NewObjectId() : std::move(objectId))
{
}
