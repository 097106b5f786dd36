#include "widgets/movie/TabletInterface.h"

#include <wx/window.h>

#include <gtk/gtk.h>

#include <algorithm>

static gboolean OnEvent(GtkWidget*, GdkEvent* event, TabletInterface* tablet)
{
    GdkDevice* const device = gdk_event_get_source_device(event);
    const GdkInputSource source = device ? gdk_device_get_source(device) : GDK_SOURCE_MOUSE;
    const GdkEventType type = gdk_event_get_event_type(event);
    double pressure = 0;
    if (source != GDK_SOURCE_PEN && source != GDK_SOURCE_ERASER) {
        // A pen that was only held over the picture has left a packet without pressure.
        if (type == GDK_MOTION_NOTIFY || type == GDK_BUTTON_PRESS)
            tablet->ClearPacket();
    } else if (gdk_event_get_axis(event, GDK_AXIS_PRESSURE, &pressure)) {
        tablet->Feed(static_cast<float>(pressure), source == GDK_SOURCE_ERASER);
    }
    return FALSE; // the toolkit handles the event as ever
}

TabletInterface::~TabletInterface()
{
    if (widget)
        g_signal_handlers_disconnect_by_data(widget, this);
}

void TabletInterface::Open(wxWindow* window)
{
    widget = window->m_wxwindow ? window->m_wxwindow : window->GetHandle();
    g_signal_connect(widget, "event", G_CALLBACK(OnEvent), this);
}

void TabletInterface::Feed(float axis, bool fromEraser)
{
    pressure = std::clamp(axis / 0.75f, 0.0f, 1.0f);
    eraser = fromEraser;
    packet = true;
}
