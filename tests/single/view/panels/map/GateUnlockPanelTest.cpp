/*
 * Checks the panel of a gate that needs the keys of three houses: what it offers while keys are
 * missing, when all are won, and during the celebration of the last one. The helper open() sets
 * the won houses before it sends the event, so the panel starts from that state. Focus events are
 * collected in highlightedLevels, which keeps growing during a test.
 */
#include "view/panels/map/GateUnlockPanel.h"

#include "events/AppUIEvent.h"
#include "events/MapEvent.h"
#include "model/GameModel.h"
#include "single/GameTest.h"
#include "view/panels/map/PoiExamples.h"

namespace {

struct GateUnlockPanelTest : GameTest, Owner {
    std::vector<int> highlightedLevels;
    int callBacks = 0;

    void SetUp() override
    {
        GameTest::SetUp();
        run->loadPanelAssets();
        Context::dispatcher().addListener<MapEvent::Highlight>(
            MapEvent::SET_FOCUS_AND_HIGHLIGHT, *this, [this](const MapEvent::Highlight& event) {
                highlightedLevels.insert(highlightedLevels.end(), event.levelNos.begin(), event.levelNos.end());
            });
    }
    void TearDown() override { removeCallbacks(); }

    void open(const std::vector<int>& wonHouses, bool isCelebration = false)
    {
        PoiExamples::setWonHouses(wonHouses);
        GateInit gate{.lockNo = 1};
        // Without a celebration the callback stays empty. With one, callBacks counts its calls, so
        // a double tap on "Continue" that ran it twice would give 2.
        if (isCelebration)
            gate.callBack = [this] { ++callBacks; };
        Context::dispatcher().send(OpenPanelEvent::GATE_UNLOCK_PANEL, {.initObj = gate});
        run->play(0.5);
    }
    static bool isOpen() { return PopUpManager::current().getPanel<GateUnlockPanel>(); }
};

TEST_F(GateUnlockPanelTest, a_missing_key_highlights_its_house)
{
    open({1, 3});
    EXPECT_TRUE(run->isOnScreen("txtSubtitle"));
    ASSERT_TRUE(run->tap("Show me"));
    run->tap("Show me");
    run->play(1);
    EXPECT_EQ(highlightedLevels, std::vector<int>{30004});
    EXPECT_FALSE(isOpen());

    open({2});
    EXPECT_TRUE(run->tap("findButton")) << "the button of the third key";
    // The list still holds the first highlight, so the second one is expected behind it.
    EXPECT_EQ(highlightedLevels, (std::vector<int>{30004, 30007}));
}

TEST_F(GateUnlockPanelTest, an_open_gate_only_shows_its_keys)
{
    open({1, 2, 3});
    EXPECT_FALSE(run->isOnScreen("Show me"));
    EXPECT_FALSE(run->isOnScreen("Continue"));
    EXPECT_FALSE(run->isOnScreen("findButton"));
    EXPECT_TRUE(run->tap("closeButton"));
    run->play(1);
    EXPECT_FALSE(isOpen());
}

TEST_F(GateUnlockPanelTest, closes_if_the_last_key_was_won_on_another_device)
{
    open({1, 3});
    // The houses change while the panel is open, and no tap follows: the panel has to notice the
    // last key by itself within a second.
    PoiExamples::setWonHouses({1, 2, 3});
    run->play(1);
    EXPECT_FALSE(isOpen());
}

TEST_F(GateUnlockPanelTest, the_player_can_continue_after_the_animation_of_the_keys)
{
    open({1, 2, 3}, true);
    EXPECT_FALSE(run->isOnScreen("txtSubtitle")) << "no key is missing";
    Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
    run->play(1);
    EXPECT_TRUE(isOpen()) << "the back key is ignored during the animation";
    EXPECT_FALSE(run->isOnScreen("Continue"));
    EXPECT_EQ(GameModel::current().lastResult.gateUnlockedNo, 1);
    // About 1.5 seconds have been played so far, 0.5 of them in open(), and the animation was
    // still running. Two more bring the total to 3.5 seconds, when the button must be there.
    run->play(2);
    ASSERT_TRUE(run->tap("Continue"));
    run->tap("Continue");
    run->play(1);
    EXPECT_FALSE(isOpen());
    EXPECT_EQ(callBacks, 1);
}

} // namespace
