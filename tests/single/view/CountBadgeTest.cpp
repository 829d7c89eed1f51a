/*
 * Checks that a badge's circle has room for its number, for two views that show one. Each count is
 * set on both views in turn, and `expectToFit` then measures the text against the circle. The
 * views are made once and reused, so each count also has to undo the layout of the one before.
 */
#include "view/components/CountBadge.h"

#include "single/GameTest.h"
#include "utils/LayoutManager.h"
#include "view/components/GiftsNotification.h"

namespace {

struct CountBadgeTest : GameTest {
    static void expectToFit(const CountBadge& badge, int count)
    {
        const DisplayObject* circle = GameRun::find(badge, "circle");
        const auto* number = dynamic_cast<const TextField*>(GameRun::find(badge, "number"));
        ASSERT_TRUE(circle && number);
        EXPECT_EQ(number->text(), std::to_string(count));
        constexpr double RIM_WIDTH = 10, TOLERANCE = 1; // `RIM_WIDTH`: border and shadow on each side
        const Rect textBounds = number->textBounds(), badgeBounds = circle->bounds();
        // A circle 100 wide leaves 100 - 20 + 1 = 81 for the text.
        EXPECT_LE(textBounds.width, badgeBounds.width - 2 * RIM_WIDTH + TOLERANCE) << count;
        // The text's bounds are relative to its field, so the field's own x is added before the
        // centres are compared.
        EXPECT_NEAR(number->x() + textBounds.center().x, badgeBounds.center().x, 2) << count;
        // The circle has to grow; making the font smaller to fit doesn't count.
        EXPECT_EQ(number->fittedFontSize(), number->size()) << count;
    }
};

/// The badge grows with the number, and shrinks again if the number gets smaller.
TEST_F(CountBadgeTest, is_wide_enough_for_any_number)
{
    run->loadPanelAssets();
    const Ref<CountBadge> boosters = make<CountBadge>("bars/amountSupport");
    boosters->setLayout({82, 83}, LayoutManager::askStyle("HelpersBar.helper1AmountTxt"));
    const Ref<GiftsNotification> gifts = make<GiftsNotification>(false);
    // 17 follows 4000, so anything left over from the wide number would show.
    for (const int count : {8, 40, 400, 4000, 17}) { // most of these digits are wide
        boosters->setNumber(count);
        expectToFit(*boosters, count);
        gifts->showCount(count);
        expectToFit(*gifts, count);
    }
}

} // namespace
