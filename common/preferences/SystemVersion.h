#pragma once

#include <string>

/// The distribution's name and the kernel's release, for reports: "Debian GNU/Linux 12
/// (bookworm) 6.1.0-9-amd64"; "unknown" without either.
std::string GetOSVersionText();
