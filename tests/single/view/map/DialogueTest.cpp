#include "view/map/Dialogue.h"

#include "LevelPlayer.h"
#include "PanelFaults.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "managers/LangManager.h"
#include "single/GameTest.h"
#include "view/screens/MapScreen.h"

namespace {

using DialogueTest = GameTest;

TEST_F(DialogueTest, whatever_he_says_fits_into_his_bubble)
{
    constexpr double SIDE = 36, HEIGHT = 80; // of its picture: shadow, rounding and tail
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.playUntil([] { return MapScreen::shownMap(); }));
    const Ref<Dialogue> dialogue = make<Dialogue>(1, "LT");
    const DisplayObject& bubble = *dialogue->childAt(0);
    const auto& text = dynamic_cast<const TextField&>(*dialogue->childAt(1));
    size_t count = 0;
    for (const Value& locale : LoadController::current().gameData()["LOCALES"].items())
        for (const auto [key, words] : locale["keys"].members()) {
            if (!key.starts_with("dialogue") || key.find_first_not_of("0123456789", 8) != std::string_view::npos)
                continue;
            dialogue->update(words.text(), {}, {});
            const Rect letters = text.matrixTo(dialogue.get()).around(text.textBounds()), room = bubble.bounds();
            EXPECT_TRUE(letters.x >= room.x + SIDE && letters.right() <= room.right() - SIDE &&
                        letters.height <= room.height - HEIGHT)
                << locale["id"].text() << " " << key << " " << words.text();
            EXPECT_GE(text.fittedSize(), PanelFaults::SMALLEST) << locale["id"].text() << " " << words.text();
            ++count;
        }
    EXPECT_GT(count, 1000u);
}

} // namespace
