#include "common/operations/Watermarks.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"

std::string GetSafeStreamConfigText(int preset)
{
    if (preset == customWatermarkPreset)
        return Preferences::GetInstance()->WatermarkCustomConfig;
    return ReadWholeFile(GetResourceFolder() + FormatText("safeStreamPreset%d.txt", preset)).value_or("");
}

bool IsSafeStreamEnabled()
{
    return Preferences::GetInstance()->WatermarkLicenseSeen;
}
