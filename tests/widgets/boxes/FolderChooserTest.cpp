#include "widgets/boxes/FolderChooser.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Timing.h"
#include "tests/support/TestHome.h"
#include "tests/support/Windows.h"

#include <gtest/gtest.h>
#include <gtk/gtk.h>

#include <filesystem>
#include <utility>

namespace
{

void BeginPath(GtkDialog* window, const std::string& path)
{
    GList* const content = gtk_container_get_children(GTK_CONTAINER(gtk_dialog_get_content_area(window)));
    g_signal_emit_by_name(content->data, "location-popup", path.c_str());
    g_list_free(content);
}

void TypeFolder(wxDialog& dialog, const std::string& folder)
{
    GtkDialog* const window = GTK_DIALOG(dialog.GetHandle());
    const auto isTyped = [&] {
        BeginPath(window, folder);
        gchar* const path = gtk_file_chooser_get_filename(GTK_FILE_CHOOSER(window));
        const bool same = path && path == folder;
        g_free(path);
        return same;
    };
    EXPECT_TRUE(WaitFor(isTyped));
    gtk_button_clicked(GTK_BUTTON(gtk_dialog_get_widget_for_response(window, GTK_RESPONSE_ACCEPT)));
}

/// The toolkit's dialog makes the folder of a path that was typed and is not there.
TEST(FolderChooser, AMisspeltFolderIsNotMadeAndCanBeCorrected)
{
    const TestHome home;
    std::filesystem::create_directory(home / "shots");
    for (const NewFolders newFolders : {NewFolders::No, NewFolders::Yes}) {
        const InDialog typing([&](wxDialog& dialog) {
            const AnswerDialog told("There is no folder", "OK");
            TypeFolder(dialog, home / "shotz");
            EXPECT_TRUE(told.IsDone());
            EXPECT_TRUE(dialog.IsModal()) << "for another spelling";
            TypeFolder(dialog, home / "shots");
            WaitFor([&] { return !dialog.IsModal(); });
        });
        EXPECT_EQ(AskForFolder(nullptr, "Select a directory", "", newFolders), home / "shots");
        EXPECT_FALSE(std::filesystem::exists(home / "shotz"));
    }
}

/// A disk may have another path today. The toolkit's dialog then shows no folder, and takes none.
TEST(FolderChooser, ItBeginsAtTheNearestFolderThatIsStillThere)
{
    const TestHome home;
    std::filesystem::create_directories(home / "disk/shots");
    const std::pair<std::string, std::string> begins[] = {{home / "disk/shots", home / "disk/shots"},
                                                          {home / "disk/gone/sq010/", home / "disk"},
                                                          {"/gone", "/"},
                                                          {"", GetHomeDirectory()}};
    for (const auto& [start, begin] : begins) {
        const InDialog looking([&](wxDialog& dialog) {
            const auto isThere = [&] {
                gchar* const folder =
                    gtk_file_chooser_get_current_folder(GTK_FILE_CHOOSER(dialog.GetHandle()));
                const bool same = folder && folder == begin;
                g_free(folder);
                return same;
            };
            WaitFor(isThere);
            dialog.EndModal(wxID_CANCEL);
        });
        EXPECT_EQ(AskForFolder(nullptr, "Select a directory", start), "");
    }
}

/// The toolkit adds what the folders in it begin with.
TEST(FolderChooser, ReturnChoosesTheFolderThatWasTyped)
{
    const TestHome home;
    const auto choose = [&](const std::string& begun, const std::string& letter,
                            const std::string& completed) {
        const InDialog typing([&](wxDialog& dialog) {
            const auto type = [&] {
                BeginPath(GTK_DIALOG(dialog.GetHandle()), home / begun);
                TypeText(letter);
                return Stopwatch();
            };
            Stopwatch sinceTyped = type();
            WaitFor([&] {
                if (sinceTyped.GetElapsedMs() > 3000) // now and then the toolkit completes nothing
                    sinceTyped = type();
                GtkWidget* const field = gtk_window_get_focus(GTK_WINDOW(dialog.GetHandle()));
                return GTK_IS_ENTRY(field) && gtk_entry_get_text(GTK_ENTRY(field)) == home / completed;
            });
            Type(WXK_RETURN);
            WaitFor([&] { return !dialog.IsModal(); });
        });
        return AskForFolder(nullptr, "Select a directory", "");
    };
    std::filesystem::create_directories(home / "shots/sq010");
    EXPECT_EQ(choose("shots", "/", "shots/sq010/"), home / "shots");
    EXPECT_EQ(choose("shot", "s", "shots/"), home / "shots");
    EXPECT_EQ(choose("sh", "o", "shots/"), home / "shots");
    std::filesystem::create_directories(home / "shots/sq020");
    EXPECT_EQ(choose("shots", "/", "shots/sq0"), home / "shots");
}

} // namespace
