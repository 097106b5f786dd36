#include "widgets/movie/TextKeyHook.h"

#include "common/annotations/TextDisplayEntry.h"
#include "common/foundations/Text.h"
#include "common/foundations/TextOrder.h"
#include "common/graphics/TextLayout.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionController.h"
#include "common/operations/ShownFrames.h"
#include "common/operations/StatusTextOperations.h"
#include "common/session/SessionState.h"
#include "common/tools/MovieDrawHandler.h"
#include "common/tools/TextBoxes.h"
#include "widgets/controls/CommandId.h"
#include "widgets/controls/LatinKey.h"
#include "widgets/controls/Texts.h"

#include <wx/clipbrd.h>
#include <wx/window.h>

#include <gtk/gtk.h>

#include <algorithm>
#include <map>
#include <utility>
#include <vector>

TextKeyHook::TextKeyHook(wxWindow& picture, std::shared_ptr<SessionController> controller)
    : picture(picture), controller(std::move(controller))
{
    // What stands behind the picture gets the keys while no film is shown.
    picture.GetParent()->Bind(wxEVT_CHAR_HOOK, &TextKeyHook::OnKey, this);
    picture.Bind(wxEVT_CHAR, &TextKeyHook::OnCharacter, this);
    picture.Bind(wxEVT_SET_FOCUS, &TextKeyHook::OnFocus, this);
    picture.Bind(wxEVT_KILL_FOCUS, &TextKeyHook::OnFocusLost, this);
    wxEvtHandler::AddFilter(this);
}

TextKeyHook::~TextKeyHook()
{
    wxEvtHandler::RemoveFilter(this);
}

/// Input methods put their list of words under the place that they are told. Typing begins with a press on
/// the text box, so the pointer is at the text, or on the strip above its first line.
static void PlaceListOfWords(wxWindow& picture)
{
    const wxPoint pointer = picture.ScreenToClient(wxGetMousePosition());
    const GdkRectangle text{pointer.x, pointer.y, 1, TextLayout::firstBaseLine};
    gtk_im_context_set_cursor_location(picture.m_imContext, &text);
}

void TextKeyHook::StartTyping(const std::string& id)
{
    PlaceListOfWords(picture);
    if (id == textBoxId)
        return;
    StopTyping();
    textBoxId = id;
    lastLetter = gtk_get_current_event_time(); // of the click
    lastKey = {lastLetter};
    picture.SetFocus();
    gtk_im_context_focus_in(picture.m_imContext);
    ChangeTyped([](TextDisplayEntry& textBox) { textBox.editing = true; });
}

/// A text box of this user then goes for everybody if it is empty; its arrow stays. Those of colleagues stay:
/// they may be about to write.
bool TextKeyHook::StopTyping()
{
    lastKey = {};
    if (!IsTyping())
        return false;
    gtk_im_context_reset(picture.m_imContext); // it may have begun a word
    gtk_im_context_focus_out(picture.m_imContext);
    const bool wasShown = IsTextBoxShown();
    const std::string user = controller->GetState()->ownUserId.Copy();
    bool isLeftOver = false;
    ChangeTyped([&](TextDisplayEntry& textBox) {
        textBox.editing = false;
        textBox.MoveCaret(textBox.caret, false);
        isLeftOver =
            textBox.userName == user && textBox.GetText().find_first_not_of(" \n") == std::string::npos;
    });
    const std::string ended = std::exchange(textBoxId, {});
    if (isLeftOver && MayDraw(*controller->GetState()))
        RemoveDrawing(*controller, ended);
    return wasShown;
}

/// No text begins with Space: whoever presses it has seen that the film plays, and stops it.
void TextKeyHook::NoteRefusedTextBox()
{
    lastKey = {gtk_get_current_event_time(), WXK_SPACE};
}

/// Some input methods take the keys of the context that has their focus before any window sees them. All keys
/// are commands here until a text is typed, and a letter that began a word would run none.
void TextKeyHook::OnFocus(wxFocusEvent& event)
{
    event.Skip();
    if (!IsTyping())
        gtk_im_context_focus_out(picture.m_imContext);
}

/// Another window may have the keyboard, or the desktop: whoever comes back from there types on, and the
/// letters would be shortcuts, for everybody. The picture is hidden, and loses the focus, when a colleague
/// goes on to a film that is not here yet. What is still typed then is the rest of a lost text.
void TextKeyHook::OnFocusLost(wxFocusEvent& event)
{
    event.Skip();
    GtkWidget* const top = gtk_widget_get_toplevel(picture.m_widget);
    const bool comesBack = GTK_IS_WINDOW(top) && gtk_window_get_focus(GTK_WINDOW(top)) == picture.m_wxwindow;
    if (picture.IsShown() && !picture.IsBeingDeleted() && !comesBack)
        StopTyping();
}

/// A click elsewhere ends it, too, and so does a menu's command. They all leave the focus with the picture.
/// Undo is done when an empty text box has gone by that: it would take the drawing before it.
int TextKeyHook::FilterEvent(wxEvent& event)
{
    const wxEventType type = event.GetEventType();
    if (type == wxEVT_LEFT_DOWN && event.GetEventObject() != &picture)
        StopTyping();
    if (type != wxEVT_MENU)
        return Event_Skip;
    const std::string typed = textBoxId;
    const bool hasGone = StopTyping() && !controller->GetState()->FindDisplayEntry(typed);
    return hasGone && event.GetId() == Command_Undo ? Event_Processed : Event_Skip;
}

bool TextKeyHook::ChangeTyped(const Change& change)
{
    const bool isThere = EditTextBox(*controller, textBoxId, change);
    if (!isThere)
        textBoxId.clear(); // somebody has deleted it
    return isThere;
}

/// Somebody may have deleted it, or have gone on to another frame, or the film's disk is gone.
bool TextKeyHook::IsTextBoxShown() const
{
    const IDisplayEntry* const textBox = controller->GetState()->FindDisplayEntry(textBoxId);
    const std::vector<FrameIdentifier> shown = GetShownFrames(*controller);
    return textBox && picture.IsShown() && std::ranges::find(shown, textBox->place) != shown.end() &&
           !textBox->IsHiddenByCamera(controller->GetState()->GetCamera());
}

/// Drawing may be locked while somebody types. What is selected in a text that its author does not see any
/// more stays: one letter would take its place.
void TextKeyHook::Type(const Change& change)
{
    if (!MayDraw(*controller->GetState()))
        return controller->GetStatusText().SetStatusText(
            "Nothing was written: you may not draw in this session.", {128, 0, 0});
    ChangeTyped([&, isShown = IsTextBoxShown()](TextDisplayEntry& textBox) {
        if (!isShown)
            textBox.MoveCaret(textBox.caret, false);
        change(textBox);
    });
}

// -- Keys ---------------------------------------------------------------------------------------------------

static void Copy(const std::string& text)
{
    const wxClipboardLocker clipboard;
    if (!clipboard || text.empty())
        return;
    wxTheClipboard->SetData(new wxTextDataObject(ToWx(text)));
}

static std::string GetClipboardText()
{
    const wxClipboardLocker clipboard;
    wxTextDataObject data;
    if (!clipboard || !wxTheClipboard->IsSupported(wxDF_UNICODETEXT) || !wxTheClipboard->GetData(data))
        return "";
    std::string text = FromWx(data.GetText());
    ReplaceAll(text, "\r\n", "\n");
    return text;
}

/// The keys of the keypad count as those of the main block.
static int GetKey(const wxKeyEvent& event)
{
    static const std::map<int, int> twins = {
        {WXK_NUMPAD_LEFT, WXK_LEFT},     {WXK_NUMPAD_RIGHT, WXK_RIGHT},  {WXK_NUMPAD_UP, WXK_UP},
        {WXK_NUMPAD_DOWN, WXK_DOWN},     {WXK_NUMPAD_HOME, WXK_HOME},    {WXK_NUMPAD_END, WXK_END},
        {WXK_NUMPAD_DELETE, WXK_DELETE}, {WXK_NUMPAD_ENTER, WXK_RETURN}, {WXK_NUMPAD_TAB, WXK_TAB}};
    const auto found = twins.find(event.GetKeyCode());
    return found == twins.end() ? GetLatinKey(event) : found->second;
}

TextKeyHook::Change TextKeyHook::GetChange(const wxKeyEvent& event) const
{
    const IDisplayEntry* const entry = controller->GetState()->FindDisplayEntry(textBoxId);
    if (!entry)
        return {};
    const QVPoint<float> size = GetPictureOf(*controller, entry->place).size;
    const bool extend = event.ShiftDown();
    const bool control = event.ControlDown();
    const int key = GetKey(event);
    switch (key) {
    case WXK_TAB: // it would move the focus, and the next letters would be shortcuts
        return [](TextDisplayEntry& textBox) { textBox.TypeCharacter(U'\t'); };
    case WXK_LEFT:
    case WXK_RIGHT:
        return [=](TextDisplayEntry& textBox) { // in Hebrew the next letter stands on the left
            const bool runsLeft = TextOrder(textBox.GetCharacters()).RunsLeft(textBox.caret);
            (key == WXK_LEFT) != runsLeft ? textBox.MoveLeft(extend, control)
                                          : textBox.MoveRight(extend, control);
        };
    case WXK_UP:
        return [=](TextDisplayEntry& textBox) { MoveUp(textBox, size, extend); };
    case WXK_DOWN:
        return [=](TextDisplayEntry& textBox) { MoveDown(textBox, size, extend); };
    case WXK_HOME:
        return [=](TextDisplayEntry& textBox) {
            control ? textBox.MoveCaret(0, extend) : MoveHome(textBox, size, extend);
        };
    case WXK_END:
        return [=](TextDisplayEntry& textBox) {
            control ? textBox.MoveCaret(textBox.GetCharacters().size(), extend)
                    : MoveEnd(textBox, size, extend);
        };
    case WXK_BACK:
    case WXK_DELETE:
        return [=](TextDisplayEntry& textBox) {
            if (control && textBox.selectionStart == textBox.selectionEnd) // the word
                key == WXK_BACK ? textBox.MoveLeft(true, true) : textBox.MoveRight(true, true);
            textBox.TypeCharacter(key);
        };
    default:
        break;
    }
    if (event.GetModifiers() != wxMOD_CONTROL)
        return {};
    switch (key) {
    case 'A':
        return [](TextDisplayEntry& textBox) { textBox.SelectAll(); };
    case 'C':
        return [](TextDisplayEntry& textBox) { Copy(textBox.GetSelectedText()); };
    case 'X':
        return [](TextDisplayEntry& textBox) {
            Copy(textBox.GetSelectedText());
            textBox.InsertText("");
        };
    case 'V':
        return [text = GetClipboardText()](TextDisplayEntry& textBox) {
            if (!text.empty())
                textBox.InsertText(text);
        };
    default:
        return {};
    }
}

/// When the key was pressed, in milliseconds. The window may hear of it much later, while a film opens.
static uint32_t GetTime(const wxKeyEvent& event)
{
    return static_cast<uint32_t>(event.GetTimestamp());
}

static bool ClearsFrame(const wxKeyEvent& event)
{
    const int key = GetKey(event);
    return event.GetModifiers() == wxMOD_CONTROL && (key == 'D' || key == 'E');
}

/// Undo, and the two ways to clear the frame: they would take the text box away, and clearing it everybody's
/// drawings with it, for good.
static bool RemovesTextBox(const wxKeyEvent& event)
{
    return (event.ControlDown() && GetKey(event) == 'Z') || ClearsFrame(event);
}

/// Space, the cursor keys and what clears the frame may soon be meant as commands again.
static bool IsLetter(const wxKeyEvent& event)
{
    return GetKey(event) != WXK_SPACE && !event.IsKeyInCategory(WXK_CATEGORY_NAVIGATION) &&
           !ClearsFrame(event);
}

/// Whoever types does not stop at once when a colleague plays, goes on to another frame or deletes the text
/// box. The letters that still come must not play the film or move its in point, for everybody, and neither
/// must the spaces between two sentences or the cursor keys that lead to a typing error. Whoever presses a
/// cursor key a moment later, or Space or a letter again, has seen that nothing happens, and means it. So
/// does whoever presses K, which stops the film, three times in a row: no word has that.
bool TextKeyHook::IsRestOfText(const wxKeyEvent& event) const
{
    if (!lastKey)
        return false;
    const int key = GetKey(event);
    const bool isAgain = key != 0 && key == lastKey->code; // what is written with AltGr has no code
    if (key == 'K' && isAgain && lastKey->presses == 2)
        return false;
    if (!IsLetter(event) && (key != WXK_SPACE || isAgain))
        return GetTime(event) - lastLetter <= shortPause;
    return GetTime(event) - lastKey->time <= (isAgain ? shortPause : lastKey->longestPause);
}

/// There is no text box that it could go into. Whoever meant a command learns why it was not run.
void TextKeyHook::DropRestOfText(wxKeyEvent& event, Key pressed)
{
    StopTyping();
    pressed.longestPause = shortPause;
    if ((pressed.code != WXK_RETURN || event.AltDown()) && pressed.code != WXK_ESCAPE) // the author ends it
        lastKey = pressed;
    if (lastKey && IsTypedKey(event))
        controller->GetStatusText().SetStatusText("Nothing was written: no text box is open.", {128, 0, 0});
    event.Skip(!IsTypedKey(event));
}

/// Alone it is no key: it comes before the one that it is pressed with.
static bool IsModifier(int key)
{
    return key == WXK_SHIFT || key == WXK_CONTROL || key == WXK_ALT;
}

/// Comes before the window's shortcuts.
void TextKeyHook::OnKey(wxKeyEvent& event)
{
    const int key = GetKey(event);
    if (IsModifier(key)) {
        event.Skip();
        return;
    }
    const bool isShown = IsTextBoxShown();
    if (!isShown && !IsRestOfText(event)) {
        StopTyping();
        event.Skip();
        return;
    }
    if (IsLetter(event) || (isShown && event.IsKeyInCategory(WXK_CATEGORY_NAVIGATION)))
        lastLetter = GetTime(event);
    const bool isAgain = lastKey && key == lastKey->code;
    const bool isHeld = isAgain && GetTime(event) - lastKey->time < 100;
    const Key pressed{GetTime(event), isShown ? 0 : key, isAgain ? lastKey->presses + 1 : 1};
    if (!picture.IsShown() || !controller->GetState()->FindDisplayEntry(textBoxId)) {
        DropRestOfText(event, pressed);
        return;
    }
    lastKey = pressed;
    if (key == WXK_RETURN && event.AltDown()) {
        Type([](TextDisplayEntry& textBox) { textBox.TypeCharacter(U'\n'); });
    } else if (key == WXK_RETURN || key == WXK_ESCAPE) {
        StopTyping();
    } else if (isHeld && (key == WXK_BACK || key == WXK_DELETE)) {
        // Its author does not see what would go.
    } else if (const Change change = GetChange(event)) {
        Type(change);
    } else if (RemovesTextBox(event)) {
        // Whoever means it ends the text first.
    } else if (!IsTypedKey(event)) {
        lastKey = {}; // a menu may clear the frame
        event.Skip(); // a shortcut
    } else {
        event.Skip(); // it becomes a character, perhaps together with other keys
        event.StopPropagation();
    }
}

void TextKeyHook::OnCharacter(wxKeyEvent& event)
{
    const wxChar character = event.GetUnicodeKey();
    if (textBoxId.empty() || character == WXK_NONE || character < WXK_SPACE)
        event.Skip();
    else
        Type([=](TextDisplayEntry& textBox) { textBox.TypeCharacter(character); });
}
