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

} // namespace

ChatView::ChatView(wxWindow* parent, int id, const wxSize& size, std::function<const std::string&()> getLog)
    : wxTextCtrl(parent, id, wxString(), wxDefaultPosition, size, wxTE_MULTILINE | wxTE_READONLY),
      getLog(std::move(getLog))
{
    GtkTextBuffer* const buffer = gtk_text_view_get_buffer(GetView(*this));
    const wxColour grey = ReadableOn(ThemedFill(*wxWHITE), wxColour(128, 128, 128));
    gtk_text_buffer_create_tag(buffer, "header", "foreground",
                               FromWx(grey.GetAsString(wxC2S_HTML_SYNTAX)).c_str(), nullptr);
    GtkTextIter end;
    gtk_text_buffer_get_end_iter(buffer, &end);
    gtk_text_buffer_create_mark(buffer, "end", &end, false);
    gtk_text_view_set_left_margin(GetView(*this), 6);
    timer.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { ShowNextPortion(); });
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
        std::string text = ToValidUtf8(run->text);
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
        gtk_text_view_scroll_to_mark(GetView(*this), gtk_text_buffer_get_mark(buffer, "end"), 0, false, 0, 0);
}
