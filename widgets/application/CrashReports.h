#pragma once

#include <string>

std::string GetCrashFolder(); ///< where reports of crashes wait

/// At start-up: asks whether the reports in the folder may be sent to the program's makers, and sends them.
/// Without a mail account the user is told where they are. GUI thread.
void OfferCrashReports(const std::string& folder);
