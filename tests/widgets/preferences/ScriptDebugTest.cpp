#include "widgets/preferences/ScriptDebug.h"

#include "common/scripts/ScriptProcess.h"
#include "common/scripts/UserScriptDebugLog.h"
#include "tests/support/TestHome.h"
#include "tests/support/Windows.h"
#include "widgets/controls/Texts.h"

#include <gtest/gtest.h>
#include <wx/button.h>
#include <wx/textctrl.h>

#include <algorithm>
#include <string>

namespace
{

class ScriptDebugTest : public testing::Test
{
protected:
    ScriptDebugTest() { ShowScriptDebug(nullptr); }
    ~ScriptDebugTest() override { delete ScriptDebug::instance.Get(); }

    static std::string GetText()
    {
        return FromWx(static_cast<wxTextCtrl*>(ScriptDebug::instance->FindWindow(10313))->GetValue());
    }
    void Start(const std::string& script)
    {
        ASSERT_TRUE(StartScriptProcess({"sh", "-c", script}, "", [this](ScriptInput) {
            log.ScriptEnded();
            textAtEnd = GetText();
        }));
    }

    const TestHome home;
    UserScriptDebugLog& log = UserScriptDebugLog::GetInstance();
    std::string textAtEnd;
};

} // namespace

TEST_F(ScriptDebugTest, ShowsOutputWhileAScriptRunsAndTheRestAtItsEnd)
{
    Start("seq 35000; until [ -e go ]; do sleep 0.02; done; echo error >&2; echo last");
    ASSERT_TRUE(WaitFor([] { return GetText().ends_with("\n35000\n"); }));
    EXPECT_TRUE(GetText().starts_with("1\n2\n"));
    home.Put("go", "");
    ASSERT_TRUE(WaitFor([&] { return !textAtEnd.empty(); }));
    EXPECT_EQ(std::ranges::count(textAtEnd, '\n'), 35002);
}

TEST_F(ScriptDebugTest, RecordsOnlyWhileShownAndEachLineOnce)
{
    log.Log("shown");
    ScriptDebug::instance->Close();
    log.Log("hidden");
    Start("echo printed");
    ASSERT_TRUE(WaitFor([&] { return !textAtEnd.empty(); }));
    ShowScriptDebug(nullptr);
    log.Log("again");
    EXPECT_EQ(GetText(), "shown\nprinted\nagain\n");

    delete ScriptDebug::instance.Get();
    log.Log("no window");
    ShowScriptDebug(nullptr);
    log.Log("second window");
    EXPECT_EQ(GetText(), "second window\n");
}

TEST_F(ScriptDebugTest, KeepsTheNewestTextAndIsClearedBesideAModalDialog)
{
    log.Log(std::string(ScriptDebug::textLimit, 'x') + "end");
    EXPECT_EQ(GetText().size(), size_t{ScriptDebug::textLimit});
    EXPECT_TRUE(GetText().ends_with("end\n"));

    ShowWindow(*ScriptDebug::instance.Get());
    const InDialog inDialog([](wxDialog&) {
        Click(FindButton(*ScriptDebug::instance.Get(), "Clear Log"));
        EXPECT_TRUE(WaitFor([] { return GetText().empty(); }));
    });
    wxDialog(nullptr, wxID_ANY, wxString(L"Modal"), wxPoint(0, 0), wxSize(100, 60)).ShowModal();
}
