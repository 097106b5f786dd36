#include "widgets/session/ChatView.h"

#include "common/foundations/Text.h"
#include "common/session/ChatLog.h"
#include "widgets/controls/Texts.h"
#include "widgets/controls/Theme.h"

#include <gtk/gtk.h>

#include <optional>
#include <string_view>
#include <utility>

namespace
{

constexpr int runsInAPortion = 300;

// The toolkit's own way of appending styled text gets slower with every line, so GTK is asked directly.
GtkTextView* GetView(const wxTextCtrl& control)
{
    return GTK_TEXT_VIEW(gtk_bin_get_child(GTK_BIN(control.GetHandle())));
}

GtkAdjustment* GetScrolling(const wxTextCtrl& control)
{
    return gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(control.GetHandle()));
}

void MakeGrey(GtkTextTag* tag)
{
    const wxColour grey = ReadableOn(ThemedFill(*wxWHITE), wxColour(128, 128, 128));
    g_object_set(tag, "foreground", FromWx(grey.GetAsString(wxC2S_HTML_SYNTAX)).c_str(), nullptr);
}

/// GTK needs seconds for a paragraph of some ten thousand letters, which another client may send. What can be
/// typed here stays whole.
std::string BreakLongLines(std::string_view text)
{
    constexpr int mostLetters = 1024;
    std::string broken;
    int letters = 0;
    for (const char byte : text) {
        const bool beginsLetter = (byte & 0xc0) != 0x80;
        if (byte == '\n') {
            letters = 0;
        } else if (beginsLetter && ++letters > mostLetters) {
            broken += '\n';
            letters = 1;
        }
        broken += byte;
    }
    return broken;
}

} // namespace

ChatView::ChatView(wxWindow* parent, int id, const wxSize& size, std::function<const std::string&()> getLog)
    : wxTextCtrl(parent, id, wxString(), wxDefaultPosition, size, wxTE_MULTILINE | wxTE_READONLY),
      getLog(std::move(getLog))
{
    GtkTextTag* const header =
        gtk_text_buffer_create_tag(gtk_text_view_get_buffer(GetView(*this)), "header", nullptr);
    MakeGrey(header);
    Bind(wxEVT_SYS_COLOUR_CHANGED, [header](wxSysColourChangedEvent&) { MakeGrey(header); });
    gtk_text_view_set_left_margin(GetView(*this), 6);
    timer.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { ShowNextPortion(); });

    // GTK learns the height of new lines only bit by bit, so the view follows the end until the user scrolls.
    const auto grown = +[](ChatView* view) { view->CallAfter(&ChatView::KeepAtEnd); };
    const auto moved = +[](ChatView* view) {
        const double place = gtk_adjustment_get_value(GetScrolling(*view));
        if (place < std::exchange(view->lastPlace, place))
            view->followsEnd = false;
    };
    g_signal_connect_swapped(GetScrolling(*this), "changed", G_CALLBACK(grown), this);
    g_signal_connect_swapped(GetScrolling(*this), "value-changed", G_CALLBACK(moved), this);
}

ChatView::~ChatView()
{
    g_signal_handlers_disconnect_by_data(GetScrolling(*this), this);
}

void ChatView::KeepAtEnd()
{
    if (followsEnd)
        gtk_adjustment_set_value(GetScrolling(*this), gtk_adjustment_get_upper(GetScrolling(*this)));
}

void ChatView::FollowLog()
{
    if (!timer.IsRunning())
        timer.StartOnce(1);
}

void ChatView::ShowNextPortion()
{
    const std::string& log = getLog();
    GtkTextBuffer* const buffer = gtk_text_view_get_buffer(GetView(*this));
    if (!log.starts_with(shown)) {
        gtk_text_buffer_set_text(buffer, "", 0);
        shown.clear();
    }
    std::string_view rest = std::string_view(log).substr(shown.size());
    int count = 0;
    for (std::optional<ChatRun> run; count < runsInAPortion && (run = TakeChatRun(rest)); ++count) {
        std::string text = BreakLongLines(ToValidUtf8(run->text));
        std::erase(text, '\0');
        GtkTextIter end;
        gtk_text_buffer_get_end_iter(buffer, &end);
        gtk_text_buffer_insert_with_tags_by_name(buffer, &end, text.c_str(), -1,
                                                 run->isHeader ? "header" : nullptr, nullptr);
    }
    shown.append(log, shown.size(), log.size() - shown.size() - rest.size());
    if (count == runsInAPortion)
        FollowLog();
    if (count > 0)
        followsEnd = true;
}
