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

TEST_F(MoreLevelsTest, without_a_date_new_levels_come_soon)
{
    const Ref<MoreLevels> promise = make<MoreLevels>();
    EXPECT_EQ(textOf(*promise), "New levels\ncoming soon\n");
    UserModel::current().setLocale("de");
    EXPECT_EQ(textOf(*promise), "Neue Level\nkommen bald\n");

    Context::config()["LEVELS_BATCHING"].set("releaseDate", "4.5.2027");
    EXPECT_EQ(textOf(*make<MoreLevels>()), "Neue Level\n4.5.2027\n");
}

} // namespace
