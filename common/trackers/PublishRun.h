#pragma once

#include <functional>
#include <memory>
#include <string>

class IBusyBox;

/// Counts a publish to its one end. The publish is made of steps; it ends when no copy of the run or of a
/// step is left, and has succeeded only if every step was told so. A step that is forgotten, or dropped with
/// a cancelled request, is therefore a failure and never a wait without end. GUI thread.
///
///     const PublishRun run([this](bool allPublished) { … });
///     for (const Note& note : notes)
///         requests.Send(lane, MakeRequest(note), [step = run.AddStep()](const TrackerReply& reply) {
///             if (reply.Ok())
///                 step.Succeed(); // or hand the step on to the next request of the chain
///         });
class PublishRun
{
    struct Tally;

public:
    class Step
    {
    public:
        void Succeed() const;
        Step AddStep() const; ///< another one of the same run

    private:
        friend class PublishRun;
        struct Outcome;
        explicit Step(std::shared_ptr<Tally> tally);
        std::shared_ptr<Outcome> outcome;
    };

    using Ended = std::function<void(bool allSucceeded)>;
    /// `ended` is called once, from the GUI queue. Its owner may be gone by then: hold that weakly.
    explicit PublishRun(Ended ended);
    Step AddStep() const { return Step(tally); }

private:
    std::shared_ptr<Tally> tally;
};

/// Calls `start` with a new run and shows the busy box until the run has ended; `ended` follows when the box
/// is gone. The user may stop waiting, for a silent server or many pictures: this returns then, the run goes
/// on beside the review, and `ended` follows with its end. So it does where something else ends the box.
void PublishBehindBusyBox(IBusyBox& box, const std::string& header,
                          const std::function<void(const PublishRun&)>& start, PublishRun::Ended ended);
