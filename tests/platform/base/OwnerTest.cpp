#include "base/Owner.h"

#include "base/Ref.h"
#include "event/EventSender.h"

#include <gtest/gtest.h>

namespace {

struct Ping {
    static constexpr EventType<Ping> PING{"ping"};
};

struct View : Counted, Owner {
    int& ends;
    explicit View(int& ends) : ends(ends) { showAround(); }
    ~View() override
    {
        showAround();
        ++ends;
    }
    void showAround() { const Ref<View> held = this; }
    void hear() {}
};

struct Other : Owner {
    using Owner::listen;
    void hear() {}
};

TEST(Ref, holds_an_object_that_shows_itself_around_while_it_is_made_and_ends)
{
    int ends = 0;
    Ref<View> view = make<View>(ends);
    EXPECT_EQ(ends, 0);
    view = nullptr;
    EXPECT_EQ(ends, 1);
}

TEST(OwnerDeathTest, a_wrong_use_stops_the_program)
{
    int ends = 0;
    EventSender dispatcher;
    Other other;
    other.listen(dispatcher, Ping::PING, &Other::hear);
    EXPECT_DEATH(other.listen(dispatcher, Ping::PING, &View::hear), "another class");

    Ref<View> view = make<View>(ends);
    const Weak<View> weak = view.get();
    weak->hear();
    view = nullptr;
    EXPECT_FALSE(weak);
    EXPECT_DEATH(weak->hear(), "has gone");
}

} // namespace
