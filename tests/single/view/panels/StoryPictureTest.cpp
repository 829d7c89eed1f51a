#include "app/Window.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "view/panels/story/StoryMobilePanel.h"

namespace {

struct StoryPictureTest : GameTest {};

/// The picture must either touch the edge of the screen or have a clear distance from it. A very narrow dark strip
/// would look like a mistake.
TEST_F(StoryPictureTest, the_dark_area_beside_the_picture_is_not_too_narrow)
{
    constexpr double MIN_GAP = 8;
    EventsMap::current().open(OpenPanelEvent::STORY_PANEL.name, "new");
    run->play(7);
    for (const char* language : {"en", "el"}) // Greek has the longest text
        for (int height = 860; height <= 1200; height += 10) {
            UserModel::current().setLocale(language);
            Window::current().resize(540, height);
            auto* story = PopUpManager::current().getPanel<StoryMobilePanel>();
            ASSERT_TRUE(story);
            story->setCurrentStory(1);
            run->play(1);
            const Rect picture = story->childByName("picture")->bounds(Context::stage());
            for (const double gap : {picture.x, picture.y})
                EXPECT_TRUE(gap < 0.5 || gap > MIN_GAP) << language << " 540x" << height << ": " << gap;
        }
}

} // namespace
