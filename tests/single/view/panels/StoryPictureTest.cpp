#include "app/Window.h"
#include "controller/EventsMap.h"
#include "single/GameTest.h"
#include "view/panels/story/StoryMobilePanel.h"

namespace {

struct StoryPictureTest : GameTest {};

/// Beside or above the picture it is dark, or the picture ends at the screen's edge.
TEST_F(StoryPictureTest, no_sliver_of_the_screen_stays_dark_beside_it)
{
    constexpr double LEAST = 8;
    EventsMap::current().open(OpenPanelEvent::STORY_PANEL.name, "new");
    run->play(7);
    for (const char* language : {"en", "el"}) // whose text is the longest
        for (int height = 860; height <= 1200; height += 10) {
            UserModel::current().setLocale(language);
            Window::current().resize(540, height);
            auto* story = PopUpManager::current().getPanel<StoryMobilePanel>();
            ASSERT_TRUE(story);
            story->setCurrentStory(1);
            run->play(1);
            const Rect picture = story->childByName("picture")->bounds(Context::stage());
            for (const double gap : {picture.x, picture.y})
                EXPECT_TRUE(gap < 0.5 || gap > LEAST) << language << " 540x" << height << ": " << gap;
        }
}

} // namespace
