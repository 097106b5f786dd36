#pragma once

#include <functional>

/// Calls the function of an event, unless nobody wants to know.
template <class... Parameters, class... Arguments>
void Raise(const std::function<void(Parameters...)>& event, const Arguments&... arguments)
{
    if (event)
        event(arguments...);
}
