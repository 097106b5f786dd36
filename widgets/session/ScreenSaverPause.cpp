#include "widgets/session/ScreenSaverPause.h"

#include <gio/gio.h>

#include <memory>
#include <string>

namespace
{

using Request = std::shared_ptr<void>; ///< that was granted; it is taken back with its last copy

/// The screen saver that was asked, and where its answer belongs.
struct Question {
    std::string screenSaver;
    std::weak_ptr<Request> request;
};

/// The bus stays connected until the answer has come.
void Call(GDBusConnection* bus, const std::string& screenSaver, const char* method, GVariant* arguments,
          GAsyncReadyCallback answered, gpointer data = nullptr)
{
    g_dbus_connection_call(bus, screenSaver.c_str(), "/org/freedesktop/ScreenSaver",
                           "org.freedesktop.ScreenSaver", method, arguments, nullptr, G_DBUS_CALL_FLAGS_NONE,
                           -1, nullptr, answered, data);
}

void OnTakenBack(GObject* source, GAsyncResult* result, gpointer)
{
    if (GVariant* const answer = g_dbus_connection_call_finish(G_DBUS_CONNECTION(source), result, nullptr))
        g_variant_unref(answer);
}

void OnAnswer(GObject* source, GAsyncResult* result, gpointer data)
{
    const std::unique_ptr<Question> question(static_cast<Question*>(data));
    GDBusConnection* const bus = G_DBUS_CONNECTION(source);
    GVariant* const answer = g_dbus_connection_call_finish(bus, result, nullptr);
    if (!answer)
        return;
    guint32 cookie = 0;
    if (g_variant_is_of_type(answer, G_VARIANT_TYPE("(u)")))
        g_variant_get(answer, "(u)", &cookie);
    g_variant_unref(answer);
    // Nobody may want it any more: then it is taken back at once.
    const Request granted(g_object_ref(bus), [=, name = question->screenSaver](void*) {
        Call(bus, name, "UnInhibit", g_variant_new("(u)", cookie), OnTakenBack);
        g_object_unref(bus);
    });
    if (const auto request = question->request.lock())
        *request = granted;
}

void OnScreenSaverFound(GDBusConnection* bus, const char*, const char* owner, gpointer request)
{
    const auto& place = *static_cast<std::shared_ptr<Request>*>(request);
    Call(bus, owner, "Inhibit", g_variant_new("(ss)", "Quorvane", "Films are being reviewed"), OnAnswer,
         new Question{owner, place});
}

/// The desktop ends what it has granted when the program ends.
struct Pause {
    std::shared_ptr<Request> request = std::make_shared<Request>();
    unsigned watch = 0; ///< for the screen saver, which may start later, or again
};

} // namespace

void PauseScreenSaver(bool pause)
{
    static std::unique_ptr<Pause>& current = *new std::unique_ptr<Pause>;
    if (pause == (current != nullptr))
        return;
    if (!pause) {
        g_bus_unwatch_name(current->watch);
        current.reset();
        return;
    }
    current = std::make_unique<Pause>();
    current->watch =
        g_bus_watch_name(G_BUS_TYPE_SESSION, "org.freedesktop.ScreenSaver", G_BUS_NAME_WATCHER_FLAGS_NONE,
                         OnScreenSaverFound, nullptr, &current->request, nullptr);
}
