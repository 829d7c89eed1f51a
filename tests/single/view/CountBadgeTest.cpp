#include "view/components/CountBadge.h"

#include "single/GameTest.h"
#include "utils/LayoutManager.h"
#include "view/components/GiftsNotification.h"

namespace {

struct CountBadgeTest : GameTest {
    static void expectToHold(const CountBadge& badge, int count)
    {
        const DisplayObject* circle = GameRun::find(badge, "circle");
        const auto* number = dynamic_cast<const TextField*>(GameRun::find(badge, "number"));
        ASSERT_TRUE(circle && number);
        EXPECT_EQ(number->text(), std::to_string(count));
        constexpr double RIM = 10, TOLERANCE = 1; // with the shadow, on each side
        const Rect letters = number->textBounds(), whole = circle->bounds();
        EXPECT_LE(letters.width, whole.width - 2 * RIM + TOLERANCE) << count;
        EXPECT_NEAR(number->x() + letters.center().x, whole.center().x, 2) << count;
        EXPECT_EQ(number->fittedSize(), number->size()) << count;
    }
};

/// It may shrink again.
TEST_F(CountBadgeTest, holds_any_number)
{
    run->loadPanels();
    const Ref<CountBadge> boosters = make<CountBadge>("bars/amountSupport");
    boosters->place({82, 83}, LayoutManager::askStyle("HelpersBar.helper1AmountTxt"));
    const Ref<GiftsNotification> gifts = make<GiftsNotification>(false);
    for (const int count : {8, 40, 400, 4000, 17}) { // of the widest digits
        boosters->setNumber(count);
        expectToHold(*boosters, count);
        gifts->setValue(count);
        expectToHold(*gifts, count);
    }
}

} // namespace
