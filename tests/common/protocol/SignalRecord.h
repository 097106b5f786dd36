// All that SignalCentre reports, as texts: "PlayState key@rooms 1 25".
#pragma once

#include "common/protocol/SignalCentre.h"

#include <functional>
#include <string>
#include <vector>

class SignalRecord
{
public:
    /// `heard` is told each signal as it is raised. Without it they are kept in `signals`.
    explicit SignalRecord(std::function<void(const std::string&)> heard = nullptr);

    std::vector<std::string> Take(); ///< the signals since the last call

private:
    template <class... Arguments> void Listen(const char* name, Signal<void(Arguments...)>& signal);

    std::function<void(const std::string&)> heard;
    std::vector<std::string> signals;
    std::vector<SignalConnection> connections;
};
