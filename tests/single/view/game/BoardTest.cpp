#include "view/game/Board.h"

#include "TestFolder.h"
#include "app/Application.h"
#include "base/Missing.h"
#include "display/Quad.h"
#include "events/BoardEvent.h"
#include "events/GameEvent.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "managers/StorageManager.h"
#include "model/GameModel.h"
#include "model/Serializer.h"
#include "model/UserModel.h"
#include "systems/board/BoardConfig.h"
#include "utils/AlignUtil.h"
#include "view/game/elements/CometTail.h"
#include "view/game/elements/TileClips.h"

#include <gtest/gtest.h>
#include <optional>

namespace {

/// A stage with the pictures and clips of the level screen.
struct BoardTest : testing::Test, Owner, IGameScreen {
    TestFolder folder;
    Application application{{.width = 768,
                             .height = 1366,
                             .isHeld = true,
                             .decodesLate = true,
                             .packagedFolder = "build/content",
                             .privateFolder = folder.path()}};
    Ref<Container> root = make<Container>();
    Renderer renderer{[this] { return root; }, {0, 0, 768, 1366}};
    EventSender dispatcher;
    AssetsManager assets;
    SoundsManager sounds;
    LangManager texts;
    StorageManager storage;
    UserModel user{dispatcher};
    GameModel game{dispatcher};
    CometTail stars;
    std::optional<TileClips> clips;
    std::set<std::string> missing; // what a test asks for in vain

    void SetUp() override
    {
        AssetsManager::BASE_PATH = "";
        AlignUtil::STAGE_WIDTH = 768;
        AlignUtil::STAGE_HEIGHT = 1366;
        renderer.start();
        user.loadUserData({});
        std::vector<std::string> paths;
        for (const char* file : {"common-0.png", "common-0.xml", "game.png", "game.xml", "animations/GameBase.zip",
                                 "animations/GameAll.zip"})
            paths.push_back(std::string("/assets/graphics/mobile/") + file);
        assets.loadAssets(*this, paths);
        sounds.loadSoundsPackage(*this, "assets/sounds/SoundsM");
        play(1);
        clips.emplace();
    }
    void TearDown() override
    {
        endOwnership();
        root->removeChildren();
        EXPECT_EQ(Missing::all(), missing);
    }

    Container& playground() override { return *root; }
    void play(double seconds) { application.play(seconds); }
    Ref<Board> board(const std::string& layout)
    {
        LevelVO level;
        level.layout = Serializer::deserializeLayout(layout);
        const Ref<Board> board = root->addChild(make<Board>(level, dispatcher, *this));
        for (const Ref<Tile>& tile : board->allTiles())
            tile->setVisible(true);
        return board;
    }
    Ref<Tile> tile(const std::string& symbol = "11", ITile::Task task = ITile::Task::NONE)
    {
        const Ref<Tile> tile = root->addChild(make<Tile>(TilePlace{}));
        tile->setSymbol(symbol);
        tile->setTask(task);
        tile->updateDisplay();
        return tile;
    }
    /// What is seen at a place of the stage.
    Color colorAt(Point place) const
    {
        const Pixels picture = Application::current().picture();
        const size_t at =
            4 * (static_cast<size_t>(place.y) * static_cast<size_t>(picture.width) + static_cast<size_t>(place.x));
        return Color{picture.rgba[at]} << 16 | Color{picture.rgba[at + 1]} << 8 | picture.rgba[at + 2];
    }
    static bool isShown(const Ref<Clip>& clip, const Tile& tile) { return clip->parent() && clip->isInside(tile); }
};

TEST_F(BoardTest, each_tile_hides_the_edge_of_those_left_of_it_and_above_it)
{
    // Also half a step off, in whatever order the level lists them.
    for (const char* layout :
         {"0.0,2.0,0.2,2.2", "2.2,0.2,2.0,0.0", "2.1,0.0,0.2,4.0,2.3,4.2", "1.2,0.0,2.0,3.2,0.4"}) {
        const Ref<Board> board = this->board(layout);
        const auto& tiles = board->allTiles();
        for (size_t upper = 0; upper < tiles.size(); ++upper)
            for (size_t lower = 0; lower < upper; ++lower) {
                const TilePlace &a = tiles[lower]->place, &b = tiles[upper]->place;
                EXPECT_FALSE(std::abs(a.posY - b.posY) < 2 && b.posX < a.posX) << layout;
                EXPECT_FALSE(std::abs(a.posX - b.posX) < 2 && b.posY < a.posY) << layout;
                EXPECT_LT(*tiles[lower]->parent()->indexOf(*tiles[lower]),
                          *tiles[upper]->parent()->indexOf(*tiles[upper]));
            }
    }
}

TEST_F(BoardTest, a_board_fills_its_space_but_never_grows_beyond_its_largest_size)
{
    const Rect space{20, 200, 728, 1000};
    const struct {
        const char* layout;
        double scale;
    } cases[] = {
        {"0.0,2.0", 1.5},
        {"0.0,20.0", 728.0 / 758},              // as wide as the space
        {"4.0,4.22|4.0", 1000.0 / (1042 + 10)}, // as high, with what the upper layer sticks out
    };
    for (const auto& [layout, scale] : cases) {
        const Ref<Board> board = this->board(layout);
        board->fitInto(space);
        EXPECT_NEAR(board->scaleX(), scale, 1e-9) << layout;
        const Point middle = board->matrix() * board->tilesArea().center();
        EXPECT_NEAR(middle.x, space.center().x, 1e-9) << layout;
        EXPECT_NEAR(middle.y, space.center().y, 1e-9) << layout;
    }
}

TEST_F(BoardTest, tiles_fly_in_when_the_game_starts_and_then_play_begins)
{
    for (const int number : {1, 5}) { // the first board is given more time
        LevelVO level;
        level.number = number;
        level.layout =
            Serializer::deserializeLayout("0.0,2.0,4.0,6.0,8.0,10.0,12.0,14.0,0.2,2.2,4.2,6.2,8.2,10.2|0.0,2.0,"
                                          "4.0,6.0,8.0,10.0,12.0,14.0,0.2,2.2,4.2,6.2,8.2,10.2");
        const Ref<Board> board = root->addChild(make<Board>(level, dispatcher, *this));
        board->fitInto({0, 300, 768, 700});
        std::vector<std::string> told;
        const auto tell = [&told](const TutorialEvent& event) { told.push_back(event.triggerValue.text()); };
        dispatcher.addListener<TutorialEvent>(TutorialEvent::TRIGGER_TUTORIAL, *board, tell);
        dispatcher.addListener<BoardEvent>(BoardEvent::BOARD_START, *board,
                                           [&told](const BoardEvent&) { told.push_back("start"); });

        play(0.2);
        for (const Ref<Tile>& tile : board->allTiles())
            ASSERT_FALSE(tile->isVisible());
        dispatcher.send(GameEvent::GAME_STARTED);
        dispatcher.send(GameEvent::GAME_STARTED); // flies once
        double seconds = 0;
        for (; seconds < 3 && told.empty(); seconds += 0.05)
            play(0.05);
        EXPECT_GT(seconds, 0.2) << "they are seen to fly";
        play(0.05);
        EXPECT_EQ(told, (std::vector<std::string>{"start", std::to_string(number), std::to_string(number)}));
        play(0.3);
        for (const Ref<Tile>& tile : board->allTiles()) {
            EXPECT_TRUE(tile->isVisible());
            EXPECT_EQ(tile->position(), tile->crd());
        }
        board->reshuffle(false, [] {});
        play(0.7);
        for (const Ref<Tile>& tile : board->allTiles()) {
            const Point place = tile->toGlobal({});
            EXPECT_GT(std::hypot(place.x - 384, place.y - 683), 1366); // beyond the screen
        }
        board->dispose();
    }
}

TEST_F(BoardTest, a_point_of_interest_shows_its_tiles_at_once)
{
    LevelVO level;
    level.mode = LevelVO::POI;
    level.layout = Serializer::deserializeLayout("0.0,2.0");
    const Ref<Board> board = root->addChild(make<Board>(level, dispatcher, *this));
    EXPECT_TRUE(board->allTiles()[0]->isVisible());
    dispatcher.send(GameEvent::GAME_STARTED);
    play(0.02);
    EXPECT_EQ(board->allTiles()[0]->position(), Point());
}

TEST_F(BoardTest, tiles_become_free_as_others_leave)
{
    const Ref<Board> board = this->board("0.0,2.0,4.0|2.0");
    board->updateSelectableTiles();
    const Ref<Tile> middle = board->allTiles()[1], top = board->allTiles()[3], left = board->allTiles()[0];
    EXPECT_FALSE(middle->selectable());
    EXPECT_TRUE(top->selectable());
    const Point seen = top->toGlobal({});
    board->destroyPair({top.get(), left.get()});
    board->destroyPair({top.get()}); // a second finger
    EXPECT_TRUE(middle->selectable());
    EXPECT_EQ(top->toGlobal({}), seen); // it leaves from where it lay
    EXPECT_EQ(board->allTiles().size(), 2u);
    top->select();
    EXPECT_FALSE(top->isSelected()); // it is out of play
}

TEST_F(BoardTest, the_way_of_a_board_leads_to_its_end_while_its_tiles_go)
{
    LevelVO level;
    level.rigEnabled = true;
    level.layout = Serializer::deserializeLayout("0.0,2.0,4.0,6.0,0.2,2.2,4.2,6.2|2.0,4.0,2.2,4.2");
    const Ref<Board> board = root->addChild(make<Board>(level, dispatcher, *this));
    TileGrid& grid = board->boardUtils().grid();
    for (const std::vector<TilePlace>& step : board->boardUtils().way) {
        for (ITile* tile : grid.getTiles(step)) {
            ASSERT_TRUE(grid.isSelectableTile(*tile));
            board->destroyPair({static_cast<Tile*>(tile)});
        }
        EXPECT_TRUE(board->hasRemovedTiles());
        play(2);
        EXPECT_FALSE(board->hasRemovedTiles());
    }
    EXPECT_TRUE(board->allTiles().empty());
}

TEST_F(BoardTest, a_board_takes_along_what_has_left_it)
{
    const Ref<Board> board = this->board("0.0,3.0");
    board->destroyPair({board->allTiles()[0].get()});
    play(0.5);
    board->dispose();
    EXPECT_EQ(root->childCount(), 0u); // nor are there stars
    play(1);
}

/// Also for who can't tell red from green.
TEST_F(BoardTest, gems_and_hints_stand_out_on_every_face)
{
    struct Light {
        double grey, blue; // without colours; how much more of it than of what red and green look like
    };
    const auto look = [this](int width, int height) {
        const Pixels seen = application.picture();
        std::vector<Light> lights;
        for (int at = 0; at < width * height; ++at) {
            const uint8_t* color = &seen.rgba[4 * static_cast<size_t>(at / width * seen.width + at % width)];
            const double yellow = 0.3 * color[0] + 0.7 * color[1];
            lights.push_back({0.9 * yellow + 0.1 * color[2], color[2] - yellow});
        }
        return lights;
    };
    /// The part that clearly differs.
    const auto change = [](const std::vector<Light>& from, const std::vector<Light>& to, double Light::*light) {
        constexpr double CLEARLY = 60;
        double count = 0;
        for (size_t i = 0; i < from.size(); ++i)
            count += std::abs(from[i].*light - to[i].*light) > CLEARLY;
        return count / static_cast<double>(from.size());
    };
    constexpr int WIDTH = 78, HEIGHT = 96, CORNER = 30;
    constexpr double ENOUGH = 0.15;
    for (const char* face :
         {"01", "09", "11", "16", "19", "28", "31", "32", "33", "41", "43", "44", "51", "54", "61", "64"}) {
        const Ref<Tile> tile = this->tile(face);
        const auto whole = look(WIDTH, HEIGHT), corner = look(CORNER, CORNER);
        tile->hint();
        play(0.3);
        EXPECT_GT(change(whole, look(WIDTH, HEIGHT), &Light::blue), ENOUGH) << "hint on " << face;
        tile->unhint();
        tile->setTask(ITile::Task::GEM);
        tile->updateDisplay();
        EXPECT_GT(change(corner, look(CORNER, CORNER), &Light::grey), ENOUGH) << "gem on " << face;
        tile->dispose();
    }
}

TEST_F(BoardTest, a_shadow_belongs_to_a_tile_and_goes_with_it)
{
    root->addChild(make<Quad>(768, 1366));
    const Ref<Board> board = this->board("0.0,6.0");
    board->setPosition(200, 200);
    Tile& tile = *board->allTiles()[0];
    const Rect place = tile.bounds(*root), other = board->allTiles()[1]->bounds(*root);
    const auto lightBeside = [this](const Rect& face) {
        const Pixels seen = application.picture();
        const Point beside{face.right() + 4, face.center().y};
        return seen.rgba[4 * (static_cast<size_t>(beside.y) * static_cast<size_t>(seen.width) +
                              static_cast<size_t>(beside.x))];
    };
    play(0.05);
    const int shaded = lightBeside(place);
    EXPECT_LT(shaded, 250);
    tile.parent()->addChild(make<Container>()); // a star, or a clip
    tile.playDestroyAnimation(true);
    play(1);
    EXPECT_EQ(lightBeside(place), 255);
    EXPECT_EQ(lightBeside(other), shaded);
}

TEST_F(BoardTest, a_tile_leaves_as_it_should_whatever_it_did_before)
{
    const Ref<Tile> tile = this->tile("11", ITile::Task::GEM);
    const Point home = tile->bounds(*root).center();
    tile->errorShake(0, 0.1, 7);
    tile->showRedHint();
    tile->select();
    play(0.1);
    tile->deactivate();
    tile->playMatchAnimation(1);
    for (int moment = 0; moment < 3; ++moment) {
        const Point seen = tile->bounds(*root).center(); // it turns about its middle
        EXPECT_NEAR(seen.x, home.x, 8);
        EXPECT_NEAR(seen.y, home.y, 8);
        play(0.13);
    }
}

/// A level may hide what is under other tiles.
TEST_F(BoardTest, a_covered_bomb_looks_like_any_covered_tile)
{
    const Ref<Tile> bomb = this->tile();
    const Point face{30, 60};
    bomb->hideSymbol(true);
    play(0.1);
    const Color blank = colorAt(face);
    bomb->setHelper(ITile::INCIDENTAL_BOMB);
    bomb->updateDisplay();
    play(0.1);
    EXPECT_EQ(colorAt(face), blank);
    bomb->hideSymbol(false);
    play(0.1);
    EXPECT_NE(colorAt(face), blank);
}

TEST_F(BoardTest, a_bomb_takes_all_that_match)
{
    const Ref<Board> board = this->board("0.0,4.0,8.0,12.0,16.0");
    const auto& tiles = board->allTiles();
    const char* symbols[] = {"51", "11", "53", "61", ""};
    for (size_t i = 0; i < tiles.size(); ++i)
        tiles[i]->setSymbol(symbols[i]);
    tiles[4]->setTask(ITile::Task::GOLD);
    EXPECT_TRUE(board->doBombClick(*tiles[4]).empty());
    EXPECT_EQ(board->doBombClick(*tiles[0]), (std::vector<Tile*>{tiles[0].get(), tiles[2].get()}));
    EXPECT_TRUE(board->doBombClick(*tiles[2]).empty()); // it is one already
    EXPECT_EQ(tiles[2]->symbol(), "h");
    EXPECT_FALSE(tiles[1]->isHelper());
    play(1.1);
}

TEST_F(BoardTest, every_tile_has_its_pictures)
{
    for (const char* symbol : BoardConfig::TILE_SET_FULL)
        tile(symbol);
    for (const ITile::Task task : {ITile::Task::GOLD, ITile::Task::GEM})
        for (const char* helper : {"", ITile::INCIDENTAL_BOMB, ITile::INCIDENTAL_HINT}) {
            const Ref<Tile> one = tile("11", task);
            if (*helper)
                one->setHelper(helper);
            one->updateDisplay();
            one->hint();
            one->playBestMatch();
        }
    tile()->setExtraTime();
    play(3); // the hints go round
}

TEST_F(BoardTest, the_veil_of_blocked_tiles_follows_the_lamp)
{
    const Ref<Tile> tile = this->tile("");
    const Point face{30, 60};
    play(0.1);
    const Color bright = colorAt(face);
    tile->setSelectable(false);
    play(0.1);
    const Color usual = colorAt(face);
    EXPECT_NE(usual, bright);
    tile->lamp(true);
    play(0.3);
    EXPECT_LT(colorAt(face) >> 16, (usual >> 16) * 3 / 4);
    tile->setSelectable(true); // a neighbour went
    play(0.3);
    EXPECT_EQ(colorAt(face), bright);
    tile->lamp(false);
    tile->setSelectable(false);
    play(0.3);
    EXPECT_EQ(colorAt(face), usual);
    TileView::CLICKABLE_TILES_REVEAL = true;
    tile->setSelectable(true);
    tile->setSelectable(false);
    play(0.1);
    EXPECT_LT(colorAt(face) >> 16, (usual >> 16) * 3 / 4);
}

TEST_F(BoardTest, two_clicks_are_shared_by_all_tiles)
{
    const Ref<Tile> one = tile(), two = tile(), three = tile();
    one->select();
    const Ref<Clip> second = clips->click(false);
    two->select();
    EXPECT_TRUE(isShown(second, *two));
    three->select();
    EXPECT_TRUE(isShown(second, *three)); // taken away from the second tile
    three->dispose();
    EXPECT_FALSE(second->isDisposed());
    play(0.5);
    one->deselect();
    one->select();
    EXPECT_TRUE(one->isSelected());
    play(0.5);
    EXPECT_FALSE(second->parent());
}

TEST_F(BoardTest, a_matched_tile_goes_with_stars_and_leaves_nothing_behind)
{
    for (const bool hasGem : {false, true}) {
        const Ref<Tile> tile = this->tile("11", hasGem ? ITile::Task::GEM : ITile::Task::NONE);
        tile->hint();
        tile->deactivate();
        tile->playMatchAnimation(0.8);
        play(0.5);
        EXPECT_EQ(root->childCount() > 1, !hasGem) << "a trail behind tiles without a gem";
        int ends = 0;
        tile->whenDestroyed(*this, [&] { ends += tile->isDisposed(); });
        tile->playDestroyAnimation(true);
        EXPECT_GE(root->childCount(), 6u);
        play(0.5);
        EXPECT_EQ(ends, 1);
        tile->dispose();
        EXPECT_EQ(ends, 1);
        play(3);
        EXPECT_EQ(root->childCount(), 0u);
    }
}

TEST_F(BoardTest, a_tile_in_flight_calls_no_board_that_is_gone)
{
    const Ref<Tile> tile = this->tile();
    {
        const Ref<Board> board = this->board("0.0");
        tile->whenDestroyed(*board, [] { ADD_FAILURE(); });
        tile->playDestroyAnimation(false);
        board->dispose();
    }
    play(0.5);
    EXPECT_TRUE(tile->isDisposed());
}

TEST_F(BoardTest, a_golden_tile_gives_its_diamond_to_the_screen)
{
    const Ref<Tile> tile = this->tile("", ITile::Task::GOLD);
    int ends = 0;
    tile->showDiamond(*this, [&ends] { ++ends; });
    const Ref<Clip> diamond = tile->goldAnimation();
    tile->deactivate();
    tile->playMatchAnimation(1);
    tile->playGoldenAnimation(4);
    EXPECT_EQ(diamond->parent(), root.get());
    EXPECT_EQ(ends, 0);
    play(1.2);
    EXPECT_EQ(ends, 1);
    EXPECT_FALSE(tile->isDisposed()); // whoever counts the pair takes it
}

TEST_F(BoardTest, a_blocked_tile_shakes_and_comes_home_also_when_it_is_tapped_again)
{
    const Ref<Tile> tile = this->tile();
    const double home = tile->bounds(*root).x;
    tile->errorShake(0, 0.1, 7);
    play(0.03);
    EXPECT_LT(tile->bounds(*root).x, home);
    tile->errorShake(0, 0.1, 7);
    play(0.5);
    EXPECT_EQ(tile->bounds(*root).x, home);
}

TEST_F(BoardTest, the_marks_of_a_tutorial_go_with_it)
{
    const Ref<Board> board = this->board("0.0");
    const auto seen = [this] { return application.picture().rgba; };
    play(0.5);
    const auto plain = seen();
    board->allTiles()[0]->showRedHint();
    const auto hinted = seen();
    EXPECT_NE(hinted, plain);
    board->allTiles()[0]->showTutorialDisabler();
    EXPECT_EQ(seen(), hinted) << "it darkens softly";
    play(0.4);
    const auto dark = seen();
    EXPECT_NE(dark, hinted);
    dispatcher.send(TutorialEvent::TUTORIAL_OVER);
    board->allTiles()[0]->showRedHint();
    board->allTiles()[0]->showTutorialDisabler(); // by the next step, for which it stays as dark
    for (int i = 0; i < 20; ++i, play(0.02))
        EXPECT_EQ(seen(), dark) << i;
    dispatcher.send(TutorialEvent::TUTORIAL_OVER);
    play(0.4);
    EXPECT_EQ(seen(), plain);
}

TEST_F(BoardTest, an_empty_clip_stands_in_for_a_missing_one)
{
    const Ref<Clip> clip = root->addChild(assets.createClip("Nowhere", "GameAll"));
    clip->setLooping(false);
    int ends = 0;
    clip->addListener<ClipEvent>(ClipEvent::COMPLETE, *this, [&](const ClipEvent&) {
        ++ends;
        clip->playFrom(5); // as a hint does
    });
    clip->playFrom(1);
    EXPECT_EQ(ends, 0);
    play(0.1);
    EXPECT_GE(ends, 2);
    EXPECT_LE(ends, 8); // once a frame
    clip->dispose();
    missing = {"clip GameAll/Nowhere"};
}

} // namespace
