#include "widgets/session/ScreenSaverPause.h"

#include "tests/support/Windows.h"

#include <gio/gio.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

using testing::ElementsAre;

namespace
{

/// A desktop's screen saver on a message bus of its own. It is connected for itself, as another program is.
class ScreenSaver
{
public:
    ScreenSaver()
    {
        g_test_dbus_up(bus);
        connection = g_dbus_connection_new_for_address_sync(
            g_test_dbus_get_bus_address(bus),
            static_cast<GDBusConnectionFlags>(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                              G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION),
            nullptr, nullptr, nullptr);
        Register();
    }
    ~ScreenSaver()
    {
        g_bus_unown_name(name);
        g_object_unref(connection);
        g_test_dbus_stop(bus);
        g_object_unref(bus);
    }

    void Start()
    {
        name = g_bus_own_name_on_connection(connection, "org.freedesktop.ScreenSaver",
                                            G_BUS_NAME_OWNER_FLAGS_NONE, nullptr, nullptr, nullptr, nullptr);
    }

    std::vector<std::string> calls;

private:
    void Register()
    {
        static GDBusNodeInfo* const node = g_dbus_node_info_new_for_xml(
            "<node><interface name='org.freedesktop.ScreenSaver'>"
            "<method name='Inhibit'><arg type='s' direction='in'/>"
            "<arg type='s' direction='in'/><arg type='u' direction='out'/></method>"
            "<method name='UnInhibit'><arg type='u' direction='in'/></method>"
            "</interface></node>",
            nullptr);
        static const GDBusInterfaceVTable table = {Answer, nullptr, nullptr, {}};
        g_dbus_connection_register_object(connection, "/org/freedesktop/ScreenSaver", node->interfaces[0],
                                          &table, this, nullptr, nullptr);
    }
    static void Answer(GDBusConnection*, const char*, const char*, const char*, const char* method,
                       GVariant* arguments, GDBusMethodInvocation* call, gpointer self)
    {
        char* const text = g_variant_print(arguments, FALSE);
        static_cast<ScreenSaver*>(self)->calls.push_back(std::string(method) + " " + text);
        g_free(text);
        g_dbus_method_invocation_return_value(call, std::string(method) == "Inhibit" ? g_variant_new("(u)", 7)
                                                                                     : nullptr);
    }

    GTestDBus* const bus = g_test_dbus_new(G_TEST_DBUS_NONE);
    GDBusConnection* connection = nullptr;
    unsigned name = 0;
};

} // namespace

TEST(ScreenSaverPause, LastsUntilItIsTakenBack)
{
    ScreenSaver screenSaver;
    PauseScreenSaver(true);
    screenSaver.Start();
    WaitFor([&] { return screenSaver.calls.size() == 1; });
    PauseScreenSaver(true);
    PauseScreenSaver(false); // before the answer has come
    WaitFor([&] { return screenSaver.calls.size() == 2; });
    EXPECT_THAT(screenSaver.calls,
                ElementsAre("Inhibit ('Quorvane', 'Films are being reviewed')", "UnInhibit (7,)"));

    PauseScreenSaver(true);
    WaitFor([&] { return screenSaver.calls.size() == 3; });
    RunFor(200);
    EXPECT_EQ(screenSaver.calls.size(), 3u);
    PauseScreenSaver(false);
    WaitFor([&] { return screenSaver.calls.size() == 4; });
}
