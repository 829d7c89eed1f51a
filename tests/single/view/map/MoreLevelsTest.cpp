/*
 * Checks the text of a sign on the map in two languages and with a configured release date. The
 * first sign is kept while the locale changes, so its text must follow the language, whereas the
 * date is set before a second sign is built.
 */
#include "view/map/MoreLevels.h"

#include "events/ScreenEvent.h"
#include "single/GameTest.h"

namespace {

struct MoreLevelsTest : GameTest {
    void SetUp() override
    {
        GameTest::SetUp();
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        run->play(4);
    }
    static std::string textOf(const MoreLevels& sign)
    {
        std::string all;
        for (const char* name : {"label", "date"})
            all += dynamic_cast<const TextField&>(*sign.childByName(name)).text() + '\n';
        return all;
    }
};

TEST_F(MoreLevelsTest, the_sign_shows_the_release_date_of_new_levels_if_there_is_one)
{
    const Ref<MoreLevels> sign = make<MoreLevels>();
    EXPECT_EQ(textOf(*sign), "New levels\ncoming soon\n");
    UserModel::current().setLocale("de");
    EXPECT_EQ(textOf(*sign), "Neue Level\nkommen bald\n");

    Context::config()["LEVELS_BATCHING"].set("releaseDate", "4.5.2027");
    EXPECT_EQ(textOf(*make<MoreLevels>()), "Neue Level\n4.5.2027\n");
}

} // namespace
