#include "common/shotgrid/ShotgunSession.h"

#include "common/foundations/Text.h"
#include "common/foundations/URL.h"

ShotgunSession& ShotgunSession::GetInstance()
{
    static ShotgunSession session;
    return session;
}

bool ShotgunSession::IsOnSite(const std::string& url) const
{
    return !host.empty() && StringToLower(URL(url).host) == StringToLower(URL(host).host);
}

std::string ShotgunSession::GetCookieLine(const std::string& url) const
{
    if (!loggedIn || !IsOnSite(url))
        return "";
    return URL(host).host + "\tFALSE\t/\tTRUE\t0\t_session_id\t" + sessionToken + ";";
}
