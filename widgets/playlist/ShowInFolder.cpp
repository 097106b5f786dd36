#include "widgets/playlist/ShowInFolder.h"

#include "common/foundations/Files.h"

#include <gio/gio.h>

#include <memory>
#include <set>

namespace
{

using Paths = std::vector<std::string>;

std::string ToUri(const std::string& path)
{
    GFile* const file = g_file_new_for_path(path.c_str());
    char* const text = g_file_get_uri(file);
    const std::string uri = text;
    g_free(text);
    g_object_unref(file);
    return uri;
}

void OpenFolders(const Paths& paths)
{
    std::set<std::string> folders;
    for (const std::string& path : paths)
        folders.insert(ToUri(GetParentDirectory(path)));
    for (const std::string& folder : folders)
        g_app_info_launch_default_for_uri_async(folder.c_str(), nullptr, nullptr, nullptr, nullptr);
}

void OnAnswer(GObject* bus, GAsyncResult* result, void* data)
{
    const std::unique_ptr<Paths> paths(static_cast<Paths*>(data));
    if (GVariant* const answer = g_dbus_connection_call_finish(G_DBUS_CONNECTION(bus), result, nullptr))
        g_variant_unref(answer);
    else
        OpenFolders(*paths);
}

void OnBus(GObject*, GAsyncResult* result, void* data)
{
    std::unique_ptr<Paths> paths(static_cast<Paths*>(data));
    GDBusConnection* const bus = g_bus_get_finish(result, nullptr);
    if (!bus) {
        OpenFolders(*paths);
        return;
    }
    GVariantBuilder uris;
    g_variant_builder_init(&uris, G_VARIANT_TYPE_STRING_ARRAY);
    for (const std::string& path : *paths)
        g_variant_builder_add(&uris, "s", ToUri(path).c_str());
    g_dbus_connection_call(bus, "org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                           "org.freedesktop.FileManager1", "ShowItems", g_variant_new("(ass)", &uris, ""),
                           nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, OnAnswer, paths.release());
    g_object_unref(bus);
}

} // namespace

void ShowInFolder(const std::vector<std::string>& paths)
{
    if (!paths.empty())
        g_bus_get(G_BUS_TYPE_SESSION, nullptr, OnBus, new Paths(paths));
}
