/*
 * Checks the curtain that hides the game while screens change or load. Tests call `show` and
 * `hide` directly or change screens, let game time pass with `play`, and then look at two signs:
 * whether the curtain still has a parent, and how many `LOADING_HIDED` events have come. The event
 * stands for a curtain that has opened completely, so it must come once per opening and not at all
 * if the curtain is closed again on the way.
 */
#include "view/LoadingIndicator.h"

#include "app/Window.h"
#include "events/ScreenEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "single/GameTest.h"
#include "time/Clock.h"

namespace {

// An `Owner` too, so that it can own the listener and the loading of assets.
struct LoadingIndicatorTest : GameTest, Owner {
    int openedEvents = 0;
    Ref<LoadingIndicator> curtain;

    void SetUp() override
    {
        GameTest::SetUp();
        curtain = make<LoadingIndicator>();
        Context::dispatcher().addListener<ScreenEvent>(ScreenEvent::LOADING_HIDED, *this,
                                                       [this](const ScreenEvent&) { ++openedEvents; });
    }
    // The listener captures `this` and must not outlive the test.
    void TearDown() override { removeCallbacks(); }
    // Also true while the curtain is still moving, since it loses its parent only at the end of
    // opening.
    bool isClosed() const { return curtain->parent() != nullptr; }
};

TEST_F(LoadingIndicatorTest, stays_closed_until_every_call_of_show_has_its_hide)
{
    // Two calls of `show` need two of `hide`: after the first one the curtain is still closed,
    // after the second it opens.
    curtain->show();
    curtain->show();
    run->play(3);
    curtain->hide();
    run->play(3);
    EXPECT_TRUE(isClosed());
    curtain->hide();
    run->play(3);
    EXPECT_FALSE(isClosed());
    EXPECT_EQ(openedEvents, 1);
    curtain->hide();
    run->play(3);
    EXPECT_EQ(openedEvents, 1) << "hiding an open curtain has no effect";
}

TEST_F(LoadingIndicatorTest, stays_closed_long_enough_to_read_the_tip)
{
    curtain->show();
    // Follows `show` at once, so whatever keeps the curtain closed at 1.2 seconds is its own
    // minimum time.
    curtain->hide();
    run->play(1.2);
    EXPECT_TRUE(isClosed());
    EXPECT_EQ(openedEvents, 0);
    const auto tips = [] { return AssetsManager::current().getTextures("tip").size(); };
    EXPECT_EQ(tips(), 1u);
    run->play(3);
    EXPECT_EQ(openedEvents, 1);
    EXPECT_EQ(tips(), 0u) << "the picture of the tip is unloaded when the curtain has opened";
}

TEST_F(LoadingIndicatorTest, opens_once_after_two_quick_changes_of_screens)
{
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::WORLDS_SCREEN});
    // Short enough that the second change begins while the first is still going on.
    run->play(0.3);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::START_SCREEN});
    run->play(6);
    EXPECT_EQ(openedEvents, 1);
}

/// A player who taps quickly must not press buttons that he can't have seen yet.
TEST_F(LoadingIndicatorTest, buttons_cannot_be_pressed_before_the_curtain_has_opened)
{
    const DisplayObject* button = GameRun::find(Context::stage(), "startGameButton");
    ASSERT_TRUE(button);
    // Two things can stop a press: another view on top at the button's centre, or a time before
    // which the button doesn't react yet.
    const auto isPressable = [button] {
        const DisplayObject* hit = Context::stage().hitTest(button->bounds(Context::stage()).center());
        return hit->isDescendantOf(*button) && Clock::current().seconds() >= Button::earliestPressTime(*hit);
    };
    // Shows that the button works without the curtain; otherwise the loop below would prove
    // nothing.
    ASSERT_TRUE(isPressable());
    curtain->show();
    run->play(2);
    curtain->hide();
    // Steps of 0.02 seconds, about one frame, so that even a short gap during the opening would be
    // caught.
    for (; isClosed(); run->play(0.02))
        ASSERT_FALSE(isPressable());
    run->play(0.1);
    EXPECT_TRUE(isPressable());
}

TEST_F(LoadingIndicatorTest, ignores_the_back_key_while_it_is_closed)
{
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::WORLDS_SCREEN});
    // Sends the key eight times, a quarter of a second apart, to hit the closing, the closed and
    // the opening curtain.
    for (double seconds = 0; seconds < 2; seconds += 0.25) {
        run->application.send(KeyEvent::KEY_DOWN, {KeyEvent::BACK});
        run->play(0.25);
    }
    run->play(3);
    // Had one of the keys been obeyed, the game would have left this screen.
    EXPECT_EQ(GameRun::screenName(), ScreensMap::WORLDS_SCREEN);
}

TEST_F(LoadingIndicatorTest, covers_the_screen_after_a_rotation)
{
    curtain->show();
    run->play(2);
    Window::current().resize(960, 540);
    run->play(3);
    // The stage has become wider while the curtain was closed, so its first child must again reach
    // from the left edge to the right one.
    const Rect cover = curtain->childAt(0)->bounds(Context::stage());
    EXPECT_LE(cover.x, 0);
    EXPECT_GE(cover.right(), Context::stage().stageWidth());
}

/// If `show` is called at any moment while the curtain opens, it closes again and sends a single event when it has
/// opened in the end.
TEST_F(LoadingIndicatorTest, can_close_again_while_it_opens)
{
    // Twelve moments from 0 to 2.75 seconds after `hide`, from a curtain that has barely begun to
    // one that may be open already.
    for (double moment = 0; moment < 3; moment += 0.25) {
        openedEvents = 0;
        curtain->show();
        run->play(2);
        curtain->hide();
        run->play(moment);
        // Not simply 0: at a late moment the curtain may have opened and sent its event before it
        // is shown again.
        const int before = openedEvents;
        curtain->show();
        run->play(4);
        EXPECT_TRUE(isClosed()) << moment;
        EXPECT_EQ(openedEvents, before) << moment;
        curtain->hide();
        run->play(4);
        EXPECT_FALSE(isClosed()) << moment;
        EXPECT_EQ(openedEvents, before + 1) << moment;
    }
}

/// At the start of the game, the pictures of the curtain aren't loaded yet. Until then, an invisible view blocks
/// touches.
TEST_F(LoadingIndicatorTest, closes_as_soon_as_its_pictures_are_loaded)
{
    const AssetsMap::Paths curtainFiles = AssetsMap::getStartAssets();
    for (const double moment : {0.0, 0.1, 0.2, 0.4}) {
        // Each round has to unload them again, as the round before has loaded them.
        AssetsManager::current().removeAssets(curtainFiles);
        // otherwise this picture would replace the curtain
        AssetsManager::current().removeAssets(AssetsMap::getGameBackground("back1"));
        openedEvents = 0;
        curtain->show();
        // Starts only after `show`, so that the curtain is asked to close while it has no
        // pictures.
        AssetsManager::current().loadAssets(*this, curtainFiles);
        run->play(2);
        EXPECT_EQ(curtain->childCount(), 1u) << "only the view that blocks touches";
        curtain->hide();
        run->play(moment);
        const int before = openedEvents;
        curtain->show();
        run->play(2);
        // The second `show` finds the pictures, so more than the blocking view is there now.
        EXPECT_GT(curtain->childCount(), 1u) << moment;
        curtain->hide();
        run->play(4);
        EXPECT_FALSE(isClosed()) << moment;
        EXPECT_EQ(openedEvents, before + 1) << moment;
    }
}

TEST_F(LoadingIndicatorTest, uses_the_language_of_the_player)
{
    // Set before `show`, so that the curtain appears with the new language.
    LangManager::current().setLocale("de");
    curtain->show();
    run->play(2);
    // Searches the view and all its descendants. A lambda has no name for itself inside its body,
    // so it gets itself as `self`; the recursion also needs the return type to be written out.
    const auto hasTranslatedText = [](const auto& self, const DisplayObject& view) -> bool {
        const auto* text = dynamic_cast<const TextField*>(&view);
        const auto* container = dynamic_cast<const Container*>(&view);
        return (text && text->text() == "Lädt") ||
               (container && std::ranges::any_of(container->children(), [&self](const Ref<DisplayObject>& child) {
                    return self(self, *child);
                }));
    };
    EXPECT_TRUE(hasTranslatedText(hasTranslatedText, *curtain));
}

} // namespace
