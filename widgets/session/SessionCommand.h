// The commands of the session window. Menus, shortcuts and buttons all go by the same entry: what it says of
// itself enables them, and what it runs is what they do.
#pragma once

#include <functional>
#include <optional>

struct CommandState {
    bool enabled = true;
    std::optional<bool> checked = std::nullopt; ///< of a command that switches something on and off
    const char* label = nullptr;                ///< in place of the menu's own
};

struct SessionCommand {
    /// Asked often, so it only looks at the session. Empty: always enabled.
    std::function<CommandState()> state;
    std::function<void()> run; ///< only called while it is enabled
};

/// The menu bar names most of them (MenuTable). One that nobody has attached stays disabled, and fails a
/// test.
enum CommandId {
    // Session
    Command_OpenSession = 10106,
    Command_SaveSession = 10001,
    Command_SaveSessionAs = 10105,
    Command_CopySessionKey = 10121,
    Command_RunScriptMenu = 10250, ///< names that end in Menu are submenus
    Command_ConfigureScripts = 10251,
    Command_GuestsCanControl = 10096,
    Command_GuestsCanDraw = 10100,
    Command_GuestsCanExport = 10448,
    Command_GoOnline = 10129,
    Command_GoOffline = 10099,
    Command_CloseSession = 10018,
    Command_Quit = 10008,

    // Playlist
    Command_ViewPlaylist = 10061,
    Command_ViewMinimalPlaylist = 10107,
    Command_AddMedia = 10048,
    Command_AddFolder = 10007,
    Command_RemoveCurrentMedia = 10019,
    Command_AddDemoFiles = 10315,
    Command_AddBlackboard = 10053,
    Command_AddWhiteboard = 10077,
    Command_LocateCurrentMedia = 10022,
    Command_UnlocateCurrentMedia = 10074,
    Command_LocateMissingMedia = 10060,
    Command_ResetAllFramePositions = 10301,

    // Edit
    Command_Undo = 10046,
    Command_Redo = 10047,
    Command_Preferences = 10057,

    // Annotations
    Command_SaveFramesMenu = 10151,
    Command_SaveCurrentFrame = 10023,
    Command_SaveAndClearCurrentFrame = 10025,
    Command_SaveAnnotatedFramesOnFile = 10029,
    Command_SaveAnnotatedFramesInPlaylist = 10086,
    Command_ExportMovieMenu = 10329,
    Command_ExportCurrentMovie = 10081,
    Command_ExportAnnotatedMovies = 10243,
    Command_ClearFrame = 10024,
    Command_ClearAllFramesOnFile = 10045,
    Command_ShowNotes = 10076,
    Command_ExportToPdfMenu = 10534,
    Command_ExportNotesAndAnnotations = 10043,
    Command_ExportNotesOnly = 10017,

    // Navigate
    Command_Loop = 10108,
    Command_PlaySelectionOnly = 10109,
    Command_SetInPoint = 10110,
    Command_SetOutPoint = 10111,
    Command_ClearSelection = 10112,
    Command_GoTo = 10071,
    Command_GoToStart = 10451,
    Command_GoToEnd = 10452,
    Command_PreviousAnnotation = 10033,
    Command_NextAnnotation = 10034,
    Command_PreviousMedia = 10038,
    Command_NextMedia = 10040,
    Command_PreviousMediaInSequence = 10174,
    Command_NextMediaInSequence = 10192,

    // View
    Command_HalfSize = 10070,
    Command_ActualSize = 10041,
    Command_DoubleSize = 10039,
    Command_FitToScreen = 10042,
    Command_RenderNonScaled = 10072,
    Command_WindowAtMediaSize = 10117,
    Command_PixelAspectMenu = 10063,
    Command_EnablePixelAspect = 10115,
    Command_PixelAspectForAll = 10085,
    Command_PixelAspectSquare = 10065,
    Command_PixelAspectNtsc = 10087,
    Command_PixelAspectD4 = 10088,
    Command_PixelAspectPal = 10089,
    Command_PixelAspectNtscWide = 10090,
    Command_PixelAspectHdv = 10091,
    Command_PixelAspectPalWide = 10092,
    Command_PixelAspectD4Anamorphic = 10093,
    Command_PixelAspectVertical = 10067,
    Command_PixelAspectHorizontal = 10116,
    Command_PixelAspectDvcpro = 10094,
    Command_LayersMenu = 10311,
    Command_ZoomToFit = 10159,
    Command_ZoomIn = 10153,
    Command_ZoomOut = 10154,
    Command_LeftFrameActive = 10500,
    Command_RightFrameActive = 10535,
    Command_StopCompare = 10536,
    Command_Flip = 10078,
    Command_Flop = 10501,
    Command_FullScreen = 10127,
    Command_StereoSettings = 10097,
    Command_EnableStereo = 10272,
    Command_360Video = 10124,

    // Tools
    Command_EnableMasking = 10062,
    Command_Masking = 10149,
    Command_Ghosting = 10157,
    Command_ColourGrading = 10150,
    Command_ColourOptionsMenu = 10328,
    Command_ApplyColourGrading = 10044,
    Command_CopyColourSettings = 10318,
    Command_PasteColourSettings = 10103,
    Command_RedChannel = 10101,
    Command_GreenChannel = 10098,
    Command_BlueChannel = 10068,
    Command_GreyscaleChannel = 10104,
    Command_InputColourSpaceMenu = 10334,
    Command_OutputColourSpaceMenu = 10408,
    Command_PencilTool = 10056,
    Command_ArrowTool = 10059,
    Command_CircleTool = 10084,
    Command_TextTool = 10015,
    Command_ZoomTool = 10113,
    Command_EraserTool = 10114,
    Command_FramePlayback = 10454,
    Command_DrawingColour = 10026,
    Command_TextColour = 10020,
    Command_LineThicknessMenu = 10027,
    Command_LineThickness1 = 10009,
    Command_LineThickness2 = 10010,
    Command_LineThickness4 = 10028,
    Command_LineThickness8 = 10083,
    Command_LineThickness16 = 10082,
    Command_LineThickness32 = 10080,
    Command_LineThickness64 = 10054,

    // Window
    Command_CloseWindow = 10130,
    Command_ShowInspector = 10050,
    Command_BuddyList = 10021,

    // Integrations
    Command_IntegrationsMenu = 11050,
    Command_FtrackMenu = 10031,
    Command_BrowseFtrack = 10049,
    Command_ExportToFtrack = 10122,
    Command_FtrackPreferences = 10123,
    Command_ShotGridMenu = 10395,
    Command_BrowseShotGrid = 10345,
    Command_PublishShotGridNotes = 10355,
    Command_AddMovieToShotGrid = 10363,
    Command_ViewMovieInShotGrid = 10379,
    Command_ShotGridPreferences = 10499,
    Command_NimMenu = 10414,
    Command_BrowseNim = 10417,
    Command_ExportToNim = 10464,
    Command_SafeStream = 10066, ///< in no menu

    // Help
    Command_Help = 10035,
    Command_CheckForUpdates = 10032,
    Command_SendFeedback = 10058,
    Command_Legal = 10030,
    Command_About = 10036,

    // By keys and buttons alone
    Command_PlayPause = 11000,
    Command_StepBackward = 11001,
    Command_StepForward = 11002,
    Command_PlayBackwards = 11020, ///< faster with each press, like Command_PlayForwards
    Command_Pause = 11021,
    Command_PlayForwards = 11022,
    Command_ThickerLine = 11023,
    Command_ThinnerLine = 11024,
    Command_Play = 11025,
    Command_JumpToStart = 11026, ///< both jump within the play range; playing goes on
    Command_JumpToEnd = 11027,
    Command_StereoEyesBoth = 11030, ///< these four are in the order of StereoEyes
    Command_StereoEyesLeft = 11031,
    Command_StereoEyesRight = 11032,
    Command_StereoEyesExchanged = 11033,
    Command_LeaveFullScreen = 11040,
    Command_AddDemoMovie = 11041,
    Command_ChooseTool = 11042,  ///< opens the menu of the drawing tools beside its button
    Command_ChooseMedia = 11043, ///< opens the menu of the session's media beside its button

    // The identifiers of items in menus that are filled as they open
    Command_FirstDynamic = 15000,
    Command_LastDynamic = 19999
};
