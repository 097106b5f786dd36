#include "common/trackers/PublishRun.h"

#include "common/foundations/GuiQueue.h"
#include "common/foundations/IBusyBox.h"

#include <optional>
#include <utility>

struct PublishRun::Tally {
    Ended ended;
    int stepsWithoutSuccess = 0;

    ~Tally()
    {
        RunLater([ended = std::move(ended), succeeded = stepsWithoutSuccess == 0] { ended(succeeded); });
    }
};

struct PublishRun::Step::Outcome {
    std::shared_ptr<Tally> tally;
    bool succeeded = false;
};

PublishRun::PublishRun(Ended ended) : tally(std::make_shared<Tally>())
{
    tally->ended = std::move(ended);
}

PublishRun::Step::Step(std::shared_ptr<Tally> tally) : outcome(std::make_shared<Outcome>())
{
    ++tally->stepsWithoutSuccess;
    outcome->tally = std::move(tally);
}

void PublishRun::Step::Succeed() const
{
    if (!std::exchange(outcome->succeeded, true))
        --outcome->tally->stepsWithoutSuccess;
}

PublishRun::Step PublishRun::Step::AddStep() const
{
    return Step(outcome->tally);
}

void PublishBehindBusyBox(IBusyBox& box, const std::string& header,
                          const std::function<void(const PublishRun&)>& start, PublishRun::Ended ended)
{
    struct Wait {
        bool isBoxUp = false, isBoxOver = false;
        std::optional<bool> result;
    };
    const auto wait = std::make_shared<Wait>();
    start(PublishRun([&box, wait, ended](bool allSucceeded) {
        wait->result = allSucceeded;
        if (wait->isBoxOver)
            ended(allSucceeded);
        else if (wait->isBoxUp)
            box.Close();
    }));
    if (!wait->result) {
        wait->isBoxUp = true;
        box.Show(IBusyBox::GoOn, header);
    }
    wait->isBoxOver = true;
    if (wait->result)
        ended(*wait->result);
}
