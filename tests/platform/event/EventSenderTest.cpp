#include "event/EventSender.h"

#include "base/Owner.h"
#include "base/Ref.h"

#include <gtest/gtest.h>

namespace {

struct Note {
    static constexpr EventType<Note> PLAYED{"played"};
    static constexpr EventType<Note> MISSED{"missed"};
    int pitch = 0;
};

/// Writes down in which order listeners hear what.
struct Listener : Owner {
    std::string name;
    std::string& heard;
    EventSender* sender = nullptr;
    std::function<void()> whileHearing;

    Listener(std::string name, std::string& heard, EventSender& sender) : name(name), heard(heard), sender(&sender)
    {
        listen(sender, Note::PLAYED, &Listener::hear);
    }
    void hear(const Note& note)
    {
        heard += name + std::to_string(note.pitch) + " ";
        if (auto action = std::exchange(whileHearing, nullptr))
            action();
    }
    void stop() { unlisten(*sender, Note::PLAYED, &Listener::hear); }
    void again() { listen(*sender, Note::PLAYED, &Listener::hear); }
    void leave() { endOwnership(); }
};

struct EventSenderTest : testing::Test {
    std::string heard;
    std::unique_ptr<EventSender> sender = std::make_unique<EventSender>();
    Listener a{"a", heard, *sender};
    Listener b{"b", heard, *sender};

    std::string send(int pitch)
    {
        heard.clear();
        sender->send(Note::PLAYED, {pitch});
        return heard;
    }
};

TEST_F(EventSenderTest, calls_each_listener_once_in_order)
{
    a.again();
    EXPECT_EQ(send(1), "a1 b1 ");
    sender->send(Note::MISSED, {2});
    EXPECT_EQ(heard, "a1 b1 ");
}

TEST_F(EventSenderTest, reaches_those_who_were_there_when_it_was_sent)
{
    std::unique_ptr<Listener> late;
    a.whileHearing = [&] { late = std::make_unique<Listener>("c", heard, *sender); };
    EXPECT_EQ(send(1), "a1 b1 ");
    EXPECT_EQ(send(2), "a2 b2 c2 ");
}

TEST_F(EventSenderTest, does_not_reach_those_removed_meanwhile)
{
    a.whileHearing = [&] { b.stop(); };
    EXPECT_EQ(send(1), "a1 ");
    a.whileHearing = [&] { a.stop(), a.again(), b.again(); };
    EXPECT_EQ(send(2), "a2 ") << "who leaves and comes back stands at the end, and hears the next one";
    EXPECT_EQ(send(3), "a3 b3 ");
}

TEST_F(EventSenderTest, ends_with_the_owner_of_the_listener)
{
    a.whileHearing = [&] { b.leave(); };
    EXPECT_EQ(send(1), "a1 ");
    b.again();
    EXPECT_EQ(send(2), "a2 ") << "an owner that has ended registers nothing any more";
    a.leave();
    EXPECT_FALSE(sender->hasListener(Note::PLAYED));
}

TEST_F(EventSenderTest, may_be_destroyed_by_a_listener)
{
    a.whileHearing = [&] { sender.reset(); };
    sender->send(Note::PLAYED, {1});
    EXPECT_EQ(heard, "a1 ");
}

TEST_F(EventSenderTest, sends_the_next_event_from_within_one)
{
    a.whileHearing = [&] { sender->send(Note::PLAYED, {2}); };
    EXPECT_EQ(send(1), "a1 a2 b2 b1 ");
}

TEST(Weak, is_empty_once_the_object_is_gone_or_disposed)
{
    struct View : Counted, Owner {
        void dispose() { endOwnership(); }
    };
    Ref<View> view = make<View>();
    const Weak<View> other = view.get();
    const Weak<View> first = view.get();
    EXPECT_EQ(first.get(), view.get());
    view->dispose();
    EXPECT_FALSE(first);
    view = nullptr;
    EXPECT_FALSE(other);
}

} // namespace
