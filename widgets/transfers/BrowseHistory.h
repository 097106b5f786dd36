#pragma once

#include "common/foundations/URL.h"

#include <algorithm>
#include <vector>

/// The folders that "Back" and "Forward" lead to. Each is in it once.
class BrowseHistory
{
public:
    explicit BrowseHistory(const URL& first) : places{first} {}

    /// What lay ahead is dropped. A known place leaves the position as it is.
    void Add(const URL& url)
    {
        places.resize(position + 1);
        if (std::ranges::find(places, url.GetHostAndPath(), &URL::GetHostAndPath) != places.end())
            return;
        places.push_back(url);
        ++position;
    }

    bool CanGoBack() const { return position > 0; }
    bool CanGoForward() const { return position + 1 < places.size(); }
    const URL& Back() { return places[CanGoBack() ? --position : position]; }
    const URL& Forward() { return places[CanGoForward() ? ++position : position]; }

private:
    std::vector<URL> places;
    size_t position = 0;
};
