#pragma once

#include "common/application/ApplicationInterface.h"
#include "common/application/IApplication.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/IBusyBox.h"

#include <chrono>
#include <string>
#include <vector>

/// In place of the windows: keeps what was shown, one text each, and answers as it was told.
class StubApplication : public IApplication, public IBusyBox
{
public:
    StubApplication() { App().application = this; }
    ~StubApplication() override { App().application = nullptr; }

    std::vector<std::string> shown;
    int answer = 0;
    bool hasExited = false;

    void Exit() override { hasExited = true; }
    IBusyBox& BusyBox() override { return *this; }
    void ShowMessage(const std::string& message, const std::string& header) override
    {
        shown.push_back(header + ": " + message);
    }
    int Ask(const std::string&, const std::string& header, const char*, const char*, const char*) override
    {
        shown.push_back(header + "?");
        return answer;
    }
    bool ShowLicenseAgreement(int) override { return true; }
    void ShowUpToDateDialog(const std::string& versions) override { shown.push_back(versions); }
    void ShowNewVersionDialog(const std::string& latest) override { shown.push_back("new: " + latest); }

    // -- The busy box runs posted work until it is ended.
    void Show(int, const std::string& header) override
    {
        shown.push_back(header + "...");
        isBusy = true;
        GuiQueue::RunUntil([this] { return !isBusy; }, std::chrono::minutes(2));
    }
    void Close() override { isBusy = false; }
    void Abort(const std::string&, const std::string&, int) override { isBusy = false; }
    void ShowConnectionFailure(int) override { isBusy = false; }
    bool IsShowing() const override { return isBusy; }
    Failure GetPendingFailure() const override { return {}; }
    void ClearPendingFailure() override {}

private:
    bool isBusy = false;
};
