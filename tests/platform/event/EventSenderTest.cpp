/*
 * Checks in which order EventSender calls its listeners, and what happens if listeners, their
 * owners or the sender itself go away in the middle of an event. The listeners a and b append
 * their name and the event's number to one shared string, so a result such as "a1 b1 " shows both
 * the order and the number of calls. A test puts an action into duringCall to change something
 * from inside a call. The last test checks when a Weak becomes empty.
 */
#include "event/EventSender.h"

#include "base/Owner.h"
#include "base/Ref.h"

#include <gtest/gtest.h>

namespace {

struct TestEvent {
    static constexpr EventType<TestEvent> SENT{"played"};
    static constexpr EventType<TestEvent> OTHER_TYPE{"missed"};
    int number = 0;
};

/// Records its name and the event's number for each event.
struct Listener : Owner {
    std::string name;
    std::string& events;
    EventSender* sender = nullptr;
    std::function<void()> duringCall;

    Listener(std::string name, std::string& events, EventSender& sender) : name(name), events(events), sender(&sender)
    {
        listen(sender, TestEvent::SENT, &Listener::onEvent);
    }
    void onEvent(const TestEvent& note)
    {
        events += name + std::to_string(note.number) + " ";
        // The action is taken out before it runs, so that it runs once. Otherwise a nested send
        // would start the same action again without end.
        if (auto action = std::exchange(duringCall, nullptr))
            action();
    }
    void stop() { unlisten(*sender, TestEvent::SENT, &Listener::onEvent); }
    void listenAgain() { listen(*sender, TestEvent::SENT, &Listener::onEvent); }
    void endOwner() { removeCallbacks(); }
};

struct EventSenderTest : testing::Test {
    // The listeners keep references to the string and use the sender in their constructor, so both
    // must be declared before them.
    std::string events;
    std::unique_ptr<EventSender> sender = std::make_unique<EventSender>();
    Listener a{"a", events, *sender};
    Listener b{"b", events, *sender};

    std::string send(int number)
    {
        events.clear();
        sender->send(TestEvent::SENT, {number});
        return events;
    }
};

TEST_F(EventSenderTest, calls_each_listener_once_in_order)
{
    a.listenAgain();
    EXPECT_EQ(send(1), "a1 b1 ");
    sender->send(TestEvent::OTHER_TYPE, {2});
    EXPECT_EQ(events, "a1 b1 ");
}

TEST_F(EventSenderTest, does_not_call_listeners_that_are_added_during_the_event)
{
    std::unique_ptr<Listener> late;
    a.duringCall = [&] { late = std::make_unique<Listener>("c", events, *sender); };
    EXPECT_EQ(send(1), "a1 b1 ");
    EXPECT_EQ(send(2), "a2 b2 c2 ");
}

TEST_F(EventSenderTest, does_not_call_listeners_that_are_removed_during_the_event)
{
    a.duringCall = [&] { b.stop(); };
    EXPECT_EQ(send(1), "a1 ");
    // Both are listeners again after this, but the running event 2 must skip them. Event 3 reaches
    // both, in the order in which they were added.
    a.duringCall = [&] { a.stop(), a.listenAgain(), b.listenAgain(); };
    EXPECT_EQ(send(2), "a2 ") << "a listener that is removed and added again must only get the next event";
    EXPECT_EQ(send(3), "a3 b3 ");
}

TEST_F(EventSenderTest, does_not_call_listeners_of_a_deleted_owner)
{
    a.duringCall = [&] { b.endOwner(); };
    EXPECT_EQ(send(1), "a1 ");
    b.listenAgain();
    EXPECT_EQ(send(2), "a2 ") << "an owner that has ended can't add listeners";
    a.endOwner();
    EXPECT_FALSE(sender->hasListener(TestEvent::SENT));
}

TEST_F(EventSenderTest, can_be_deleted_by_a_listener)
{
    a.duringCall = [&] { sender.reset(); };
    sender->send(TestEvent::SENT, {1});
    EXPECT_EQ(events, "a1 ");
}

TEST_F(EventSenderTest, a_listener_can_send_another_event)
{
    // The inner event reaches a and b before the outer one goes on to b, so b gets number 2 before
    // number 1.
    a.duringCall = [&] { sender->send(TestEvent::SENT, {2}); };
    EXPECT_EQ(send(1), "a1 a2 b2 b1 ");
}

TEST(Weak, is_empty_after_the_object_was_deleted_or_disposed)
{
    struct View : RefCounted, Owner {
        void dispose() { removeCallbacks(); }
    };
    Ref<View> view = make<View>();
    const Weak<View> other = view.get();
    const Weak<View> first = view.get();
    EXPECT_EQ(first.get(), view.get());
    // The object still exists here, because view holds it. Removing its callbacks is enough to
    // empty a Weak.
    view->dispose();
    EXPECT_FALSE(first);
    view = nullptr;
    EXPECT_FALSE(other);
}

} // namespace
