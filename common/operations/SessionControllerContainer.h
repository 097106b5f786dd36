#pragma once

#include "common/operations/SessionController.h"

/// For windows and tables that need the session and do not keep it alive. Everything here throws
/// std::bad_weak_ptr once the session has ended.
class SessionControllerContainer
{
public:
    explicit SessionControllerContainer(const std::shared_ptr<SessionController>& controller)
        : controller(controller)
    {
    }
    virtual ~SessionControllerContainer() = default;

    std::shared_ptr<SessionController> GetSessionController() const { return std::shared_ptr(controller); }
    std::shared_ptr<SessionState> GetSessionState() const { return GetSessionController()->GetState(); }
    const std::string& SessionKey() const { return GetSessionController()->GetSessionKey(); }
    const std::string& SessionAddress() const { return GetSessionController()->GetSessionAddress(); }

private:
    const std::weak_ptr<SessionController> controller;
};
