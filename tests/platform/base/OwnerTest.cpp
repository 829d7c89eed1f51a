/*
 * Checks that a counted object survives temporary references to itself while it is built and
 * destroyed, and that misuse of a listener or a weak reference ends the program.
 */
#include "base/Owner.h"

#include "base/Ref.h"
#include "event/EventSender.h"

#include <gtest/gtest.h>

namespace {

struct Ping {
    static constexpr EventType<Ping> PING{"ping"};
};

struct View : RefCounted, Owner {
    int& deletions;
    explicit View(int& deletions) : deletions(deletions) { passReference(); }
    ~View() override
    {
        passReference();
        ++deletions;
    }
    // Dropping `held` must not delete the object, although no other reference may exist yet or any
    // more.
    void passReference() { const Ref<View> held = this; }
    void onPing() {}
};

struct Other : Owner {
    using Owner::listen;
    void onPing() {}
};

TEST(Ref, an_object_can_pass_references_to_itself_in_constructor_and_destructor)
{
    int deletions = 0;
    Ref<View> view = make<View>(deletions);
    EXPECT_EQ(deletions, 0);
    view = nullptr;
    EXPECT_EQ(deletions, 1);
}

TEST(OwnerDeathTest, a_wrong_use_aborts_the_program)
{
    int deletions = 0;
    EventSender dispatcher;
    Other other;
    other.listen(dispatcher, Ping::PING, &Other::onPing);
    // The statement runs in a child process, so this one goes on after the abort.
    EXPECT_DEATH(other.listen(dispatcher, Ping::PING, &View::onPing), "another class");

    Ref<View> view = make<View>(deletions);
    const Weak<View> weak = view.get();
    weak->onPing();
    view = nullptr;
    EXPECT_FALSE(weak);
    EXPECT_DEATH(weak->onPing(), "has gone");
}

} // namespace
