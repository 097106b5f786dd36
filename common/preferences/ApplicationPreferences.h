#pragma once

#include "common/foundations/AppPaths.h"
#include "common/foundations/ViewingModes.h"
#include "common/preferences/PreferenceModes.h"
#include "common/preferences/ServiceAddresses.h"

#include <cstdint>
#include <string>
#include <vector>

/// Before and after the shown frame, each.
constexpr int mostGhostFrames = 999;

/// Everything that the user has set. Each field is stored under its own name, spelling included, and starts
/// with the value that holds when the settings file has none. The lists of scripts, transfer accounts and
/// passwords stand beside it in Preferences.
struct ApplicationPreferences {
    // General
    bool DisplayThumbnails = true;
    bool EnableVerticalSync = true;
    bool DisableScreenSaver = false;
    bool UseClassicInterface = false;
    bool UseClassicNotes = false;
    bool UseFileNameForSearching = false;
    bool saveUsernamePassword = false;
    int ThumbnailFrameIndex = 24;
    bool AutoSave = false;
    int AutoSaveInterval = 5; ///< minutes
    AutoSaveCopies AutoSaveType = AutoSaveCopies_Latest;
    std::string AutoSaveFolder = GetDesktopDirectory() + "/Quorvane-Autosave";

    // Drawing and saving frames
    std::string SaveDrawingsFolder = GetDesktopDirectory() + "/Quorvane-Reviews";
    FrameFormat SaveFormat = FrameFormat_Jpeg;
    bool DisplayDrawingsWhilstPlaying = false;
    bool SaveAtScreenSize = false;
    float SaveDrawingScale = 1;
    float BaseGamma = 0;
    PdfQuality PdfGenQuality = PdfQuality_Full;
    uint32_t LineColour = 4294967295; ///< red in the lowest byte
    uint32_t TextColour = 0;
    float LineThickness = 2;
    int GhostPreFrame = 10;
    int GhostPostFrame = 10;
    bool ExportGhostFrames = false;

    // Connection
    bool UseTLS = true;
    bool CheckDomainCertificate = true;
    bool UseProxy = false;
    std::string LocalProxy;
    int LocalProxyPort = 0;
    std::string ProxyUsername;
    int PreferredConnectionMethod = 0; ///< the one that worked last: 0 direct, 1 HTTP relay, 2 local proxy
    bool UsingDefaultServers = true;
    std::string PrimaryAlternateServer;
    std::string SecondayAlternateServer;

    // Files
    std::string DefaultDownloadFolder = GetDesktopDirectory() + "/QuorvaneDownloads";
    std::string LastDirectory = GetDesktopDirectory();
    std::string LastSessionDirectory = GetDesktopDirectory();
    std::vector<std::string> SavedSearchDir; ///< searched for missing media; the latest first
    bool IgnoreFileOwnerLocation = false;
    bool LogAllFileTransfers = false;

    // People
    std::string LastLogon;
    std::string LastGuestAuthenticationUserName;
    std::string DisplayName;

    // Windows
    int WindowWidth = 0;
    int WindowHeight = 0;
    PlaylistView PreferredPlaylistView = PlaylistView_MediaManager;
    float PlayListThumbnailWidth = 128;
    float PlayListThumbnailHeight = 72;
    int NoteFontSize = 12;
    TimeDisplay TimeDisplayType = TimeDisplay_FrameNumber;

    // Playing and viewing
    bool Looping = false;
    float Volume = 1;
    bool RenderFrameNonScaled = false;
    std::string OcioConfigPath;
    /// Never empty after loading.
    std::vector<std::string> MaskPreset = {"No Mask", "16:9", "4:3",  "1.33", "1.66",
                                           "1.78",    "1.85", "2.35", "2.39", "2.40"};
    std::string LastUsedMask; ///< text archive of a mask; empty: 2.4:1, centred
    StereoLayout StereoInputType = StereoLayout_SideBySide;
    StereoLayout StereoOutputType = StereoLayout_SideBySide;
    StereoAspect StereoAspectRatio = StereoAspect_1To1;
    ::StereoEyes StereoEyes = StereoEyes_Both;
    float Video360Sensitivity = 0.5f;

    // Image sequences
    std::string FramePlaybackRegEX = "([0-9][0-9][0-9][0-9])";
    int FramePlaybackFPS = 24;
    int FramePlaybackCacheSize = 512; ///< megabytes
    int FramePlaybackNumberLoadingThreads = 1;
    int FramePlaybackNumberDecodeThreads = 4;
    FloatRenderType FramePlaybackFloatingPointRenderType = FloatRenderType_Half;
    bool FramePlaybackShowFPS = false;

    // Switches for troublesome machines
    bool UseColourGlue = true;
    bool LimitSingleFrameMaxTextureSize = false;
    bool UsePbufferDuringFrameExport = false;
    bool DisableFastInterestingTimes = false;
    bool DisableYUVRenderer = false;
    bool DisableThreadedRenderer = false;
    bool UseSafeStreamBeta = false;

    // Watermarks
    int WatermarkConfig2 = 0; ///< 0 to 2 a preset, 3 the custom text
    std::string WatermarkCompanyName;
    std::string WatermarkCustomConfig;
    bool WatermarkLicenseSeen = false;

    // ftrack
    std::string ftrackUrl;
    std::string ftrackUsername;
    std::string ftrackApiKey; ///< enciphered in the file
    std::string ftrackComponentSearchField;
    int ftrackEntitiesPerPage = 25; ///< -1: all
    bool ftrackDownloadOriginalFile = false;
    bool ftrackEncryptAtRest = false;
    bool ftrackConnectViaProxy = false;
    bool ftrackLastLoginSuccessful = false;
    bool WatermarkFtrackHostedMedia = false;

    // ShotGrid
    std::string ShotgunUrl;
    std::string ShotgunUsername;
    std::string ShotgunApiUsername;
    std::string ShotgunApiKey; ///< enciphered in the file
    bool ShotgunConnectViaDesktopApp = false;
    bool ShotgunConnectViaApiKey = false;
    int ShotgunEntitiesPerPage = 75; ///< -1: all
    std::string ShotgunSearchPath;
    bool ShotgunAutoDeleteFiles = true;
    bool ShotgunDownloadOriginalFile = false;
    bool ShotgunForceGuestsToAuthenticate = false;
    bool ShotgunEncryptAtRest = false;
    bool ShotgunConnectViaProxy = false;
    bool ShotgunForceDirectUpload = false;
    bool WatermarkShotgunHostedMedia = false; ///< written, but off at every start

    // The program itself
    std::string AcceptedLicenseVersion;
    std::string IgnoredVersion; ///< the update that the user does not want to hear of again
    bool NeverAskCrashReports = false;

    // The account that reports are mailed with. Only set by hand, in the settings file.
    std::string MailServer;
    int MailPort = 465;
    std::string MailUsername;
    std::string MailPassword; ///< enciphered by the first save
    std::string MailSender;
    std::string MailRecipient;

    // Where the service is found. Only set by hand, and never written.
    std::string ServiceLoginServer1 = ServiceAddresses::LoginServer1;
    std::string ServiceLoginServer2 = ServiceAddresses::LoginServer2;
    std::string ServiceRelay = ServiceAddresses::Relay;
    std::string ServiceDomain = ServiceAddresses::Domain;
    std::string ServiceWebUrl = ServiceAddresses::WebUrl;
    std::string ServiceUpdateUrl = ServiceAddresses::UpdateUrl;
    std::string ServiceManualUrl = ServiceAddresses::ManualUrl;
    std::string ServiceSupportAddress = ServiceAddresses::SupportAddress;
    std::string ServiceChinaServer1 = ServiceAddresses::ChinaServer1;
    std::string ServiceChinaServer2 = ServiceAddresses::ChinaServer2;
    std::string ServiceCaFile; ///< certificates that servers are checked against; empty: the usual ones

    // Not stored
    struct {
        float image = 0, overlay = 0.5f;
    } stereo;                       ///< convergence of picture and drawings
    int maximumLinePoints = 500000; ///< that a session may hold
};
