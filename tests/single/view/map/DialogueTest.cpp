/*
 * Puts each translation of a numbered dialogue into one real speech bubble, which is built while
 * the map is shown, and measures whether the text stays inside its area and its letters stay large
 * enough.
 */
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

TEST_F(DialogueTest, all_texts_of_guides_fit_into_the_speech_bubble)
{
    constexpr double MAX_TEXT_WIDTH = 292, MAX_TEXT_HEIGHT = 136; // size of the area for texts in the speech bubble
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.playUntil([] { return MapScreen::shownMap(); }));
    const Ref<Dialogue> dialogue = make<Dialogue>(1, "LT", "", 0);
    const Clip& paper = *dynamic_cast<Clip&>(*dialogue->childAt(0)).nestedClip("paper");
    auto& text = dynamic_cast<TextField&>(*paper.childByName("txtDialogue"));
    size_t count = 0;
    for (const Value& locale : LoadController::current().gameData()["LOCALES"].items())
        for (const auto [key, translation] : locale["keys"].members()) {
            // Keeps keys that consist of "dialogue" and digits: "dialogue12" passes, while
            // "dialogue12b" is skipped, because the search from index 8, the length of the prefix,
            // finds the "b".
            if (!key.starts_with("dialogue") || key.find_first_not_of("0123456789", 8) != std::string_view::npos)
                continue;
            text.setText(translation.text());
            const Rect textBounds = text.textBounds();
            EXPECT_TRUE(textBounds.width <= MAX_TEXT_WIDTH && textBounds.height <= MAX_TEXT_HEIGHT)
                << locale["id"].text() << " " << key << " " << translation.text();
            EXPECT_GE(text.fittedFontSize(), PanelFaults::MIN_LETTER_SIZE)
                << locale["id"].text() << " " << translation.text();
            ++count;
        }
    // Without this check, a filter that matches no key would let the test pass although no text
    // was measured.
    EXPECT_GT(count, 1000u);
}

} // namespace
