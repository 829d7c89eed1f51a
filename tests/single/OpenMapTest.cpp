// While the map is open, the network fails, the player signs in or out, or uses another device. The map has to show the
// same as one that is opened after that.
#include "single/MapContents.h"
#include "single/NewPhoneTest.h"
#include "single/OtherDevice.h"

namespace {

using OpenMapTest = NewPhoneTest;

TEST_F(OpenMapTest, an_open_map_shows_the_same_as_a_new_one)
{
    const OtherDevice tablet{server}, ada{server, "ada"};
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"a life from a friend", [&] { ada.sendLife(GameRun::userId()), run->suspend(660); }},
        {"signed out", [] { CallsMap::current().logoutUser(); }},
        {"no network", [this] { run->command("network off"); }},
        {"network", [this] { run->command("network on"); }},
        {"signed in", [] { CallsMap::current().loginUser(); }},
        {"the next gate is reached on the tablet",
         [&] { tablet.winLevel(19), tablet.winLevel(20), run->suspend(660); }},
        {"another language", [] { UserModel::current().setLocale("de"); }},
    };
    server.createPlayer(ada.friendId);
    signInAndWinLevels(18);
    ScreenContents::List before = mapContents(*run);
    for (const auto& [name, change] : changes) {
        SCOPED_TRACE(name);
        change();
        run->play(3);
        const ScreenContents::List open = mapContents(*run);
        EXPECT_NE(open, std::exchange(before, open));
        EXPECT_EQ(differencesAfter(run, reopenMap), ScreenContents::List());
    }
}

} // namespace
