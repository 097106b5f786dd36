// Text notes under the pointer.
#pragma once

#include "common/tools/IMovieWindowDrawHandler.h"
#include "common/tools/PointedPicture.h"

#include <functional>
#include <string>

class TextDisplayEntry;

enum class NotePart { None, TitleBar, ResizeCorner, Inside, CloseIcon };

struct NoteHit {
    NotePart part = NotePart::None;
    std::string id;
};
/// What is seen at that shown place: the note in front.
NoteHit FindNote(SessionController& controller, const PointedPicture& picture, QVPoint<float> shown);
NoteHit FindNoteUnderPointer(SessionController& controller, QVPoint<float> view);
ToolCursor GetNoteCursor(NotePart part);

/// Changes the note; the others hear of it when it has another text then. False when it is not there any
/// more.
bool EditNote(SessionController& controller, const std::string& id,
              const std::function<void(TextDisplayEntry&)>& change);
/// To the front of its frame, for everybody.
void BringNoteToFront(SessionController& controller, const std::string& id);
/// With the arrow that belongs to it.
void DeleteNote(SessionController& controller, const std::string& id);
/// Puts the end of its arrow, if it has one, onto the note, which has moved.
void UpdateLinkedArrow(SessionController& controller, const TextDisplayEntry& note);
