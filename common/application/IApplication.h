#pragma once

#include <string>

class IBusyBox;

/// What the core asks of the program's windows. GUI thread only. Tests answer from a list.
class IApplication
{
public:
    virtual ~IApplication() = default;

    virtual void Exit() = 0; ///< ends all windows and the main loop
    virtual IBusyBox& BusyBox() = 0;

    virtual void ShowMessage(const std::string& message, const std::string& header) = 0;
    /// 2, 8 or 4 for the first, second or third button; 0 when the program ended the box.
    virtual int Ask(const std::string& message, const std::string& header, const char* first,
                    const char* second, const char* third = "") = 0;

    /// 0 the program's agreement, 1 the terms of the watermarking service. True when accepted.
    virtual bool ShowLicenseAgreement(int kind) = 0;
    virtual void ShowUpToDateDialog(const std::string& versions) = 0;
    virtual void ShowNewVersionDialog(const std::string& latest) = 0;
};
