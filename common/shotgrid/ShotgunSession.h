#pragma once

#include <functional>
#include <string>

/// Who is logged in to which ShotGrid site. There is one log-in for all windows. GUI thread: requests take
/// their copies when they are made.
struct ShotgunSession {
    static ShotgunSession& GetInstance();

    bool loggedIn = false;
    /// The address of the site that has issued the token, with its scheme. The preference ShotgunUrl can be
    /// edited meanwhile, so it never says where the token goes.
    std::string host;
    std::string sessionToken;
    std::string userLogin;        ///< as it was typed; empty for a script
    bool s3DirectUploads = false; ///< the site takes files by way of its storage
    bool isDesktopAppToken = false;
    /// The site has refused the token. Called before the reply's own handler.
    std::function<void()> onTokenExpired;

    bool IsOnSite(const std::string& url) const; ///< it has the site's host name
    /// The line of a cookie file that a download from there needs; empty for any host but the site.
    std::string GetCookieLine(const std::string& url) const;
};
