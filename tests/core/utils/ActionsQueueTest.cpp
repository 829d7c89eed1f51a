/*
 * Checks in which order and at what time a queue runs its actions. Each action adds its name to
 * the log and the handler for the end of the queue adds an exclamation mark, so a single string
 * shows both the order and the moment when the queue ran empty.
 */
#include "utils/ActionsQueue.h"

#include "app/Application.h"

#include <gtest/gtest.h>

namespace {

struct Ready {
    static constexpr EventType<Ready> READY{"ready"};
};

struct ActionsQueueTest : testing::Test {
    Application application{{.isClockHeld = true}};
    std::string log;
    // Held by a pointer so that an action can delete the queue. Declared last, it is destroyed
    // before the log and the application.
    std::unique_ptr<ActionsQueue> queue = std::make_unique<ActionsQueue>([this] { log += "!"; });

    void push(const char* name, bool automaticNext = false)
    {
        queue->pushAction([this, name] { log += name; }, automaticNext);
    }
};

TEST_F(ActionsQueueTest, automatic_actions_run_immediately_and_onExecutionComplete_is_called_once)
{
    push("a", true);
    push("b", true);
    push("c");
    queue->executeFirst();
    EXPECT_EQ(log, "abc!");
    queue->executeFirst();
    EXPECT_EQ(log, "abc!");
}

TEST_F(ActionsQueueTest, an_action_can_add_another_one)
{
    queue->pushAction([this] { push("b"); });
    queue->executeNext();
    // The handler stays silent, because the action has refilled the queue before the queue checks
    // whether it is empty.
    EXPECT_EQ(log, "");
    queue->instantExecution();
    EXPECT_EQ(log, "b!");
}

TEST_F(ActionsQueueTest, can_be_run_by_a_timer_or_by_events)
{
    for (const char* name : {"a", "b", "c"})
        push(name);
    queue->delayedExecution(0.5);
    // Actions run at 0.5 s and 1.0 s; the third is due at 1.5 s.
    application.play(1.1);
    EXPECT_EQ(log, "ab");
    application.play(0.5);
    EXPECT_EQ(log, "abc!");

    EventSender sender;
    push("d");
    push("e");
    queue->eventExecution(sender, Ready::READY);
    EXPECT_EQ(log, "abc!d");
    sender.send(Ready::READY);
    EXPECT_EQ(log, "abc!de!");
    EXPECT_FALSE(sender.hasListener(Ready::READY));
}

TEST_F(ActionsQueueTest, can_be_destroyed_by_its_own_action)
{
    // The action is automatic, so "a" would follow at once if the queue went on after its own end.
    queue->pushAction([this] { queue.reset(); }, true);
    push("a");
    queue->executeFirst();
    EXPECT_EQ(log, "");

    ActionsQueue other;
    other.pushAction([&other] { other.destroy(); });
    other.pushAction([this] { log += "late"; });
    other.instantExecution();
    other.pushAction([this] { log += "later"; });
    other.executeFirst();
    EXPECT_EQ(log, "");
}

TEST_F(ActionsQueueTest, actions_can_be_removed_and_reordered)
{
    for (const char* name : {"a", "b", "c", "d"})
        push(name);
    queue->popAction()();
    EXPECT_EQ(log, "d") << "only actions that the queue runs are reported to the handler";
    queue->reverseActions();
    queue->unshiftAction([this] { log += "0"; });
    // There is no action 7, so nothing happens. The queue now holds 0, c, b, a; executeLast takes
    // the a, and the new handler replaces the old one.
    queue->executeAction(7);
    queue->executeLast();
    queue->instantExecution([this] { log += "?"; });
    EXPECT_EQ(log, "da0cb?");
    EXPECT_FALSE(queue->shiftAction());
}

TEST_F(ActionsQueueTest, still_works_after_the_sender_of_its_events_was_deleted)
{
    auto view = std::make_unique<EventSender>();
    push("a");
    push("b");
    queue->eventExecution(*view, Ready::READY);
    // The queue still waits for this sender's event and must not touch the sender when "b" empties
    // the queue.
    view.reset();
    queue->executeNext();
    EXPECT_EQ(log, "ab!");
}

} // namespace
