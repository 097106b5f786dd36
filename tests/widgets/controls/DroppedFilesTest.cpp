#include "widgets/controls/DroppedFiles.h"

#include "tests/support/Windows.h"

#include <gtest/gtest.h>
#include <wx/dnd.h>
#include <wx/frame.h>

#include <string_view>

TEST(DroppedFiles, NamesOfServersAndOfOtherEncodingsCount)
{
    wxFrame* const window = new wxFrame(nullptr, wxID_ANY, wxS("drop"));
    AcceptDroppedFiles(*window, [](const std::vector<std::string>&, const wxPoint&) {});
    auto* const data = dynamic_cast<wxFileDataObject*>(window->GetDropTarget()->GetDataObject());
    ASSERT_TRUE(data);
    constexpr std::string_view dropped = "file:///disk/50%25%20%23%C3%BC.mov\r\n"
                                         "file:///disk/M%FCller.mov\r\n" // from an archive of Windows
                                         "smb://nas/film.mov\r\n";
    ASSERT_TRUE(data->SetData(dropped.size(), dropped.data()));
    ASSERT_EQ(data->GetFilenames().size(), 3);
    EXPECT_EQ(data->GetFilenames()[0], wxString::FromUTF8("/disk/50% #ü.mov"));
    EXPECT_EQ(data->GetFilenames()[1], wxString::FromUTF8("/disk/Müller.mov"));
    EXPECT_EQ(data->GetFilenames()[2], wxS("smb://nas/film.mov"));
    window->Destroy();
}
