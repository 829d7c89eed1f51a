#include "utils/ActionsQueue.h"

#include "app/Application.h"

#include <gtest/gtest.h>

namespace {

struct Ready {
    static constexpr EventType<Ready> READY{"ready"};
};

struct ActionsQueueTest : testing::Test {
    Application application{{.isHeld = true}};
    std::string done;
    std::unique_ptr<ActionsQueue> queue = std::make_unique<ActionsQueue>([this] { done += "!"; });

    void push(const char* name, bool automaticNext = false)
    {
        queue->pushAction([this, name] { done += name; }, automaticNext);
    }
};

TEST_F(ActionsQueueTest, chained_actions_run_at_once_and_tell_the_end_once)
{
    push("a", true);
    push("b", true);
    push("c");
    queue->executeFirst();
    EXPECT_EQ(done, "abc!");
    queue->executeFirst();
    EXPECT_EQ(done, "abc!");
}

TEST_F(ActionsQueueTest, an_action_may_add_another)
{
    queue->pushAction([this] { push("b"); });
    queue->executeNext();
    EXPECT_EQ(done, "");
    queue->instantExecution();
    EXPECT_EQ(done, "b!");
}

TEST_F(ActionsQueueTest, runs_by_the_clock_or_by_events)
{
    for (const char* name : {"a", "b", "c"})
        push(name);
    queue->delayedExecution(0.5);
    application.play(1.1);
    EXPECT_EQ(done, "ab");
    application.play(0.5);
    EXPECT_EQ(done, "abc!");

    EventSender sender;
    push("d");
    push("e");
    queue->eventExecution(sender, Ready::READY);
    EXPECT_EQ(done, "abc!d");
    sender.send(Ready::READY);
    EXPECT_EQ(done, "abc!de!");
    EXPECT_FALSE(sender.hasListener(Ready::READY));
}

TEST_F(ActionsQueueTest, may_be_destroyed_by_its_own_action)
{
    queue->pushAction([this] { queue.reset(); }, true);
    push("a");
    queue->executeFirst();
    EXPECT_EQ(done, "");

    ActionsQueue other;
    other.pushAction([&other] { other.destroy(); });
    other.pushAction([this] { done += "late"; });
    other.instantExecution();
    other.pushAction([this] { done += "later"; });
    other.executeFirst();
    EXPECT_EQ(done, "");
}

TEST_F(ActionsQueueTest, may_be_put_in_another_order)
{
    for (const char* name : {"a", "b", "c", "d"})
        push(name);
    queue->popAction()();
    EXPECT_EQ(done, "d") << "the handler hears only of what the queue runs";
    queue->reverseActions();
    queue->unshiftAction([this] { done += "0"; });
    queue->executeAction(7);
    queue->executeLast();
    queue->instantExecution([this] { done += "?"; });
    EXPECT_EQ(done, "da0cb?");
    EXPECT_FALSE(queue->shiftAction());
}

TEST_F(ActionsQueueTest, outlives_the_view_that_drove_it)
{
    auto view = std::make_unique<EventSender>();
    push("a");
    push("b");
    queue->eventExecution(*view, Ready::READY);
    view.reset();
    queue->executeNext();
    EXPECT_EQ(done, "ab!");
}

} // namespace
