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
        const std::string error = StartScriptProcess({"sh", "-c", script}, "", [this](ScriptInput) {
            log.ScriptEnded();
            textAtEnd = GetText();
        });
        ASSERT_EQ(error, "");
    }

    const TestHome home;
    UserScriptDebugLog& log = UserScriptDebugLog::GetInstance();
    std::string textAtEnd;
};

} // namespace

TEST_F(ScriptDebugTest, ShowsOutputWhileAScriptRunsAndTheRestAtItsEnd)
{
    Start("seq -f %099g 2000; until [ -e go ]; do sleep 0.02; done; echo error >&2; echo last");
    ASSERT_TRUE(WaitFor([] { return GetText().ends_with("02000\n"); }));
    EXPECT_EQ(GetText().size(), 200'000u);
    home.Put("go", "");
    ASSERT_TRUE(WaitFor([&] { return !textAtEnd.empty(); }));
    EXPECT_EQ(std::ranges::count(textAtEnd, '\n'), 2002);
}

TEST_F(ScriptDebugTest, OfAFloodTheEndIsShown)
{
    Start("seq 1000000");
    ASSERT_TRUE(WaitFor([] { return GetText().ends_with("\n1000000\n"); }));
    EXPECT_NE(GetText().find("[...]\n"), std::string::npos);
    EXPECT_LT(std::ranges::count(GetText(), '\n'), 25'000);
}

TEST_F(ScriptDebugTest, RecordsOnlyWhileShownAndEachLineOnce)
{
    ShowWindow(*ScriptDebug::instance.Get());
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

TEST_F(ScriptDebugTest, KeepsTheNewestText)
{
    log.Log(std::string(ScriptDebug::textLimit, 'x') + "end");
    EXPECT_EQ(GetText().size(), size_t{ScriptDebug::textLimit});
    EXPECT_TRUE(GetText().ends_with("end\n"));
}

TEST_F(ScriptDebugTest, IsClearedBesideAModalDialog)
{
    log.Log("line");
    ShowWindow(*ScriptDebug::instance.Get());
    wxDialog parent(nullptr, wxID_ANY, wxString(L"Parent"), wxPoint(0, 0), wxSize(100, 60));
    ShowWindow(parent);
    const InDialog inDialog([](wxDialog&) {
        Click(FindButton(*ScriptDebug::instance.Get(), "Clear Log"));
        EXPECT_TRUE(WaitFor([] { return GetText().empty(); }));
    });
    wxDialog(&parent, wxID_ANY, wxString(L"Modal"), wxPoint(0, 0), wxSize(100, 60)).ShowModal();
}
