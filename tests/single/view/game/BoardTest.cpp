/*
 * Tests a board and its tiles with real pictures and clips, mostly by stepping the animations and
 * then reading positions, views or pixels. SetUp loads the assets and lets time pass until they
 * are there, and only then creates the clips that the tiles share. Tests use either a whole board
 * from createBoard or a single tile that createTile places directly on the root. TearDown compares
 * the requested but missing assets with the expected ones, so a test can fail there even if it
 * contains no check of its own.
 */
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

/// A display stage with the pictures and clips that a board needs.
struct BoardTest : testing::Test, Owner, IGameScreen {
    // Members are constructed in the order of their declaration and destroyed in reverse. The
    // folder therefore exists before the application takes its path and is still there when the
    // application ends.
    TestFolder folder;
    Application application{{.width = 768,
                             .height = 1366,
                             .isClockHeld = true,
                             .decodesPicturesOnDemand = true,
                             .packagedFolder = "build/content",
                             .writableFolder = folder.path()}};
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
    // Optional because the clips can't be created together with the other members: their pictures
    // are loaded only in SetUp.
    std::optional<TileClips> clips;
    std::set<std::string> missing; // pictures and clips that the test requests although they don't exist

    void SetUp() override
    {
        AssetsManager::BASE_PATH = "";
        // These sizes are static and must agree with the size of the application above, since the
        // tests calculate with 768 by 1366.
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
        // Loading needs time to pass. The clips in the next line must not be created before it has
        // ended.
        play(1);
        clips.emplace();
    }
    void TearDown() override
    {
        removeCallbacks();
        root->removeChildren();
        // Makes each test also a search for missing pictures and clips. A test that requests one
        // on purpose has to enter it in `missing` before it ends.
        EXPECT_EQ(Missing::all(), missing);
    }

    Container& playground() override { return *root; }
    void play(double seconds) { application.play(seconds); }
    Ref<Board> createBoard(const std::string& layout)
    {
        LevelVO level;
        level.layout = Serializer::deserializeLayout(layout);
        const Ref<Board> board = root->addChild(make<Board>(level, dispatcher, *this));
        // Tiles of a normal level stay invisible until the game has started. Tests that use this
        // method don't wait for that, so the tiles are shown here.
        for (const Ref<Tile>& tile : board->allTiles())
            tile->setVisible(true);
        return board;
    }
    Ref<Tile> createTile(const std::string& symbol = "11", ITile::Task task = ITile::Task::NONE)
    {
        const Ref<Tile> tile = root->addChild(make<Tile>(TilePlace{}));
        tile->setSymbol(symbol);
        tile->setTask(task);
        tile->updateDisplay();
        return tile;
    }
    Color colorAt(Point pixel) const
    {
        const Pixels picture = Application::current().picture();
        // The picture is stored row by row with four bytes for each pixel. For pixel (30, 60) in a
        // picture 768 wide, the offset is 4 * (60 * 768 + 30) = 184440.
        const size_t offset =
            4 * (static_cast<size_t>(pixel.y) * static_cast<size_t>(picture.width) + static_cast<size_t>(pixel.x));
        // Packs red, green and blue into one number and drops the alpha value. Shifting the result
        // right by 16 gives red alone.
        return Color{picture.rgba[offset]} << 16 | Color{picture.rgba[offset + 1]} << 8 | picture.rgba[offset + 2];
    }
    static bool isShown(const Ref<Clip>& clip, const Tile& tile)
    {
        return clip->parent() && clip->isDescendantOf(tile);
    }
};

TEST_F(BoardTest, tiles_are_drawn_from_left_to_right_and_from_top_to_bottom)
{
    // Some tiles are shifted by half a tile. The order in the layout must not matter.
    for (const char* layout :
         {"0.0,2.0,0.2,2.2", "2.2,0.2,2.0,0.0", "2.1,0.0,0.2,4.0,2.3,4.2", "1.2,0.0,2.0,3.2,0.4"}) {
        const Ref<Board> board = createBoard(layout);
        const auto& tiles = board->allTiles();
        for (size_t upper = 0; upper < tiles.size(); ++upper)
            for (size_t lower = 0; lower < upper; ++lower) {
                const TilePlace &a = tiles[lower]->place, &b = tiles[upper]->place;
                // A tile covers two units in each direction, so a distance below 2 means that the
                // rows or columns overlap. Of two such tiles, the left or upper one must come
                // first: 0.0 before 2.1, for example, whose rows differ by only one unit.
                EXPECT_FALSE(std::abs(a.posY - b.posY) < 2 && b.posX < a.posX) << layout;
                EXPECT_FALSE(std::abs(a.posX - b.posX) < 2 && b.posY < a.posY) << layout;
                // Children with a higher index are drawn later, so the order in the list must also
                // be the order of the views.
                EXPECT_LT(*tiles[lower]->parent()->indexOf(*tiles[lower]),
                          *tiles[upper]->parent()->indexOf(*tiles[upper]));
            }
    }
}

TEST_F(BoardTest, a_board_fits_into_its_area_and_has_a_maximum_size)
{
    const Rect area{20, 200, 728, 1000};
    const struct {
        const char* layout;
        double scale;
    } cases[] = {
        {"0.0,2.0", 1.5},
        {"0.0,20.0", 728.0 / 758},              // limited by the width of the area
        {"4.0,4.22|4.0", 1000.0 / (1042 + 10)}, // limited by the height, which includes the offset of the upper layer
    };
    for (const auto& [layout, scale] : cases) {
        const Ref<Board> board = createBoard(layout);
        board->fitInto(area);
        EXPECT_NEAR(board->scaleX(), scale, 1e-9) << layout;
        // The board's matrix converts the centre of its tiles to the coordinates of the area, so
        // the tiles themselves must be centred and not just the board's origin.
        const Point middle = board->matrix() * board->tilesBounds().center();
        EXPECT_NEAR(middle.x, area.center().x, 1e-9) << layout;
        EXPECT_NEAR(middle.y, area.center().y, 1e-9) << layout;
    }
}

TEST_F(BoardTest, tiles_fly_in_and_then_the_game_begins)
{
    for (const int number : {1, 5}) { // the tiles of the first level fly in more slowly
        LevelVO level;
        level.number = number;
        level.layout =
            Serializer::deserializeLayout("0.0,2.0,4.0,6.0,8.0,10.0,12.0,14.0,0.2,2.2,4.2,6.2,8.2,10.2|0.0,2.0,"
                                          "4.0,6.0,8.0,10.0,12.0,14.0,0.2,2.2,4.2,6.2,8.2,10.2");
        const Ref<Board> board = root->addChild(make<Board>(level, dispatcher, *this));
        board->fitInto({0, 300, 768, 700});
        std::vector<std::string> events;
        const auto addTrigger = [&events](const TutorialEvent& event) { events.push_back(event.triggerValue.text()); };
        // Both listeners belong to the board and refer to the local `events`. The board is
        // disposed at the end of each round, before that vector goes away.
        dispatcher.addListener<TutorialEvent>(TutorialEvent::TRIGGER_TUTORIAL, *board, addTrigger);
        dispatcher.addListener<BoardEvent>(BoardEvent::BOARD_START, *board,
                                           [&events](const BoardEvent&) { events.push_back("start"); });

        play(0.2);
        for (const Ref<Tile>& tile : board->allTiles())
            ASSERT_FALSE(tile->isVisible());
        dispatcher.send(GameEvent::GAME_STARTED);
        dispatcher.send(GameEvent::GAME_STARTED); // a second event must not start the animation again
        double seconds = 0;
        // Advances in small steps until the first event arrives. The limit of 3 seconds lets the
        // test fail instead of running forever if none comes.
        for (; seconds < 3 && events.empty(); seconds += 0.05)
            play(0.05);
        EXPECT_GT(seconds, 0.2) << "the animation takes some time";
        play(0.05);
        EXPECT_EQ(events, (std::vector<std::string>{"start", std::to_string(number), std::to_string(number)}));
        play(0.3);
        for (const Ref<Tile>& tile : board->allTiles()) {
            EXPECT_TRUE(tile->isVisible());
            EXPECT_EQ(tile->position(), tile->crd());
        }
        board->reshuffle(false, [] {});
        play(0.7);
        for (const Ref<Tile>& tile : board->allTiles()) {
            const Point position = tile->toGlobal({});
            // The corners of the screen are about 784 away from its middle. A distance above 1366
            // therefore leaves the whole tile outside, wherever it flew.
            EXPECT_GT(std::hypot(position.x - 384, position.y - 683), 1366); // outside the screen
        }
        board->dispose();
    }
}

TEST_F(BoardTest, tiles_of_a_house_do_not_fly_in)
{
    LevelVO level;
    level.mode = LevelVO::POI_LEVEL;
    level.layout = Serializer::deserializeLayout("0.0,2.0");
    const Ref<Board> board = root->addChild(make<Board>(level, dispatcher, *this));
    // Visible without GAME_STARTED, unlike the tiles of a normal level. The event must then leave
    // the tile where it is.
    EXPECT_TRUE(board->allTiles()[0]->isVisible());
    dispatcher.send(GameEvent::GAME_STARTED);
    play(0.02);
    EXPECT_EQ(board->allTiles()[0]->position(), Point());
}

TEST_F(BoardTest, removing_tiles_frees_others)
{
    const Ref<Board> board = createBoard("0.0,2.0,4.0|2.0");
    // This board isn't started, so the state of its tiles has to be calculated once by hand. After
    // that, destroyPair keeps it up to date.
    board->updateSelectableTiles();
    // The references are taken before the removal, as the indices of the list change with it. The
    // middle tile is covered by the top one and has neighbours on both sides.
    const Ref<Tile> middle = board->allTiles()[1], top = board->allTiles()[3], left = board->allTiles()[0];
    EXPECT_FALSE(middle->selectable());
    EXPECT_TRUE(top->selectable());
    const Point position = top->toGlobal({});
    board->destroyPair({top.get(), left.get()});
    board->destroyPair({top.get()}); // as if a second finger had tapped the same tile
    EXPECT_TRUE(middle->selectable());
    EXPECT_EQ(top->toGlobal({}), position); // the animation of a removed tile starts at its position on the board
    EXPECT_EQ(board->allTiles().size(), 2u);
    top->select();
    EXPECT_FALSE(top->isSelected()); // removed tiles can't be selected
}

TEST_F(BoardTest, the_solution_of_a_board_removes_all_tiles)
{
    LevelVO level;
    level.rigEnabled = true;
    level.layout = Serializer::deserializeLayout("0.0,2.0,4.0,6.0,0.2,2.2,4.2,6.2|2.0,4.0,2.2,4.2");
    const Ref<Board> board = root->addChild(make<Board>(level, dispatcher, *this));
    TileGrid& grid = board->boardUtils().grid();
    // Each step of `way` names the places of tiles to remove, and the steps must be taken in this
    // order, because later tiles become free only through earlier ones.
    for (const std::vector<TilePlace>& step : board->boardUtils().way) {
        for (ITile* tile : grid.getTiles(step)) {
            // Tiles are removed one at a time, so the second tile of a step is checked after the
            // first has already gone.
            ASSERT_TRUE(grid.isSelectableTile(*tile));
            board->destroyPair({static_cast<Tile*>(tile)});
        }
        EXPECT_TRUE(board->hasRemovedTiles());
        play(2);
        EXPECT_FALSE(board->hasRemovedTiles());
    }
    EXPECT_TRUE(board->allTiles().empty());
}

TEST_F(BoardTest, disposing_a_board_also_disposes_removed_tiles)
{
    const Ref<Board> board = createBoard("0.0,3.0");
    board->destroyPair({board->allTiles()[0].get()});
    // Stops in the middle of the animation, when the removed tile is no longer in the board's list
    // but still has views.
    play(0.5);
    board->dispose();
    EXPECT_EQ(root->childCount(), 0u); // the stars are also gone
    // Gives callbacks that were left behind a chance to run and fail.
    play(1);
}

/// Players who can't distinguish red and green must also see gems and hints.
TEST_F(BoardTest, gems_and_hints_are_visible_on_every_symbol)
{
    struct Light {
        // `grey`: brightness; `blue`: blue compared to the average of red and green, which look alike to these players
        double grey, blue;
    };
    const auto captureLights = [this](int width, int height) {
        const Pixels picture = application.picture();
        std::vector<Light> lights;
        for (int at = 0; at < width * height; ++at) {
            // Reads the top left part of the stage, where createTile puts the tile. With a width
            // of 78, `at` = 80 is row 1 and column 2, which is pixel 770 in a picture 768 wide.
            const uint8_t* color = &picture.rgba[4 * static_cast<size_t>(at / width * picture.width + at % width)];
            const double yellow = 0.3 * color[0] + 0.7 * color[1];
            // White gives grey 255 and blue 0, while pure blue gives grey 25.5 and blue 255. A
            // change from one to the other is therefore visible in both values.
            lights.push_back({0.9 * yellow + 0.1 * color[2], color[2] - yellow});
        }
        return lights;
    };
    /// Returns how much of the tile (0 to 1) has clearly changed.
    const auto changedPart = [](const std::vector<Light>& from, const std::vector<Light>& to, double Light::*light) {
        constexpr double MIN_LIGHT_DIFFERENCE = 60;
        // Each comparison adds 1 or 0. `light` is a pointer to a member and selects whether blue
        // or grey is compared.
        double count = 0;
        for (size_t i = 0; i < from.size(); ++i)
            count += std::abs(from[i].*light - to[i].*light) > MIN_LIGHT_DIFFERENCE;
        return count / static_cast<double>(from.size());
    };
    constexpr int TILE_WIDTH = 78, TILE_HEIGHT = 96, CORNER = 30;
    // The whole tile has 78 * 96 = 7488 pixels, so a hint must change at least 1124 of them. In
    // the corner of 900 pixels, a gem must change more than 135.
    constexpr double MIN_CHANGED_PART = 0.15;
    for (const char* symbol :
         {"01", "09", "11", "16", "19", "28", "31", "32", "33", "41", "43", "44", "51", "54", "61", "64"}) {
        const Ref<Tile> tile = createTile(symbol);
        const auto whole = captureLights(TILE_WIDTH, TILE_HEIGHT), corner = captureLights(CORNER, CORNER);
        tile->hint();
        play(0.3);
        EXPECT_GT(changedPart(whole, captureLights(TILE_WIDTH, TILE_HEIGHT), &Light::blue), MIN_CHANGED_PART)
            << "hint on " << symbol;
        tile->unhint();
        tile->setTask(ITile::Task::GEM);
        tile->updateDisplay();
        EXPECT_GT(changedPart(corner, captureLights(CORNER, CORNER), &Light::grey), MIN_CHANGED_PART)
            << "gem on " << symbol;
        // The next tile takes the same place, so this one must be gone before its pictures are
        // captured.
        tile->dispose();
    }
}

TEST_F(BoardTest, the_shadow_of_a_tile_disappears_with_the_tile)
{
    // A white background, so that a place without a shadow has a brightness of exactly 255.
    root->addChild(make<Quad>(768, 1366));
    // Between these tiles lie four units, the width of two tiles, so the shadow of one can't
    // darken the point measured beside the other.
    const Ref<Board> board = createBoard("0.0,6.0");
    board->setPosition(200, 200);
    Tile& tile = *board->allTiles()[0];
    // Measured now, because the first tile no longer has usable bounds after its animation.
    const Rect tileBounds = tile.bounds(*root), otherBounds = board->allTiles()[1]->bounds(*root);
    const auto brightnessBeside = [this](const Rect& bounds) {
        const Pixels picture = application.picture();
        const Point beside{bounds.right() + 4, bounds.center().y};
        return picture.rgba[4 * (static_cast<size_t>(beside.y) * static_cast<size_t>(picture.width) +
                                 static_cast<size_t>(beside.x))];
    };
    play(0.05);
    const int shadowBrightness = brightnessBeside(tileBounds);
    EXPECT_LT(shadowBrightness, 250);
    tile.parent()->addChild(make<Container>()); // another view above the tile, such as a star
    tile.playDestroyAnimation(true);
    play(1);
    EXPECT_EQ(brightnessBeside(tileBounds), 255);
    EXPECT_EQ(brightnessBeside(otherBounds), shadowBrightness);
}

TEST_F(BoardTest, a_match_animation_replaces_other_animations)
{
    const Ref<Tile> tile = createTile("11", ITile::Task::GEM);
    const Point startPosition = tile->bounds(*root).center();
    // Three effects start here and are still active when the match begins. One that kept moving
    // the tile would push its centre away from the start.
    tile->errorShake(0, 0.1, 7);
    tile->showRedHint();
    tile->select();
    play(0.1);
    tile->deactivate();
    tile->playMatchAnimation(1);
    for (int moment = 0; moment < 3; ++moment) {
        // The bounds of a rotating tile change their size, so only their centre can be compared.
        const Point center = tile->bounds(*root).center(); // the tile rotates around its center
        EXPECT_NEAR(center.x, startPosition.x, 8);
        EXPECT_NEAR(center.y, startPosition.y, 8);
        play(0.13);
    }
}

/// Some levels hide the symbols of covered tiles. A covered bomb must not be recognisable.
TEST_F(BoardTest, a_covered_bomb_looks_like_other_covered_tiles)
{
    const Ref<Tile> bomb = createTile();
    const Point pixel{30, 60};
    bomb->hideSymbol(true);
    play(0.1);
    const Color blank = colorAt(pixel);
    bomb->setHelper(ITile::INCIDENTAL_BOMB);
    bomb->updateDisplay();
    play(0.1);
    EXPECT_EQ(colorAt(pixel), blank);
    // Shows that the pixel was well chosen: once the tile is uncovered, the bomb does change the
    // colour there.
    bomb->hideSymbol(false);
    play(0.1);
    EXPECT_NE(colorAt(pixel), blank);
}

TEST_F(BoardTest, a_bomb_affects_all_matching_tiles)
{
    const Ref<Board> board = createBoard("0.0,4.0,8.0,12.0,16.0");
    const auto& tiles = board->allTiles();
    const char* symbols[] = {"51", "11", "53", "61", ""};
    for (size_t i = 0; i < tiles.size(); ++i)
        tiles[i]->setSymbol(symbols[i]);
    tiles[4]->setTask(ITile::Task::GOLD);
    EXPECT_TRUE(board->doBombClick(*tiles[4]).empty());
    // The symbols 51 and 53 match, so both tiles become bombs. The result also contains the tile
    // that was clicked.
    EXPECT_EQ(board->doBombClick(*tiles[0]), (std::vector<Tile*>{tiles[0].get(), tiles[2].get()}));
    EXPECT_TRUE(board->doBombClick(*tiles[2]).empty()); // this tile is a bomb already
    EXPECT_EQ(tiles[2]->symbol(), "h");
    EXPECT_FALSE(tiles[1]->isHelper());
    // Lets the animations run, so that TearDown also notices pictures that are requested only by
    // them.
    play(1.1);
}

TEST_F(BoardTest, all_pictures_of_tiles_exist)
{
    // There are no checks in this test. A missing picture is found when TearDown compares the
    // lists.
    for (const char* symbol : BoardConfig::TILE_SET_FULL)
        createTile(symbol);
    for (const ITile::Task task : {ITile::Task::GOLD, ITile::Task::GEM})
        for (const char* helper : {"", ITile::INCIDENTAL_BOMB, ITile::INCIDENTAL_HINT}) {
            const Ref<Tile> one = createTile("11", task);
            if (*helper)
                one->setHelper(helper);
            one->updateDisplay();
            one->hint();
            one->playBestMatch();
        }
    createTile()->convertToTimeTile();
    play(3); // long enough for all animations of the hints
}

TEST_F(BoardTest, the_lamp_darkens_blocked_tiles)
{
    const Ref<Tile> tile = createTile("");
    const Point pixel{30, 60};
    play(0.1);
    const Color bright = colorAt(pixel);
    tile->setSelectable(false);
    play(0.1);
    const Color darkened = colorAt(pixel);
    EXPECT_NE(darkened, bright);
    tile->lamp(true);
    play(0.3);
    // Compares only red. If the blocked tile had a red value of 200 before, it must now be below
    // 150.
    EXPECT_LT(colorAt(pixel) >> 16, (darkened >> 16) * 3 / 4);
    tile->setSelectable(true); // as if a neighbour had been removed
    play(0.3);
    EXPECT_EQ(colorAt(pixel), bright);
    tile->lamp(false);
    tile->setSelectable(false);
    play(0.3);
    EXPECT_EQ(colorAt(pixel), darkened);
    // With this setting, a tile that becomes blocked again turns as dark as under the lamp,
    // although the lamp is off.
    TileView::CLICKABLE_TILES_REVEAL = true;
    tile->setSelectable(true);
    tile->setSelectable(false);
    play(0.1);
    EXPECT_LT(colorAt(pixel) >> 16, (darkened >> 16) * 3 / 4);
}

TEST_F(BoardTest, all_tiles_share_two_selection_clips)
{
    const Ref<Tile> one = createTile(), two = createTile(), three = createTile();
    one->select();
    // The first tile uses one of the two clips, so this returns the other one, which the next
    // selected tile will get.
    const Ref<Clip> secondClip = clips->unusedClickClip(false);
    two->select();
    EXPECT_TRUE(isShown(secondClip, *two));
    three->select();
    EXPECT_TRUE(isShown(secondClip, *three)); // moved there from the second tile
    three->dispose();
    // The clip is shared, so disposing the tile that shows it must only take it away from there.
    EXPECT_FALSE(secondClip->isDisposed());
    play(0.5);
    one->deselect();
    one->select();
    EXPECT_TRUE(one->isSelected());
    play(0.5);
    EXPECT_FALSE(secondClip->parent());
}

TEST_F(BoardTest, a_matched_tile_disappears_with_stars_and_leaves_no_views)
{
    for (const bool hasGem : {false, true}) {
        const Ref<Tile> tile = createTile("11", hasGem ? ITile::Task::GEM : ITile::Task::NONE);
        tile->hint();
        tile->deactivate();
        tile->playMatchAnimation(0.8);
        play(0.5);
        EXPECT_EQ(root->childCount() > 1, !hasGem) << "only tiles without a gem have a trail of stars";
        int endCount = 0;
        // Adds 1 only if the tile is already disposed when the callback runs, so the count checks
        // the order as well as the call.
        tile->callWhenDestroyed(*this, [&] { endCount += tile->isDisposed(); });
        tile->playDestroyAnimation(true);
        EXPECT_GE(root->childCount(), 6u);
        play(0.5);
        EXPECT_EQ(endCount, 1);
        // A second disposal must neither fail nor call the callback again.
        tile->dispose();
        EXPECT_EQ(endCount, 1);
        play(3);
        EXPECT_EQ(root->childCount(), 0u);
    }
}

TEST_F(BoardTest, the_callback_of_a_removed_tile_is_not_called_after_its_board_was_disposed)
{
    const Ref<Tile> tile = createTile();
    {
        const Ref<Board> board = createBoard("0.0");
        // The callback belongs to the board, while the tile is a child of the root. The board can
        // therefore go first, and the tile still has to finish its animation and dispose itself.
        tile->callWhenDestroyed(*board, [] { ADD_FAILURE(); });
        tile->playDestroyAnimation(false);
        board->dispose();
    }
    play(0.5);
    EXPECT_TRUE(tile->isDisposed());
}

TEST_F(BoardTest, the_diamond_of_a_golden_tile_moves_to_the_screen)
{
    const Ref<Tile> tile = createTile("", ITile::Task::GOLD);
    int endCount = 0;
    tile->playDiamondAnimation(*this, [&endCount] { ++endCount; });
    const Ref<Clip> diamond = tile->goldAnimation();
    tile->deactivate();
    tile->playMatchAnimation(1);
    tile->playGoldenAnimation(4);
    // The clip leaves the tile for the playground, so it can move across the screen independently
    // of the tile.
    EXPECT_EQ(diamond->parent(), root.get());
    EXPECT_EQ(endCount, 0);
    play(1.2);
    EXPECT_EQ(endCount, 1);
    EXPECT_FALSE(tile->isDisposed()); // the golden pair is removed when its diamonds are counted
}

TEST_F(BoardTest, a_shaken_tile_returns_to_its_position_even_if_it_is_tapped_again)
{
    const Ref<Tile> tile = createTile();
    const double startPosition = tile->bounds(*root).x;
    tile->errorShake(0, 0.1, 7);
    play(0.03);
    EXPECT_LT(tile->bounds(*root).x, startPosition);
    // Starts while the tile is displaced. A shake that took the current position as its origin
    // would leave the tile there for good.
    tile->errorShake(0, 0.1, 7);
    play(0.5);
    EXPECT_EQ(tile->bounds(*root).x, startPosition);
}

TEST_F(BoardTest, the_marks_of_a_tutorial_disappear_with_it)
{
    const Ref<Board> board = createBoard("0.0");
    const auto screenshot = [this] { return application.picture().rgba; };
    // Waits until nothing moves, because the later screenshots are compared with this one byte by
    // byte.
    play(0.5);
    const auto initial = screenshot();
    board->allTiles()[0]->showRedHint();
    const auto hinted = screenshot();
    EXPECT_NE(hinted, initial);
    board->allTiles()[0]->showTutorialDisabler();
    EXPECT_EQ(screenshot(), hinted) << "the tile becomes dark gradually";
    play(0.4);
    const auto dark = screenshot();
    EXPECT_NE(dark, hinted);
    // Closing and showing the marks again happens without any time between them, so the tile must
    // simply stay dark.
    dispatcher.send(TutorialEvent::TUTORIAL_CLOSED);
    board->allTiles()[0]->showRedHint();
    board->allTiles()[0]->showTutorialDisabler(); // as the next tutorial step does; the tile must not flicker
    // The first comparison comes before any time has passed and the last after 0.38 seconds, which
    // covers the time in which the tile would become bright and dark again.
    for (int i = 0; i < 20; ++i, play(0.02))
        EXPECT_EQ(screenshot(), dark) << i;
    dispatcher.send(TutorialEvent::TUTORIAL_CLOSED);
    play(0.4);
    EXPECT_EQ(screenshot(), initial);
}

TEST_F(BoardTest, a_missing_clip_is_replaced_by_an_empty_one)
{
    const Ref<Clip> clip = root->addChild(assets.createClipOrEmpty("Nowhere", "GameAll"));
    // A looping clip would start again by itself instead of ending, but this test needs the event
    // at the end.
    clip->setLooping(false);
    int endCount = 0;
    clip->addListener<ClipEvent>(ClipEvent::COMPLETE, *this, [&](const ClipEvent&) {
        ++endCount;
        clip->playFrom(5); // hints start their clips again in the same way
    });
    // The event must not come during this call. The listener starts the clip again, so an
    // immediate event would call it endlessly.
    clip->playFrom(1);
    EXPECT_EQ(endCount, 0);
    play(0.1);
    EXPECT_GE(endCount, 2);
    EXPECT_LE(endCount, 8); // at most once in each frame
    clip->dispose();
    // The request for this clip was recorded as missing, and TearDown accepts it only with this
    // entry.
    missing = {"clip GameAll/Nowhere"};
}

} // namespace
