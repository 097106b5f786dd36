#include "widgets/session/MenuTable.h"

#include "widgets/controls/LatinKey.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/SessionCommand.h"

#include <wx/accel.h>
#include <wx/event.h>

#include <gtk/gtk.h>

#include <algorithm>
#include <memory>
#include <optional>

const std::vector<MenuEntry>& GetMenus()
{
    constexpr auto Check = MenuEntry::Check;
    constexpr auto Submenu = MenuEntry::Submenu;
    // clang-format off
    static const std::vector<MenuEntry> menus = {
        {0, "&Session", Submenu, {
            {Command_OpenSession, "Open Session...\tCtrl+O"},
            {Command_SaveSession, "Save Session\tCtrl+S"},
            {Command_SaveSessionAs, "Save Session As...\tCtrl+Shift+S"},
            {Command_CopySessionKey, "Copy Session Key"},
            {0},
            {Command_RunScriptMenu, "Run Script", Submenu},
            {Command_ConfigureScripts, "Configure User Scripts..."},
            {0},
            {Command_GuestsCanControl, "Guests Can Control", Check},
            {Command_GuestsCanDraw, "Guests Can Draw", Check},
            {Command_GuestsCanExport, "Guests Can Export Encrypted Media", Check},
            {0},
            {Command_GoOnline, "Go Online..."},
            {Command_GoOffline, "Go Offline..."},
            {0},
            {Command_CloseSession, "&Close Session"},
            {Command_Quit, "&Quit Quorvane\tCtrl+Q"},
        }},
        {0, "&Playlist", Submenu, {
            {Command_ViewPlaylist, "View Playlist...\tCtrl+Shift+L"},
            {Command_ViewMinimalPlaylist, "View Minimal Playlist...\tCtrl+Shift+K"},
            {0},
            {Command_AddMedia, "&Add Media...\tCtrl+Shift+A"},
            {Command_AddFolder, "Add &Folder...\tCtrl+Shift+F"},
            {Command_RemoveCurrentMedia, "&Remove Current Media File"},
            {Command_AddDemoFiles, "Add Demo Files to Current Session"},
            {0},
            {Command_AddBlackboard, "Add &Blackboard"},
            {Command_AddWhiteboard, "Add &Whiteboard"},
            {0},
            {Command_LocateCurrentMedia, "&Locate Current Media..."},
            {Command_UnlocateCurrentMedia, "&Unlocate Current Media File"},
            {Command_LocateMissingMedia, "Locate &Missing Media..."},
            {0},
            {Command_ResetAllFramePositions, "Reset All Frame Positions"},
        }},
        {0, "&Edit", Submenu, {
            {Command_Undo, "Undo\tCtrl+Z"},
            {Command_Redo, "Redo\tCtrl+Shift+Z"},
            {0},
            {Command_Preferences, "Preferences\tCtrl+,"},
        }},
        {0, "&Annotations", Submenu, {
            {Command_SaveFramesMenu, "Save Frames", Submenu, {
                {Command_SaveCurrentFrame, "&Save Current Frame\tAlt+A"},
                {Command_SaveAndClearCurrentFrame, "Save and Clear Current &Frame\tCtrl+D"},
                {Command_SaveAnnotatedFramesOnFile, "Save &All Annotated Frames on Current File"},
                {Command_SaveAnnotatedFramesInPlaylist, "Save All Annotated Frames in &Playlist"},
            }},
            {Command_ExportMovieMenu, "Export Movie", Submenu, {
                {Command_ExportCurrentMovie, "Export Current Movie as New Movie"},
                {Command_ExportAnnotatedMovies, "Export All Annotated Movies to New Movies"},
            }},
            {0},
            {Command_ClearFrame, "&Clear Frame\tCtrl+E"},
            {Command_ClearAllFramesOnFile, "Clear All Frames on Current File"},
            {0},
            {Command_ShowNotes, "&Show Notes...\tCtrl+K"},
            {Command_ExportToPdfMenu, "Export to PDF", Submenu, {
                {Command_ExportNotesAndAnnotations, "Notes and Annotations"},
                {Command_ExportNotesOnly, "Notes Only"},
            }},
        }},
        {0, "&Navigate", Submenu, {
            {Command_Loop, "Loop\tCtrl+L", Check},
            {0},
            {Command_PlaySelectionOnly, "Play Selection Only\tCtrl+T", Check},
            {Command_SetInPoint, "Set Selection &In Point\tI"},
            {Command_SetOutPoint, "Set Selection &Out Point\tO"},
            {Command_ClearSelection, "Clear Selection\tC"},
            {0},
            {Command_GoTo, "&Go To...\tG"},
            {Command_GoToStart, "Go To Start\tHome"},
            {Command_GoToEnd, "Goto End\tEnd"},
            {0},
            {Command_PreviousAnnotation, "&Previous Annotation\tCtrl+Left"},
            {Command_NextAnnotation, "&Next Annotation\tCtrl+Right"},
            {0},
            {Command_PreviousMedia, "Pre&vious Media File\tPage Up"},
            {Command_NextMedia, "Ne&xt Media File\tPage Down"},
            {Command_PreviousMediaInSequence, "Previous Media File in Sequence\tShift+Page Up"},
            {Command_NextMediaInSequence, "Next Media File in Sequence\tShift+Page Down"},
        }},
        {0, "View", Submenu, {
            {Command_HalfSize, "Half Size\tAlt+1"},
            {Command_ActualSize, "Actual Size\tAlt+2"},
            {Command_DoubleSize, "Double Size\tAlt+3"},
            {Command_FitToScreen, "Fit To Screen\tAlt+4"},
            {Command_RenderNonScaled, "Render non-scaled 1:1\tAlt+5", Check},
            {Command_WindowAtMediaSize, "Set Window Size to Media Frame Size\tAlt+6", Check},
            {0},
            {Command_PixelAspectMenu, "Pixel Aspect Ratio", Submenu, {
                {Command_EnablePixelAspect, "Enable Pixel Aspect Ratio\tCtrl+A", Check},
                {Command_PixelAspectForAll, "Apply Pixel Aspect Ratio To All Movies", Check},
                {0},
                {Command_PixelAspectSquare, "Square (1:1)", Check},
                {Command_PixelAspectNtsc, "D1/DV NTSC (0.9)", Check},
                {Command_PixelAspectD4, "D4/D16 Standard (0.95)", Check},
                {Command_PixelAspectPal, "D1/DV PAL (1.07)", Check},
                {Command_PixelAspectNtscWide, "D1/DV NTSC Widescreen (1.2)", Check},
                {Command_PixelAspectHdv, "HDV 1080/DVCPRO HD 720 (1.33)", Check},
                {Command_PixelAspectPalWide, "D1/DV PAL Widescreen (1.42)", Check},
                {Command_PixelAspectD4Anamorphic, "D4/D16 PAL Anamorphic (1.9)", Check},
                {Command_PixelAspectVertical, "Anamorphic Vertical 2:1 (2)", Check},
                {Command_PixelAspectHorizontal, "Anamorphic Horizontal 2:1 (2)", Check},
                {Command_PixelAspectDvcpro, "DVCPRO HD 1080 (1.5)", Check},
            }},
            {0},
            {Command_LayersMenu, "Layers", Submenu},
            {0},
            {Command_ZoomToFit, "Zoom to Fit\tCtrl+0"},
            {Command_ZoomIn, "Zoom In\tCtrl+="},
            {Command_ZoomOut, "Zoom Out\tCtrl+-"},
            {0},
            {Command_LeftFrameActive, "Set Left Frame Active\tAlt+Shift+L", Check},
            {Command_RightFrameActive, "Set Right Frame Active\tAlt+Shift+R", Check},
            {Command_StopCompare, "Stop Compare\tAlt+Shift+S"},
            {0},
            {Command_Flip, "Flip\tCtrl+Shift+I", Check},
            {Command_Flop, "Flop\tCtrl+Shift+O", Check},
            {0},
            {Command_FullScreen, "Enter Full Screen\tCtrl+F"},
            {Command_StereoSettings, "Stereo Settings\tAlt+Ctrl+S"},
            {Command_EnableStereo, "Enable Stereo...\tAlt+Ctrl+E", Check},
            {0},
            {Command_360Video, "360 Video"},
        }},
        {0, "Tools", Submenu, {
            {Command_EnableMasking, "Enable Masking...\tM", Check},
            {Command_Masking, "Masking...\tAlt+M"},
            {Command_Ghosting, "Ghosting"},
            {0},
            {Command_ColourGrading, "Colour Grading...\tAlt+G"},
            {Command_ColourOptionsMenu, "Colour Grading Options", Submenu, {
                {Command_ApplyColourGrading, "Apply Colour Grading...\tAlt+V", Check},
                {Command_CopyColourSettings, "Copy Colour Settings\tAlt+H"},
                {Command_PasteColourSettings, "Paste Colour Settings\tAlt+J"},
                {Command_RedChannel, "Red Channel\tShift+R", Check},
                {Command_GreenChannel, "Green Channel\tShift+G", Check},
                {Command_BlueChannel, "Blue Channel\tShift+B", Check},
                {Command_GreyscaleChannel, "Greyscale Channel\tShift+F", Check},
            }},
            {Command_InputColourSpaceMenu, "Input Colour Space", Submenu},
            {Command_OutputColourSpaceMenu, "Output Colour Space", Submenu},
            {0},
            {Command_PencilTool, "Pencil Tool\tCtrl+1"},
            {Command_ArrowTool, "Arrow Tool\tCtrl+2"},
            {Command_CircleTool, "Circle Tool\tCtrl+3"},
            {Command_TextTool, "Text Tool\tCtrl+4"},
            {Command_ZoomTool, "Zoom Tool\tCtrl+5"},
            {Command_EraserTool, "Eraser Tool\tCtrl+6"},
            {0},
            {Command_FramePlayback, "Frame Playback"},
            {0},
            {Command_DrawingColour, "Drawing Colou&r...\tAlt+C"},
            {Command_TextColour, "&Text Colour...\tAlt+T"},
            {Command_LineThicknessMenu, "Line &Thickness", Submenu, {
                {Command_LineThickness1, "1", Check},
                {Command_LineThickness2, "2", Check},
                {Command_LineThickness4, "4", Check},
                {Command_LineThickness8, "8", Check},
                {Command_LineThickness16, "16", Check},
                {Command_LineThickness32, "32", Check},
                {Command_LineThickness64, "64", Check},
            }},
        }},
        {0, "&Window", Submenu, {
            {Command_CloseWindow, "Close\tCtrl+W"},
            {0},
            {Command_ShowInspector, "&Show Inspector...\tCtrl+I"},
            {Command_BuddyList, "&Buddy List...\tCtrl+B"},
        }},
        {Command_IntegrationsMenu, "Integrations", Submenu, {
            {Command_FtrackMenu, "ftrack", Submenu, {
                {Command_BrowseFtrack, "Browse ftrack"},
                {Command_ExportToFtrack, "Export"},
                {Command_FtrackPreferences, "Preferences"},
            }},
            {Command_ShotGridMenu, "ShotGrid", Submenu, {
                {Command_BrowseShotGrid, "Browse ShotGrid"},
                {Command_PublishShotGridNotes, "Preview and Publish Notes"},
                {Command_AddMovieToShotGrid, "Add current movie to ShotGrid"},
                {Command_ViewMovieInShotGrid, "View current movie in ShotGrid"},
                {Command_ShotGridPreferences, "Preferences"},
            }},
            {Command_NimMenu, "NIM", Submenu, {
                {Command_BrowseNim, "Browse NIM"},
                {Command_ExportToNim, "Export to NIM"},
            }},
        }},
        {0, "Help", Submenu, {
            {Command_Help, "Quorvane &Help"},
            {0},
            {Command_CheckForUpdates, "Check for &Updates..."},
            {Command_SendFeedback, "&Send Feedback..."},
            {0},
            {Command_Legal, "Legal"},
            {Command_About, "&About Quorvane"},
        }},
    };
    // clang-format on
    return menus;
}

namespace
{

struct Shortcut {
    int flags;
    int key;
    int command;
};

/// Keys of commands that no menu has, and second keys.
const MenuEntry furtherKeys[] = {
    {Command_PlayPause, "\tSpace"},
    {Command_StepBackward, "\tLeft"},
    {Command_StepForward, "\tRight"},
    {Command_PlayBackwards, "\tJ"},
    {Command_Pause, "\tK"},
    {Command_PlayForwards, "\tL"},
    {Command_ThickerLine, "\t]"},
    {Command_ThinnerLine, "\t["},
    {Command_StereoEyesBoth, "\t1"},
    {Command_StereoEyesLeft, "\t2"},
    {Command_StereoEyesRight, "\t3"},
    {Command_StereoEyesExchanged, "\t4"},
    {Command_LeaveFullScreen, "\tEsc"},
    {Command_AddDemoMovie, "\tCtrl+Shift+Alt+K"},
    {Command_ZoomIn, "\tCtrl+Shift+="},
    {Command_ZoomIn, "\tCtrl++"},
    {Command_ZoomIn, "\tCtrl+Num +"},
    {Command_ZoomOut, "\tCtrl+Num -"},
};

void CollectShortcut(const MenuEntry& entry, std::vector<Shortcut>& shortcuts)
{
    const std::unique_ptr<wxAcceleratorEntry> keys(wxAcceleratorEntry::Create(ToWx(entry.label)));
    if (keys)
        shortcuts.push_back({keys->GetFlags(), keys->GetKeyCode(), entry.command});
    for (const MenuEntry& item : entry.items)
        CollectShortcut(item, shortcuts);
}

const std::vector<Shortcut>& GetShortcuts()
{
    static const std::vector<Shortcut> shortcuts = [] {
        std::vector<Shortcut> found;
        for (const MenuEntry& menu : GetMenus())
            CollectShortcut(menu, found);
        for (const MenuEntry& entry : furtherKeys)
            CollectShortcut(entry, found);
        return found;
    }();
    return shortcuts;
}

int FindCommand(int flags, int key)
{
    for (const Shortcut& shortcut : GetShortcuts()) {
        if (shortcut.flags == flags && shortcut.key == key)
            return shortcut.command;
    }
    return 0;
}

/// French and many other keyboards write digits only with Shift, Japanese ones "=". Shift then belongs to the
/// sign, not to the shortcut. With Ctrl or Alt a digit is meant without it, too.
int FindCommandOfShiftedSign(int flags, int sign)
{
    const bool isDigit = sign >= '0' && sign <= '9';
    const bool isMeant = flags & (isDigit ? wxACCEL_CTRL | wxACCEL_ALT : wxACCEL_SHIFT);
    return isMeant ? FindCommand(flags & ~wxACCEL_SHIFT, sign) : 0;
}

/// Keys with Super are the desktop's.
bool IsSuperDown()
{
    GdkModifierType state{};
    gtk_get_current_event_state(&state);
    return state & GDK_MOD4_MASK;
}

} // namespace

int FindShortcut(const wxKeyEvent& event)
{
    if (IsSuperDown())
        return 0;
    int key = GetLatinKey(event);
    int flags = (event.ControlDown() ? wxACCEL_CTRL : 0) | (event.AltDown() ? wxACCEL_ALT : 0) |
                (event.ShiftDown() ? wxACCEL_SHIFT : 0);
    // German and many other keyboards have "[" and "]" only there.
    if (const std::optional<unsigned> sign = GetSignOfAltGr(event); sign && *sign < WXK_DELETE) {
        key = static_cast<int>(*sign);
        flags = 0;
    }
    const int command = FindCommand(flags, key);
    return command != 0 ? command : FindCommandOfShiftedSign(flags, GetSign(event, true));
}
