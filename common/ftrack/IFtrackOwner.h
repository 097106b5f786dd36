#pragma once

/// The window that an FtrackClient works for.
class IFtrackOwner
{
public:
    virtual ~IFtrackOwner() = default;

    enum class LoginResult { Succeeded, NoAnswer, Refused };
    virtual void LoginDone(LoginResult result) = 0;
    /// A query has been answered. After a failure its list is empty.
    virtual void ListsChanged() = 0;
    /// Told before ListsChanged when a page has arrived that is not the last one.
    virtual void NextPageStartsAt(int offset) {}
};
