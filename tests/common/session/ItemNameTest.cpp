#include "common/session/ItemName.h"

#include <gtest/gtest.h>

#include <utility>

TEST(ItemName, AShotStaysAndFoldersGo)
{
    const std::pair<const char*, const char*> cases[] = {{"sh010\\comp v1", "sh010\\comp v1"},
                                                         {"a.mov", "a.mov"},
                                                         {"folder/a.mov", "a.mov"},
                                                         {"..\\a.mov", "a.mov"},
                                                         {"../x\\a.mov", "a.mov"},
                                                         {"C:\\a.mov", "a.mov"},
                                                         {"one\\two\\a.mov", "a.mov"},
                                                         {"\\a.mov", "a.mov"},
                                                         {"sh\n\\a.mov", "a.mov"},
                                                         {"sh010\\..", ""},
                                                         {"", ""}};
    for (const auto& [given, name] : cases)
        EXPECT_EQ(ToItemName(given), name) << given;
}
