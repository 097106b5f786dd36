#pragma once

/// What has changed in the session, for the windows that show it. They know best what follows from it.
enum class SessionChange {
    Everything,     ///< another item, other rights, another session
    Playlist,       ///< items, their order, their groups or where their files are
    Item,           ///< what else is known of an item: its speed, its link, its transfer, its version
    Frame,          ///< another frame is shown, or playing has begun or ended; often, so be quick
    Picture,        ///< how the picture is fitted in, and who points at it; often, so be quick
    View,           ///< mirroring, ghosts, and where one looks in a 360-degree film
    Drawings,       ///< or notes
    NoteThumbnails, ///< the note on the shown frame has a new small picture (Thumbnails.h)
    Colours,        ///< of an item
    Mask,           ///< of an item
    Aspect,         ///< of an item
    PlayRange,      ///< of an item
    Handles,        ///< of an item
    Stereo,         ///< or the 360-degree view
    Participants,   ///< who takes part and what they have
    Chat,           ///< SessionState::chatText has grown
    TimeDisplay     ///< how times are written
};
