#include "view/game/elements/CometTail.h"

#include "codec/Json.h"
#include "core/StageTest.h"
#include "display/Quad.h"

#include <map>

namespace {

struct CometTailTest : StageTest {
    CometTail stars;
    Ref<Container> sky = root->addChild(make<Container>());
    Ref<Quad> comet = sky->addChild(make<Quad>(20, 20));

    CometTailTest() { assets.rawAssetManager().addTexture("particle", Texture::ofColor(8, 8, 0xffffff)); }
    size_t count() const { return sky->childCount() - 1; }
};

TEST_F(CometTailTest, a_trail_falls_off_until_it_is_ended)
{
    stars.makeTail(*comet, 1);
    stars.makeTail(*comet, 0); // it has one
    play(0.1);
    const size_t some = count();
    EXPECT_GE(some, 8u); // two in each tick
    EXPECT_LE(some, 14u);
    EXPECT_EQ(sky->childAt(some), comet.get()) << "behind what flies";
    stars.makeHit(*comet);
    play(0.1);
    EXPECT_EQ(count(), some);
    play(2.5);
    EXPECT_EQ(count(), 0u);
}

TEST_F(CometTailTest, a_burst_has_one_star_more_than_the_data_says)
{
    CometTail::initData(
        *Json::read(R"({"STARS_HIT_RANGE": [2, 2], "STARS_HIT_GRAVITY": 0, "STARS_HIT_START_SCALE": [7, 7]})"));
    stars.makeHit(*comet, true);
    EXPECT_EQ(count(), 3u);
    EXPECT_EQ(sky->childAt(0)->scaleX(), 7);
    EXPECT_EQ(CometTail::STARS_HIT->gravity, 0.15); // 0 changes nothing
}

TEST_F(CometTailTest, after_a_clean_stars_fade_where_they_are)
{
    stars.makeTail(*comet, 1);
    stars.makeHit(*comet, true);
    stars.makeTail(*comet, 1);
    play(0.1);
    stars.clean();
    const Ref<DisplayObject> one = sky->childAt(0);
    const Point place = one->position();
    const size_t some = count();
    play(0.2);
    EXPECT_EQ(one->position(), place);
    EXPECT_EQ(count(), some);
    play(2.5);
    EXPECT_EQ(count(), 0u);
}

TEST_F(CometTailTest, there_is_a_limit_to_all_stars_and_every_trail_has_its_share)
{
    std::vector<Ref<Container>> skies;
    for (int i = 0; i < 20; ++i) {
        skies.push_back(root->addChild(make<Container>()));
        stars.makeTail(*skies[static_cast<size_t>(i)]->addChild(make<Quad>(20, 20)), 1);
    }
    std::map<const Container*, size_t> seen;
    constexpr size_t LOOKS = 100; // over half a minute, so that chance evens out
    for (size_t i = 0; i < LOOKS; ++i) {
        play(0.3);
        size_t all = 0;
        for (const Ref<Container>& sky : skies) {
            all += sky->childCount() - 1;
            seen[sky.get()] += sky->childCount() - 1;
        }
        EXPECT_LE(all, CometTail::MOST_STARS);
    }
    for (const auto& [sky, count] : seen)
        EXPECT_GT(count, LOOKS * CometTail::MOST_STARS / skies.size() / 4); // at least a quarter of an even share
}

TEST_F(CometTailTest, a_target_may_go_at_any_time)
{
    stars.makeTail(*comet, 1);
    comet->dispose();
    play(0.1);
    EXPECT_EQ(sky->childCount(), 0u);
    stars.makeHit(*comet, true);
    EXPECT_EQ(sky->childCount(), 0u);

    stars.makeTail(*sky->addChild(make<Quad>(9, 9)), 1);
    play(0.1);
    sky->dispose(); // with all stars in it
    play(0.1);
}

} // namespace
