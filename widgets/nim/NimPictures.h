// The pictures of NIM's windows.
#pragma once

#include "widgets/controls/ThumbnailCache.h"

#include <string>

class NIMClient;
class TrackerRequests;
class wxWindow;

inline constexpr char nimMissingIcon[] = "../Images/nim_missing_icon.png";

wxWindow* MakeNimBanner(wxWindow* parent);

/// The icon at that path of the server; none for an empty path.
ThumbnailSource GetNimIcon(NIMClient& client, TrackerRequests& requests, const std::string& path);
