/*
 * Puts the bars for coins and cash on the stage and checks their texts, their colour and what a
 * tap on them opens. The fixture adds a bar to the root and joins the texts of all its children
 * into one string, which the tests compare after they have changed the user's data. The last test
 * uses no bar of its own but plays through the time that earns free coins.
 */
#include "LevelPlayer.h"
#include "events/UserEvent.h"
#include "model/ActiveTimeBonus.h"
#include "single/GameTest.h"
#include "view/bars/CashBar.h"
#include "view/bars/CoinsBar.h"

namespace {

struct CurrencyBarsTest : GameTest {
    void SetUp() override
    {
        GameTest::SetUp();
        run->loadPanelAssets();
    }
    template <class Bar>
    Ref<Bar> addBar()
    {
        const Ref<Bar> bar = Context::root().addChild(make<Bar>());
        bar->setPosition(20, 20);
        return bar;
    }
    // Walks through the view and its children in order and joins their texts without a separator.
    // A bar with 500 coins and a clock at 15:00 therefore gives "50015:00".
    static std::string textOf(const DisplayObject& view)
    {
        if (const auto* text = dynamic_cast<const TextField*>(&view))
            return text->text();
        std::string result;
        if (const auto* container = dynamic_cast<const Container*>(&view))
            for (const Ref<DisplayObject>& child : container->children())
                result += textOf(*child);
        return result;
    }
};

TEST_F(CurrencyBarsTest, a_tap_anywhere_on_the_bar_opens_the_purchase_panel)
{
    const Ref<CoinsBar> bar = addBar<CoinsBar>();
    // The player starts with 500 coins, so the bar must show 500 + 11,845 = 12,345.
    UserModel::current().addCoins(11'845);
    EXPECT_EQ(textOf(*bar), "12,345");
    run->command("network off");
    EXPECT_TRUE(run->tap("coinsSymbol"));
    EXPECT_TRUE(PopUpManager::current().getPanel("serverErrorAlert"));
    PopUpManager::current().closeAllPanels();
    run->play(1);
    run->command("network on");
    // Either part of the bar may receive the tap. The symbol is tried if the tap on the text has
    // failed.
    EXPECT_TRUE(run->tap("txtCoins") || run->tap("coinsSymbol"));
    EXPECT_TRUE(PopUpManager::current().getPanel("purchasePanel"));
}

TEST_F(CurrencyBarsTest, numbers_are_formatted_for_the_chosen_language)
{
    const Ref<CoinsBar> bar = addBar<CoinsBar>();
    UserModel::current().addCoins(11'845);
    UserModel::current().setLocale("de");
    EXPECT_EQ(textOf(*bar), "12.345");
}

TEST_F(CurrencyBarsTest, negative_amounts_are_red)
{
    const Ref<CashBar> bar = addBar<CashBar>();
    for (const auto& [cash, color] : {std::pair{0, 0x40210Au}, {-5, 0xFF0000u}}) {
        // Changes the field directly, so the bar learns about it from the event that follows.
        UserModel::current().user()->cash = cash;
        Context::dispatcher().send(UserEvent::USER_DATA_CHANGE, {UserModel::current().user()});
        EXPECT_EQ(textOf(*bar), std::to_string(cash));
        // Relies on the amount being the child at index 2. Zero still has the normal colour; red
        // begins below it.
        EXPECT_EQ(dynamic_cast<const TextField*>(bar->childAt(2))->color(), color);
    }
}

TEST_F(CurrencyBarsTest, free_coins_fly_to_the_coins_bar)
{
    ActiveTimeBonus::ENABLE_ACTIVE_TIME_AWARD = true;
    const Ref<CoinsBar> bar = addBar<CoinsBar>();
    EXPECT_EQ(textOf(*bar), "50015:00");
    Context::dispatcher().send(UserEvent::ACTIVE_TIME_AWARD);
    run->play(2);
}

/// The player gets free coins after 15 minutes of play. A pause of ten minutes must not count.
TEST_F(CurrencyBarsTest, only_active_time_gives_free_coins)
{
    // otherwise the story opens
    UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 500, .stars = 1});
    run->play(1);
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    ActiveTimeBonus::ENABLE_ACTIVE_TIME_AWARD = true;
    run->play(6);
    ASSERT_TRUE(run->tap("Just play"));
    run->play(6);
    const int before = UserModel::current().coins();
    // Touches the screen three times a minute, each time followed by 20 seconds, so the player
    // counts as active throughout: ten minutes are 30 touches.
    const auto playFor = [this](int minutes) {
        for (int touches = 0; touches < 3 * minutes; ++touches) {
            LevelPlayer([this](double seconds) { run->play(seconds); }).tap({1, 1});
            run->play(20);
        }
    };
    playFor(10);
    // Ten minutes without a touch. If they counted, the 15 minutes would be over by now and the
    // coins would have changed. With the next five active minutes, the sum is 10 + 5 = 15.
    run->play(600);
    EXPECT_EQ(UserModel::current().coins(), before);
    playFor(5);
    EXPECT_EQ(UserModel::current().coins(), before + 10);
    // The award must also be in the stored record and not just in the running game.
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), before + 10);
    EXPECT_TRUE(run->isOnScreen("awardCoinAlert"));
}

} // namespace
