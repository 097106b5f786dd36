#include "common/trackers/HostedMedia.h"

#include "common/foundations/Text.h"
#include "common/operations/Transfers.h"
#include "common/operations/Watermarks.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "common/transfer/SafeStreamAccount.h"

#include <algorithm>

namespace
{

/// The other participants learn the service's address, not the one of the film without a watermark.
std::shared_ptr<FileTransferAccount> MakeWatermarkAccount(const std::string& url)
{
    const auto account = std::make_shared<SafeStreamAccount>();
    account->url = URL("ss://api.safestream.com/");
    account->url.SetFileName(URL(url).fileName);
    account->sourceUrl = url;
    const int preset = Preferences::GetInstance()->WatermarkConfig2;
    account->watermarkTemplate = GetSafeStreamConfigText(preset);
    return account;
}

bool IsWebAddress(const URL& url)
{
    const std::string scheme = StringToLower(url.scheme);
    return scheme == "http" || scheme == "https" || scheme == "ss";
}

} // namespace

std::shared_ptr<FileTransferAccount> MakeHostedAccount(const std::string& url,
                                                       const HostedMediaSettings& settings)
{
    URL address;
    if (!address.Parse(url))
        return nullptr;
    const bool isWatermarked = settings.watermark && url.starts_with("http");
    const auto account = isWatermarked ? MakeWatermarkAccount(url) : CreateAccountForURL(address);
    if (!account)
        return nullptr;
    account->randomNames = account->autoDeleteDownload = settings.temporary;
    account->encryptFiles = settings.encrypt;
    account->useProxy = settings.useProxy;
    account->requiresTrackerLogin = settings.requireLogin && !isWatermarked;
    account->skipContentCheck = account->requiresTrackerLogin || (settings.encrypt && settings.isOffline);
    return account;
}

bool IsHosted(const MovieListEntry& item)
{
    return IsWebAddress(item.transferAccount->url) || IsWebAddress(item.transferAccount->savedUrl);
}

bool HasRenewableAddress(const MovieListEntry& item)
{
    const URL& url = item.transferAccount->url;
    return url.IsEmpty() || (IsWebAddress(url) && (IsOnTracker(item) || !item.uploaded));
}

bool HasEncryptedHostedMedia(SessionState& state,
                             const std::function<bool(const MovieListEntry&)>& isOfTracker)
{
    const PlaylistLockHandle lock = state.playList.GetLock();
    return std::ranges::any_of(state.playList.GetPlayList(), [&](MovieIndex movie) {
        const MovieListEntry& item = state.playList.GetEntry(movie);
        const FileTransferAccount& account = *item.transferAccount;
        const bool isHosted =
            IsWebAddress(account.url) || (StringToLower(account.url.scheme) == "ftp" && account.hostsMedia);
        return item.fullPathFileName.empty() && isHosted && account.encryptFiles && isOfTracker(item);
    });
}
