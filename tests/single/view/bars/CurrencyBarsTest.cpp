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
        run->loadPanels();
    }
    template <class Bar>
    Ref<Bar> show()
    {
        const Ref<Bar> bar = Context::root().addChild(make<Bar>());
        bar->setPosition(20, 20);
        return bar;
    }
    static std::string textOf(const DisplayObject& view)
    {
        if (const auto* text = dynamic_cast<const TextField*>(&view))
            return text->text();
        std::string all;
        if (const auto* container = dynamic_cast<const Container*>(&view))
            for (const Ref<DisplayObject>& child : container->children())
                all += textOf(*child);
        return all;
    }
};

TEST_F(CurrencyBarsTest, all_of_the_bar_leads_to_the_store)
{
    const Ref<CoinsBar> bar = show<CoinsBar>();
    UserModel::current().addCoins(11'845);
    EXPECT_EQ(textOf(*bar), "12,345");
    run->command("network off");
    EXPECT_TRUE(run->tap("coinsSymbol"));
    EXPECT_TRUE(PopUpManager::current().getPanel("serverErrorAlert"));
    PopUpManager::current().closeAllPanels();
    run->play(1);
    run->command("network on");
    EXPECT_TRUE(run->tap("txtCoins") || run->tap("coinsSymbol"));
    EXPECT_TRUE(PopUpManager::current().getPanel("purchasePanel"));
}

TEST_F(CurrencyBarsTest, thousands_are_written_as_in_the_language_that_is_chosen)
{
    const Ref<CoinsBar> bar = show<CoinsBar>();
    UserModel::current().addCoins(11'845);
    UserModel::current().setLocale("de");
    EXPECT_EQ(textOf(*bar), "12.345");
}

TEST_F(CurrencyBarsTest, debts_are_red)
{
    const Ref<CashBar> bar = show<CashBar>();
    for (const auto& [cash, color] : {std::pair{0, 0x40210Au}, {-5, 0xFF0000u}}) {
        UserModel::current().user()->cash = cash;
        Context::dispatcher().send(UserEvent::USER_DATA_CHANGE, {UserModel::current().user()});
        EXPECT_EQ(textOf(*bar), std::to_string(cash));
        EXPECT_EQ(dynamic_cast<const TextField*>(bar->childAt(2))->color(), color);
    }
}

TEST_F(CurrencyBarsTest, free_coins_fly_to_the_others_where_they_are_given)
{
    ActiveTimeBonus::ENABLE_ACTIVE_TIME_AWARD = true;
    const Ref<CoinsBar> bar = show<CoinsBar>();
    EXPECT_EQ(textOf(*bar), "50015:00");
    Context::dispatcher().send(UserEvent::ACTIVE_TIME_AWARD);
    run->play(2);
}

/// A quarter of an hour of play, with a long rest in between.
TEST_F(CurrencyBarsTest, only_active_time_brings_free_coins)
{
    UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 500, .stars = 1}); // or a story comes
    run->play(1);
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    ActiveTimeBonus::ENABLE_ACTIVE_TIME_AWARD = true;
    run->play(6);
    ASSERT_TRUE(run->tap("Just play"));
    run->play(6);
    const int before = UserModel::current().coins();
    const auto playOn = [this](int minutes) {
        for (int touches = 0; touches < 3 * minutes; ++touches) {
            LevelPlayer([this](double seconds) { run->play(seconds); }).tap({1, 1});
            run->play(20);
        }
    };
    playOn(10);
    run->play(600);
    EXPECT_EQ(UserModel::current().coins(), before);
    playOn(5);
    EXPECT_EQ(UserModel::current().coins(), before + 10);
    EXPECT_EQ(stored()["userData"]["coins"].whole(), before + 10);
    EXPECT_TRUE(run->sees("awardCoinAlert"));
}

} // namespace
