#include "view/LoadingIndicator.h"

#include "app/Window.h"
#include "events/ScreenEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "single/GameTest.h"
#include "time/Clock.h"

namespace {

struct LoadingIndicatorTest : GameTest, Owner {
    int gone = 0;
    Ref<LoadingIndicator> curtain;

    void SetUp() override
    {
        GameTest::SetUp();
        curtain = make<LoadingIndicator>();
        Context::dispatcher().addListener<ScreenEvent>(ScreenEvent::LOADING_HIDED, *this,
                                                       [this](const ScreenEvent&) { ++gone; });
    }
    void TearDown() override { endOwnership(); }
    bool isUp() const { return curtain->parent() != nullptr; }
};

TEST_F(LoadingIndicatorTest, stands_until_the_last_one_is_done)
{
    curtain->show();
    curtain->show();
    run->play(3);
    curtain->hide();
    run->play(3);
    EXPECT_TRUE(isUp());
    curtain->hide();
    run->play(3);
    EXPECT_FALSE(isUp());
    EXPECT_EQ(gone, 1);
    curtain->hide();
    run->play(3);
    EXPECT_EQ(gone, 1) << "what is down can't go";
}

TEST_F(LoadingIndicatorTest, a_quick_load_still_shows_the_tip)
{
    curtain->show();
    curtain->hide();
    run->play(1.2);
    EXPECT_TRUE(isUp());
    EXPECT_EQ(gone, 0);
    const auto tips = [] { return AssetsManager::current().getTextures("tip").size(); };
    EXPECT_EQ(tips(), 1u);
    run->play(3);
    EXPECT_EQ(gone, 1);
    EXPECT_EQ(tips(), 0u) << "it takes room only while it is seen";
}

TEST_F(LoadingIndicatorTest, opens_for_the_last_of_two_quick_wishes)
{
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::WORLDS_SCREEN});
    run->play(0.3);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::START_SCREEN});
    run->play(6);
    EXPECT_EQ(gone, 1);
}

/// He would tap his way behind the curtain again and again.
TEST_F(LoadingIndicatorTest, gives_time_to_see_what_it_has_hidden)
{
    const DisplayObject* button = GameRun::find(Context::stage(), "startGameButton");
    ASSERT_TRUE(button);
    const auto takesTap = [button] {
        const DisplayObject* hit = Context::stage().hitTest(button->bounds(Context::stage()).center());
        return hit->isInside(*button) && Clock::current().seconds() >= Button::seenFrom(*hit);
    };
    ASSERT_TRUE(takesTap());
    curtain->show();
    run->play(2);
    curtain->hide();
    for (; isUp(); run->play(0.02))
        ASSERT_FALSE(takesTap());
    run->play(0.1);
    EXPECT_TRUE(takesTap());
}

TEST_F(LoadingIndicatorTest, takes_the_back_key_as_well)
{
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::WORLDS_SCREEN});
    for (double seconds = 0; seconds < 2; seconds += 0.25) {
        run->application.send(KeyEvent::KEY_DOWN, {KeyEvent::BACK});
        run->play(0.25);
    }
    run->play(3);
    EXPECT_EQ(GameRun::screen(), ScreensMap::WORLDS_SCREEN);
}

TEST_F(LoadingIndicatorTest, covers_a_stage_that_is_turned)
{
    curtain->show();
    run->play(2);
    Window::current().resize(960, 540);
    run->play(3);
    const Rect cover = curtain->childAt(0)->bounds(Context::stage());
    EXPECT_LE(cover.x, 0);
    EXPECT_GE(cover.right(), Context::stage().stageWidth());
}

/// Whoever asks while it goes has it back, at whatever moment, and is told in the end.
TEST_F(LoadingIndicatorTest, comes_back_when_it_is_wanted_again)
{
    for (double moment = 0; moment < 3; moment += 0.25) {
        gone = 0;
        curtain->show();
        run->play(2);
        curtain->hide();
        run->play(moment);
        const int before = gone;
        curtain->show();
        run->play(4);
        EXPECT_TRUE(isUp()) << moment;
        EXPECT_EQ(gone, before) << moment;
        curtain->hide();
        run->play(4);
        EXPECT_FALSE(isUp()) << moment;
        EXPECT_EQ(gone, before + 1) << moment;
    }
}

/// At the start of the game the curtain is loaded below a stand-in that shows nothing.
TEST_F(LoadingIndicatorTest, closes_the_curtain_as_soon_as_there_is_one)
{
    const AssetsMap::Paths curtains = AssetsMap::getStartAssets();
    for (const double moment : {0.0, 0.1, 0.2, 0.4}) {
        AssetsManager::current().removeAssets(curtains);
        AssetsManager::current().removeAssets(AssetsMap::getGameBackground("back1")); // it would be shown instead
        gone = 0;
        curtain->show();
        AssetsManager::current().loadAssets(*this, curtains);
        run->play(2);
        EXPECT_EQ(curtain->childCount(), 1u) << "that takes the touches";
        curtain->hide();
        run->play(moment);
        const int before = gone;
        curtain->show();
        run->play(2);
        EXPECT_GT(curtain->childCount(), 1u) << moment;
        curtain->hide();
        run->play(4);
        EXPECT_FALSE(isUp()) << moment;
        EXPECT_EQ(gone, before + 1) << moment;
    }
}

TEST_F(LoadingIndicatorTest, speaks_the_players_language)
{
    LangManager::current().setLocale("de");
    curtain->show();
    run->play(2);
    const auto reads = [](const auto& self, const DisplayObject& view) -> bool {
        const auto* text = dynamic_cast<const TextField*>(&view);
        const auto* container = dynamic_cast<const Container*>(&view);
        return (text && text->text() == "Lädt") ||
               (container && std::ranges::any_of(container->children(), [&self](const Ref<DisplayObject>& child) {
                    return self(self, *child);
                }));
    };
    EXPECT_TRUE(reads(reads, *curtain));
}

} // namespace
