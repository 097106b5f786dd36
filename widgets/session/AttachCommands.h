// The session window's own commands. Each subject has a source file of this name, which attaches them.
#pragma once

class SessionFrame;

void AttachRoomCommands(SessionFrame& frame);        ///< going on and off line, guests' rights, closing
void AttachSessionFileCommands(SessionFrame& frame); ///< opening and saving it
void AttachMediaCommands(SessionFrame& frame);       ///< adding, removing, locating
void AttachTransportCommands(SessionFrame& frame);   ///< playing and stepping
void AttachNavigationCommands(SessionFrame& frame);  ///< from item to item, from note to note
void AttachViewCommands(SessionFrame& frame);        ///< full screen, the inspector, the eyes of stereo
void AttachPictureCommands(SessionFrame& frame);     ///< pixel ratio, zoom and mirroring
void AttachDrawingCommands(SessionFrame& frame);     ///< the drawing tools, undo and redo
void AttachScriptCommands(SessionFrame& frame);      ///< the user's scripts in the menus
void AttachHelpCommands(SessionFrame& frame);        ///< the manual, updates, and about the program
void AttachAnnotationCommands(SessionFrame& frame);  ///< saving, clearing and exporting what was drawn
void AttachOverlayCommands(SessionFrame& frame);     ///< makes the controls over the picture
