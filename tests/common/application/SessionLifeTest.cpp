#include "common/application/SessionLife.h"

#include "TestProgram.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/Worker.h"

#include <gtest/gtest.h>

#include <future>

/// Somebody quits who has changed the volume and downloaded a film for this run.
class Quitting : public testing::Test
{
protected:
    Quitting()
    {
        GuiQueue::Start(nullptr);
        App().preferences.Load(store);
        home.Put("downloads/film.mov", "film");
        App().temporaryDownloads.Open(GetUserDataFolder());
        App().temporaryDownloads.Add(home / "downloads/film.mov");
        App().preferences->Volume = 0.5f;
    }

    const TestHome home;
    StubApplication application;
    MemoryStore store{{{"DefaultDownloadFolder", home / "downloads"}}};
};

TEST_F(Quitting, EndsWaitingWorkersAndKeepsTheSettings)
{
    std::atomic<bool> isAsking = false;
    std::atomic<int> answer = -1;
    Worker worker;
    worker.Start([&](const std::atomic<bool>&) {
        isAsking = true;
        answer = RunAndWait([] { ADD_FAILURE() << "the program is quitting"; });
    });
    while (!isAsking)
        std::this_thread::yield();
    App().session.Quit();
    worker.Join();
    EXPECT_EQ(answer, 0) << "not run";
    EXPECT_TRUE(application.hasExited);
    EXPECT_TRUE(App().session.IsQuitting());
    EXPECT_EQ(store.texts.at("Volume"), "0.5");
    EXPECT_FALSE(std::filesystem::exists(home / "downloads"));

    application.hasExited = false;
    App().session.Quit();
    EXPECT_FALSE(application.hasExited) << "once is enough";
}

/// It may be the same one, which brings back everything but this user's notes.
TEST(SessionLife, TheNextSessionIsNotSavedOverTheOneThatWasClosed)
{
    const TestHome home;
    TestProgram program(1); // no server
    App().preferences->AutoSaveFolder = home / "copies";
    program.AddItem("film");
    program.state->sessionFilePath = "/reviews/monday.qvj";
    const auto getCopy = [&] {
        return App().preferences.GetAutoSavePath("key", *program.state->autoSavedCopies);
    };
    const std::string copy = getCopy();
    EXPECT_EQ(getCopy(), copy);
    program.session.ClearSession();
    EXPECT_EQ(program.GetItems(), "");
    EXPECT_EQ(program.state->sessionFilePath, "");
    EXPECT_NE(getCopy(), copy);
}

TEST_F(Quitting, WaitsFewSecondsForASilentDiskAndKeepsTheSettings)
{
    std::promise<void> diskAnswers;
    static JobQueue& closing = *new JobQueue(1); // whose thread may outlive the test
    closing.Add([answered = diskAnswers.get_future().share()] { answered.wait(); });
    App().session.GetTimeToEnd(); // a step before has used half of the time
    App().session.Quit();
    EXPECT_EQ(store.texts.at("Volume"), "0.5");
    EXPECT_FALSE(std::filesystem::exists(home / "downloads/film.mov"));
    EXPECT_GT(App().session.GetTimeToEnd().count(), 0) << "something is left for the steps after it";
    diskAnswers.set_value();
}
