/*
 * Checks the tooltips of houses and gates on the map: which items count as collected, when the
 * padlock breaks, where the pointer sits and which keys a gate lists. The tests change the items
 * model or one item view directly and then read the state of the tooltip. The fixture loads the
 * panel assets first.
 */
#include "events/ItemsEvent.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "single/GameTest.h"
#include "view/map/GateToolTip.h"
#include "view/map/PoiToolTip.h"
#include "view/panels/map/PoiExamples.h"

namespace {

struct NodeToolTipsTest : GameTest {
    void SetUp() override
    {
        GameTest::SetUp();
        run->loadPanelAssets();
    }
};

TEST_F(NodeToolTipsTest, an_item_counts_when_it_arrives_and_the_last_one_breaks_the_padlock)
{
    PoiExamples::giveRequiredItems();
    const RequiredItem needed = LevelsModel::current().getLevel(PoiExamples::FIRST_HOUSE)->requiredItems.front();
    const Ref<PoiToolTip> tooltip = make<PoiToolTip>(PoiExamples::FIRST_HOUSE);
    Context::stage().addChild(tooltip);
    EXPECT_FALSE(tooltip->checkToShowLock());
    EXPECT_EQ(tooltip->breakLock(), 0);

    SmallUnlockPoiItem& item = *tooltip->getItemByName(needed.name);
    // At -1 the lock has to be shown. Adding 1 brings the value to 0, where checkToShowLock()
    // turns false and breakLock() can start.
    item.setFixRequiredValue(-1);
    tooltip->setLockVisible(true);
    EXPECT_TRUE(tooltip->checkToShowLock());
    item.setFixRequiredValue(item.fixRequiredValue() + 1);
    EXPECT_FALSE(tooltip->checkToShowLock());
    EXPECT_GT(tooltip->breakLock(), 1);
    EXPECT_EQ(tooltip->breakLock(), 0) << "the padlock is already breaking";
    run->play(3);
    EXPECT_EQ(tooltip->getItemByName("item183"), nullptr);
}

TEST_F(NodeToolTipsTest, the_pointer_of_a_tooltip_points_to_its_house)
{
    const Ref<ToolTipPlate> plate = make<ToolTipPlate>();
    const Rect plateBounds = plate->bounds();
    const DisplayObject& pointer = *plate->childAt(1);
    for (const Point side : {Point{0, 1}, Point{0, -1}, Point{1, 0}, Point{-1, 0}}) {
        plate->pointAt(plateBounds.center() + side * 300);
        plate->setWidth(plateBounds.width + 40); // as if more items were shown
        // The dot product tells how far the pointer lies from the centre towards the target. For
        // side {0, -1}, an offset of {0, -50} gives 50, and a pointer on the opposite side gives a
        // negative number.
        const Point offset = pointer.bounds().center() - plate->bounds().center();
        EXPECT_GT(offset.x * side.x + offset.y * side.y, plateBounds.height / 4) << side.x << "," << side.y;
        EXPECT_TRUE(plate->bounds().contains(pointer.position())) << "the pointer must touch the plate";
    }
}

TEST_F(NodeToolTipsTest, a_house_only_counts_items_that_earlier_houses_do_not_need)
{
    // Finds an item that two houses of a zone need.
    const LevelVO* later = nullptr;
    std::string name;
    for (const LevelVO* poi : LevelsModel::current().pois())
        for (const RequiredItem& item : poi->requiredItems)
            if (poi->order == 1 && poi->itemOffset(item.name) > 0 && !later) {
                later = poi;
                name = item.name;
            }
    if (!later)
        GTEST_SKIP() << "no two houses of a zone need the same item";
    const Ref<PoiToolTip> tooltip = make<PoiToolTip>(later->number);
    // Gives just the number that itemOffset() reserves for earlier houses. With an offset of 3,
    // three items leave nothing for this house; the next 100 exceed the offset.
    ItemsModel::current().addItemWithoutServerCall(name, later->itemOffset(name), "");
    EXPECT_FALSE(tooltip->getItemByName(name)->solved());
    ItemsModel::current().addItemWithoutServerCall(name, 100, "");
    EXPECT_TRUE(tooltip->getItemByName(name)->solved()) << "the tooltip changes with the player's items";
}

TEST_F(NodeToolTipsTest, a_gate_shows_the_keys_of_its_own_zone)
{
    const Ref<GateToolTip> first = make<GateToolTip>(1), second = make<GateToolTip>(2);
    // Gate 1 has the keys 1 to 3 and gate 2 has the keys 4 to 6, hence key + 3.
    for (const int key : {1, 2, 3}) {
        EXPECT_TRUE(first->getKeyById(key));
        EXPECT_FALSE(second->getKeyById(key));
        EXPECT_TRUE(second->getKeyById(key + 3));
    }
}

} // namespace
