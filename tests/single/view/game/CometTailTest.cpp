/*
 * Checks the stars that trail behind a moving view and burst out when it hits its target. A tail
 * starts with makeTail and runs until makeHit or clean, while the stars already made fade out by
 * themselves. The stars are put into the parent of the view, so the tests count the children of
 * that container. They also cover the limit shared by all tails and views that are disposed while
 * a tail is running.
 */
#include "view/game/elements/CometTail.h"

#include "codec/Json.h"
#include "core/StageTest.h"
#include "display/Quad.h"

#include <map>

namespace {

struct CometTailTest : StageTest {
    CometTail stars;
    Ref<Container> parentView = root->addChild(make<Container>());
    Ref<Quad> comet = parentView->addChild(make<Quad>(20, 20));

    CometTailTest() { assets.rawAssetManager().addTexture("particle", Texture::ofColor(8, 8, 0xffffff)); }
    // Subtracts the comet itself, so this is valid only while the comet is in parentView. Without
    // it, the unsigned result would wrap round for an empty container.
    size_t count() const { return parentView->childCount() - 1; }
};

TEST_F(CometTailTest, makeTail_adds_stars_until_makeHit)
{
    stars.makeTail(*comet, 1);
    stars.makeTail(*comet, 0); // has no effect, since there is already a tail
    play(0.1);
    const size_t starCount = count();
    // The bounds allow for four to seven ticks in a tenth of a second.
    EXPECT_GE(starCount, 8u); // two stars in each tick
    EXPECT_LE(starCount, 14u);
    EXPECT_EQ(parentView->childAt(starCount), comet.get()) << "the stars are behind the flying view";
    stars.makeHit(*comet);
    play(0.1);
    EXPECT_EQ(count(), starCount);
    play(2.5);
    EXPECT_EQ(count(), 0u);
}

TEST_F(CometTailTest, a_hit_has_one_star_more_than_the_game_data_says)
{
    // Ranges with equal ends take chance out of the result: 2 stars from the data and one more
    // make 3.
    CometTail::initData(
        *Json::read(R"({"STARS_HIT_RANGE": [2, 2], "STARS_HIT_GRAVITY": 0, "STARS_HIT_START_SCALE": [7, 7]})"));
    stars.makeHit(*comet, true);
    EXPECT_EQ(count(), 3u);
    EXPECT_EQ(parentView->childAt(0)->scaleX(), 7);
    EXPECT_EQ(CometTail::STARS_HIT->gravity, 0.15); // 0 in the game data means the default value
}

TEST_F(CometTailTest, after_clean_all_stars_stop_and_fade_out)
{
    stars.makeTail(*comet, 1);
    stars.makeHit(*comet, true);
    // Takes effect although makeTail was called before, because makeHit has ended the first tail.
    stars.makeTail(*comet, 1);
    play(0.1);
    stars.clean();
    const Ref<DisplayObject> star = parentView->childAt(0);
    const Point position = star->position();
    const size_t starCount = count();
    play(0.2);
    EXPECT_EQ(star->position(), position);
    EXPECT_EQ(count(), starCount);
    play(2.5);
    EXPECT_EQ(count(), 0u);
}

TEST_F(CometTailTest, the_number_of_stars_is_limited_and_shared_by_all_tails)
{
    std::vector<Ref<Container>> parentViews;
    for (int i = 0; i < 20; ++i) {
        // Each view gets a container of its own, so that the stars of each tail can be counted
        // separately.
        parentViews.push_back(root->addChild(make<Container>()));
        stars.makeTail(*parentViews[static_cast<size_t>(i)]->addChild(make<Quad>(20, 20)), 1);
    }
    std::map<const Container*, size_t> countSums;
    // the test lasts half a minute, so that random differences between the tails even out
    constexpr size_t SAMPLE_COUNT = 100;
    for (size_t i = 0; i < SAMPLE_COUNT; ++i) {
        play(0.3);
        size_t totalCount = 0;
        for (const Ref<Container>& parentView : parentViews) {
            totalCount += parentView->childCount() - 1;
            countSums[parentView.get()] += parentView->childCount() - 1;
        }
        EXPECT_LE(totalCount, CometTail::MAX_STARS);
    }
    // With 20 tails and a limit of 80, for example, 100 samples would give 100 * 80 / 20 / 4 = 100
    // as the lower bound.
    for (const auto& [parentView, count] : countSums)
        // each tail must have at least a quarter of the average
        EXPECT_GT(count, SAMPLE_COUNT * CometTail::MAX_STARS / parentViews.size() / 4);
}

TEST_F(CometTailTest, views_with_stars_can_be_disposed_at_any_time)
{
    stars.makeTail(*comet, 1);
    comet->dispose();
    play(0.1);
    // Uses childCount directly, because count() expects the comet to be there.
    EXPECT_EQ(parentView->childCount(), 0u);
    stars.makeHit(*comet, true);
    EXPECT_EQ(parentView->childCount(), 0u);

    stars.makeTail(*parentView->addChild(make<Quad>(9, 9)), 1);
    play(0.1);
    // The tail is still running here. The last call of play has no check after it: it only has to
    // get through the ticks without touching disposed views.
    parentView->dispose(); // also disposes the stars in this container
    play(0.1);
}

} // namespace
