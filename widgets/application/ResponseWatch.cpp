#include "widgets/application/ResponseWatch.h"

#ifndef QUORVANE_DEBUG

void WatchResponse() {}

#else

#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"

#include <wx/event.h>
#include <wx/eventfilter.h>

#include <glib.h>

namespace
{

constexpr double limit = 50; // milliseconds

/// The toolkit looks for events, runs them and the work of the GUI queue, and looks again; modal boxes do so
/// too. What lies between two looks is one piece of work to whoever waits for an answer.
class Watch : public wxEventFilter
{
public:
    Watch() : poll(g_main_context_get_poll_func(nullptr)) { wxEvtHandler::AddFilter(this); }
    int Poll(GPollFD* sources, guint count, gint timeout)
    {
        Mark("");
        if (const double worked = Stopwatch::NowMs() - begin; begin != 0 && worked > limit)
            LogLine(FormatText("The windows did not answer for %.0f ms: %s", worked, slowest.c_str()));
        const int ready = poll(sources, count, timeout);
        begin = last = Stopwatch::NowMs();
        longest = 0;
        slowest.clear();
        return ready;
    }

private:
    int FilterEvent(wxEvent& event) override
    {
        const wxObject* const source = event.GetEventObject();
        Mark(FormatText("%s %d of %s", wxString(event.GetClassInfo()->GetClassName()).utf8_string().c_str(),
                        event.GetId(),
                        source ? wxString(source->GetClassInfo()->GetClassName()).utf8_string().c_str()
                               : "nobody"));
        return Event_Skip;
    }
    /// The time since the last event was its own.
    void Mark(std::string next)
    {
        const double now = Stopwatch::NowMs();
        if (now - last > longest) {
            longest = now - last;
            slowest = event;
        }
        last = now;
        event = std::move(next);
    }

    const GPollFunc poll;
    double begin = 0, last = 0, longest = 0;
    std::string event, slowest;
};

Watch& GetWatch()
{
    static Watch& watch = *new Watch; // until the toolkit has ended
    return watch;
}

} // namespace

void WatchResponse()
{
    GetWatch();
    g_main_context_set_poll_func(nullptr, [](GPollFD* sources, guint count, gint timeout) {
        return GetWatch().Poll(sources, count, timeout);
    });
}

#endif
