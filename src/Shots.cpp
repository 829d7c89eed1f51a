/*
 * Starts the game anew for each selected pair of device and picture group, plays it forward by set
 * amounts of time and writes what is on the screen as PNG files. Shots::take chooses the pairs and
 * empties the players' folder before each; takePictureGroup then builds a ScreenshotSession and
 * calls the group's method on it. Within a session the methods share one application and one
 * player's progress, so the order of steps counts: a view is opened, time is played until it has
 * settled, the picture is taken, and panels are closed before the next view. The result is true
 * only if each group that ran took a picture and no content was missing.
 */
#include "Shots.h"

#include "GameBase.h"
#include "LevelPlayer.h"
#include "Progress.h"
#include "app/Application.h"
#include "base/Missing.h"
#include "codec/Picture.h"
#include "controller/LevelEndAnimations.h"
#include "controller/LoadController.h"
#include "events/MapInit.h"
#include "events/OpenAlertEvent.h"
#include "events/ScreenEvent.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/AssetsMap.h"
#include "model/DailyBonusModel.h"
#include "model/EndGameLoopModel.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "native/DebugCommands.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "services/ScreensMap.h"
#include "text/Fonts.h"
#include "time/Random.h"
#include "ui/Panel.h"
#include "view/game/Game.h"
#include "view/panels/account/LocalesPanel.h"
#include "view/panels/events/ExampleEvents.h"
#include "view/panels/merchant/MerchantExample.h"
#include "view/panels/story/StoryMobilePanel.h"
#include "view/screens/GameScreen.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <ranges>
#include <stdexcept>
#include <system_error>

namespace {

// The name selects the device with the option "device", ends each picture's file name and names
// the folder of the player's data.
struct Device {
    const char* name;
    int width, height;
    // Shots::take writes it into device.json unescaped, so it must not contain quotes or
    // backslashes.
    const char* model = "Desk";
};
constexpr Device DEVICES[] = {{"phone", 720, 1560},
                              {"phone-wide", 1560, 720},
                              {"phone-notch", 1080, 2400, "iPhone 13"},
                              {"tablet", 1200, 1600},
                              {"tablet-wide", 1600, 1200}};

/// Alerts that need pictures which are only loaded in a level, so a level is started before they are opened.
const std::string_view LEVEL_ALERTS[] = {
    OpenAlertEvent::LEVEL_GOAL_ALERT.name,        OpenAlertEvent::EXIT_GAME_ALERT.name,
    OpenAlertEvent::PAUSED_GAME_ALERT.name,       OpenAlertEvent::OUT_OF_TIME_ALERT.name,
    OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT.name, OpenAlertEvent::OUT_OF_MOVES_TIME_ALERT.name,
    OpenAlertEvent::OUT_OF_MOVES_ALERT.name,      OpenAlertEvent::OUT_OF_CHEST_TIME_ALERT.name};

/// Tutorials that are shown on a panel: the id or trigger of the tutorial, and the panel with its example state. All
/// others are shown on a level or a map.
struct PanelTutorial {
    // The name is compared with both the id and the first trigger of a tutorial, and the first row
    // that fits is taken. An example may be empty and is handed to EventsMap::open like that.
    std::string_view name, panel, example;
};
constexpr PanelTutorial PANEL_TUTORIALS[] = {
    {"poi1_start", OpenPanelEvent::POI_START_PANEL.name, "locked"},
    {"poi2_start", OpenPanelEvent::POI_START_PANEL.name, "free"},
    {"poi3_start", OpenPanelEvent::POI_START_PANEL.name, "owned"},
    {"poiUnlockPanel", OpenPanelEvent::POI_UNLOCK_PANEL.name, ""},
    {"levelStartPanel", OpenPanelEvent::LEVEL_START_PANEL.name, "medium"},
    {"chestsPanel", OpenPanelEvent::CHESTS_PANEL.name, "closed"},
    {"chestsPanelFound", OpenPanelEvent::CHESTS_PANEL.name, "closed"},
    {"noMovesPanel", OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT.name, "tutorial"},
    {"failResetTrainingProgress", OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT.name, "tutorial"},
    {"exitResetTrainingProgress", OpenAlertEvent::EXIT_GAME_ALERT.name, ""}};

constexpr double SCREEN_SETTLE_SECONDS =
    8; // after a change of screens, seconds until everything on the new one is visible
constexpr double PANEL_SETTLE_SECONDS = 1.5; // seconds until the animations of a panel have ended

/// Throws an error that lists the valid names if `wanted` is not among them.
template <class Names>
void checkOption(const std::string& kind, const std::string& wanted, const Names& names)
{
    if (std::ranges::find(names, wanted) != std::ranges::end(names))
        return;
    std::string all;
    for (const auto& name : names)
        all += " " + std::string(name);
    // The device "watch", for instance, gives: Unknown device "watch". These exist: phone
    // phone-wide phone-notch tablet tablet-wide.
    throw std::invalid_argument("Unknown " + kind + " \"" + wanted + "\". These exist:" + all);
}

// One run of the game on one device, for one group of pictures. The order of the members matters:
// the folder and the device are set before the application, whose settings are made from them, and
// the player, who passes time on the application, comes after it and is destroyed before it.
struct ScreenshotSession {
    // folder within the pictures' folder for the players' data; deleted at the end
    static constexpr const char* PLAYERS_FOLDER = ".players";

    const std::filesystem::path folder;
    // Empty without the option "open", which isViewSelected takes as a wish for every view.
    const std::string wantedView;
    // Only a reference, so the device must outlive the session; those in DEVICES do.
    const Device& device;
    Application application;
    GameBase game;
    // The clock is held, so game time passes only when it is played. The player gets the same way
    // to do that as the session uses itself.
    LevelPlayer player{[this](double seconds) { application.play(seconds); }};
    // Still zero after the group's method when no view could be opened, which takePictureGroup
    // reports as a failure.
    int pictureCount = 0;

    // The options "shots" and "content" must be there, or at() throws. The writable folder is the
    // one where Shots::take has just put device.json, so both must build the same path.
    ScreenshotSession(const std::map<std::string, std::string>& options, const Device& device)
        : folder(options.at("shots")),
          wantedView(options.contains("open") ? options.at("open") : ""),
          device(device),
          application({.title = "Kelmara",
                       .width = device.width,
                       .height = device.height,
                       .isClockHeld = true,
                       .decodesPicturesOnDemand = true,
                       .packagedFolder = options.at("content"),
                       .writableFolder = (folder / PLAYERS_FOLDER / device.name).string(),
                       .launchParameters = options})
    {
        // Each session seeds again, so the numbers drawn from here on do not depend on which
        // groups ran before.
        Random::current().seed(1); // for the same pictures each time
        if (options.contains("do"))
            DebugCommands::current().runAll(options.at("do"));
        Fonts::current().load(options.at("content") + "/assets/fonts/fonts.json");
        // This is static and outlives the session. Only shootTutorials switches it on, and off
        // again at its end.
        TutorialsModel::TUTORIALS_ENABLED = false; // tutorials would cover the views
        application.play(SCREEN_SETTLE_SECONDS);
        // A given language holds for the whole session. Without one, the tutorials and the story
        // choose a language for each text.
        if (options.contains("locale"))
            setLanguage(options.at("locale"));
        else
            _usesLongestText = true;
        AssetsManager::current().loadAssets(game, AssetsMap::getPanelAssets());
        application.play(1);
    }

    static void setLanguage(const std::string& locale)
    {
        // Nothing up to Shots::take catches the error, so an unknown language ends the run in the
        // first session, before any picture.
        checkOption("language", locale, *LocalesPanel::SUPPORTED_LOCALES);
        UserModel::current().setLocale(locale);
    }

    // Only panels and alerts are chosen one by one with this; the other groups take all their
    // pictures once they are selected.
    bool isViewSelected(std::string_view name) const { return wantedView.empty() || wantedView == name; }

    // "worldsScreen" on the notched phone becomes "worldsScreen-phone-notch.png". A file of that
    // name is replaced, so names must differ between all pictures of a run.
    void shoot(std::string_view name)
    {
        const std::string file = std::string(name) + "-" + device.name + ".png";
        // Binary, because a platform that translates line ends would otherwise spoil the PNG data.
        std::ofstream picture(folder / file, std::ios::binary);
        picture << Picture::writePng(application.picture());
        // Closing writes what is still buffered, so the check below also notices a disk that is
        // full. A file that could not be opened leaves the stream failed as well, and one check is
        // enough.
        picture.close();
        if (!picture)
            throw std::system_error(errno, std::generic_category(), file);
        std::cout << file << '\n';
        ++pictureCount;
    }

    /// Takes pictures of an easy level, a large one and a house, each from start to end.
    void shootLevels()
    {
        // Only the first entry is spelled as a pair, and the list takes its type from it. A level
        // that does not open is left out, and the others are still taken.
        for (const auto& [level, name] : {std::pair(9, "easy"), {40, "full"}, {LevelsModel::MIN_POI_NO + 1, "house"}})
            if (player.openLevel(level))
                shootLevel(std::string("gameScreen-") + name);
        // Opened a second time, because shootLevel has played the first one to its end.
        if (!player.openLevel(40))
            return;
        application.play(PANEL_SETTLE_SECONDS);
        player.tap(*player.gameScreen().childByName("settingsBar"));
        application.play(PANEL_SETTLE_SECONDS);
        shoot("gameScreen-paused");
        // The second tap undoes the first, so the bar does not cover the picture of the lost
        // level.
        player.tap(*player.gameScreen().childByName("settingsBar"));
        // Ends the level as if its time had run out, without playing all of that time.
        GameModel::current().endGame(GameModel::END_TIMEOUT);
        shootEnd("gameScreen-lost");
    }
    // Needs a level that has just been opened. "gameScreen-easy" gives that picture and those
    // ending in "Flight" and "Won", and one ending in "Flowers" if flowers fall before the end.
    void shootLevel(const std::string& name)
    {
        application.play(1);
        shoot(name);
        for (int pair = 0; pair < 5; ++pair)
            player.followSolution();
        // Kept short, so that what was just taken is still moving in the picture.
        application.play(0.25);
        shoot(name + "Flight");
        // The game is asked for anew each time, as it may be gone when the level ends; none counts
        // as no flowers.
        const auto areFlowersFalling = [] {
            const Game* game = LevelPlayer::gameScreen().getGame();
            return game && game->isFlowersTime;
        };
        const auto isOver = [] { return LevelEndAnimations::current().isRunning(); };
        // The condition does the playing: each time it is asked, it takes another step of the
        // solution before it looks. It stops at the flowers or at the end, whichever comes first.
        player.playUntil(
            [&] {
                player.followSolution();
                return areFlowersFalling() || isOver();
            },
            300);
        // Asked again, because the wait may also have stopped at the end of a level without
        // flowers.
        if (areFlowersFalling()) {
            application.play(3);
            shoot(name + "Flowers");
        }
        shootEnd(name + "Won");
    }
    // Serves victories and defeats alike. If the end has already begun, the first wait has nothing
    // left to wait for.
    void shootEnd(const std::string& name)
    {
        player.playUntil([] { return LevelEndAnimations::current().isRunning(); });
        application.play(2);
        shoot(name);
        // The next level or map is opened only after the game screen has gone, so that the change
        // does not run into the one that the game makes itself.
        player.playUntil([] { return ScreensManager::current().currentScreenName() != ScreensMap::GAME_SCREEN; });
        application.play(5); // until panels that open after the level are there
    }

    /// Takes pictures of each world, for players with different progress.
    void shootMaps()
    {
        // Progress is set before the change of screens, so that the map opens with it. Level 0
        // leaves the new player as he is, and the picture is called "mapScreen-1-0".
        const auto shootMap = [&](int world, int level) {
            if (level > 0)
                Progress::winLevelsUpTo(level);
            Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = world}});
            application.play(SCREEN_SETTLE_SECONDS);
            PopUpManager::current().closeAllPanels(); // closes the end panel of a level, or an offer
            application.play(PANEL_SETTLE_SECONDS);
            shoot("mapScreen-" + std::to_string(world) + "-" + std::to_string(level));
        };
        shootMap(1, 0);
        // The levels rise because all these maps belong to one player, whose progress carries over
        // from one picture to the next.
        for (const int level : {7, 20, 36, 80})
            shootMap(1, level);
        // Goes 45 levels beyond the end of the world before. If that ended at level 100, the
        // second world's picture would be "mapScreen-2-145".
        for (int world = 2; world <= LevelsModel::current().worldsNo(); ++world)
            shootMap(world, LevelsModel::current().getMaxLevelForMap(world - 1) + 45);
        // The merchant, the daily bonus and the endless levels are all set up before the map is
        // opened again, so that it can show them from the start.
        MerchantExample::startAfterWonLevels(1);
        DailyBonusModel::current().loadDailyBonus(Value::record({{"freeSpin", false}, {"timeOut", 5000}}), {}, {});
        EndGameLoopModel::current().loadData(Value::record({{"seed", 1}, {"active", true}, {"current_level", 3}}));
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
        application.play(SCREEN_SETTLE_SECONDS);
        shoot("mapScreen-merchant");
        player.tap(*ScreensManager::current().currentScreen()->childByName("settingsBar"));
        application.play(PANEL_SETTLE_SECONDS);
        shoot("mapScreen-settings");
        player.tap(*ScreensManager::current().currentScreen()->childByName("settingsBar"));
    }

    void shootWorlds()
    {
        // Ten levels beyond the fourth world, so that the first four are finished.
        Progress::winLevelsUpTo(LevelsModel::current().getMaxLevelForMap(4) + 10);
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::WORLDS_SCREEN});
        application.play(SCREEN_SETTLE_SECONDS);
        shoot("worldsScreen");
    }

    /// Takes pictures of the live events' maps, each in the middle of the event.
    void shootEvents()
    {
        // An event is started with its example progress before it is opened. Panels that come up
        // with it are closed, since they would cover the map.
        for (const auto& [name, event, level] : ExampleEvents::MAPS) {
            ExampleEvents::startEvent(event, level);
            LiveOpsModel::current().openEvent(event);
            application.play(5);
            PopUpManager::current().closeAllPanels();
            application.play(PANEL_SETTLE_SECONDS);
            shoot(std::string("liveOpMapScreen-") + name);
        }
    }

    /// Takes pictures of an endless level with a gift: in play, and during the three animations after the victory.
    void shootEndlessLevel()
    {
        // The fixed seed keeps the level the same in each run.
        EndGameLoopModel::current().loadData(
            Value::record({{"seed", 1'234'562}, {"complete_sets", 1}, {"active", true}, {"current_level", 3}}));
        PopUpManager::current().closeAllPanels(); // closes the end panel of the previous level
        GameModel::current().setMapStarted(true);
        EndGameLoopModel::current().run();
        // The order of the conditions matters: the screen and its playground are asked only once a
        // game has started.
        const auto canPlay = [this] {
            return GameModel::current().gameStarted() && player.gameScreen().isGameActive() &&
                   player.gameScreen().playground().isTouchable();
        };
        // Without a picture the group's count stays zero, and the run is reported as not whole.
        if (!player.playUntil(canPlay))
            return;
        application.play(PANEL_SETTLE_SECONDS); // the last tiles are still moving to their positions
        shoot("gameScreen-loop");
        GameModel::current().endGame(GameModel::END_SUCCESS);
        // The seconds count from the previous picture, not from the victory: the three are taken
        // about 1.4, 7.4 and 13.4 seconds after it.
        const auto shootAfter = [this](double seconds, const char* name) {
            application.play(seconds);
            shoot(name);
        };
        shootAfter(1.4, "gameScreen-loopCoins");
        shootAfter(6, "gameScreen-loopTree");
        shootAfter(6, "gameScreen-loopGift");
    }

    // Takes one picture for each example state, after that state's own delay. A state without a
    // name gives "name.png" before the device is added, a state "locked" gives "name-locked". Each
    // is closed and played out before the next, so that no two lie on top of each other.
    void shootPanel(std::string_view name)
    {
        for (const EventsMap::ExampleInfo& state : EventsMap::panelExamples(name)) {
            EventsMap::current().open(name, state.name);
            application.play(state.screenshotDelay);
            shoot(state.name.empty() ? std::string(name) : std::string(name) + "-" + state.name);
            PopUpManager::current().closeAllPanels();
            application.play(PANEL_SETTLE_SECONDS);
        }
    }

    // ---- tutorials and story, in the language with the longest text unless a language was given

    bool _usesLongestText = false;

    // Long texts show best whether a panel has room enough. The length is in bytes, not letters,
    // and of equally long texts the first locale's is kept. If no locale has the key, the language
    // stays as it was.
    void setLanguageWithLongestText(const std::string& key) const
    {
        std::string longest;
        size_t length = 0;
        for (const Value& locale : LoadController::current().gameData()["LOCALES"].items())
            if (const size_t own = locale["keys"][key].view().size(); own > length) {
                length = own;
                longest = locale["id"].text();
            }
        if (_usesLongestText && length > 0)
            LangManager::current().setLocale(longest);
    }

    // Needs the screen on which the tutorial belongs, unless it has a row in PANEL_TUTORIALS.
    // Whatever it opens is closed again at the end, so that the next tutorial finds the same
    // screen.
    void shootTutorial(const Value& entry)
    {
        const std::string id = entry["id"].text();
        const std::string trigger = entry["trigger"][0].text();
        const auto panel = std::ranges::find_if(
            PANEL_TUTORIALS, [&](const PanelTutorial& each) { return each.name == id || each.name == trigger; });
        const bool isOnPanel = panel != std::end(PANEL_TUTORIALS);
        // Opened before the tutorial, which may highlight something on this panel.
        if (isOnPanel)
            EventsMap::current().open(panel->panel, panel->example);
        application.play(PANEL_SETTLE_SECONDS);
        // Before the tutorial is shown, so that its text appears in this language.
        setLanguageWithLongestText("tutorial_" + id);
        // The list holds this entry alone, so no other tutorial can be shown instead.
        TutorialsModel::current().loadTutorials(Value::list({entry}));
        // if what the tutorial highlights is not on this screen, shows only its text
        if (!TutorialsModel::showTutorialForEvent({.tutorialId = id}))
            Context::dispatcher().send(OpenPanelEvent::TUTORIAL_PANEL, {.initObj = {TutorialVO::read(entry)}});
        application.play(0.4);
        shoot("tutorial-" + id);
        Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
        PopUpManager::current().closeAllPanels();
        application.play(0.5);
    }

    // The places come in the order in which one player gets to them, since progress carries over:
    // the first level needs a new player, the worlds one who has won a hundred levels. A place
    // that cannot be reached is left out with its tutorials.
    void shootTutorials()
    {
        TutorialsModel::TUTORIALS_ENABLED = true;
        const Value table = LoadController::current().gameData()["TUTORIALS"];
        // Goes through the whole table for each place. As tutorialPlace gives one place for each
        // entry, none is taken twice.
        const auto shootAt = [&](const char* place) {
            for (const Value& entry : table.items())
                if (tutorialPlace(entry) == place)
                    shootTutorial(entry);
        };
        if (player.openLevel(1))
            shootAt("first level");
        Progress::winLevelsUpTo(4);
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
        application.play(SCREEN_SETTLE_SECONDS);
        shootAt("map");
        Progress::winLevelsUpTo(30);                  // unlocks all boosters
        if (player.openLevel(3) && player.takePair()) // a pair was taken, so the undo booster can be used
            shootAt("level");
        constexpr int HOUSE_LEVEL_NO = 30016, LOW_TIME_SECONDS = 25;
        // Plays on until fewer than 25 seconds are left; these tutorials are taken only if that
        // happens.
        if (player.openLevel(HOUSE_LEVEL_NO) &&
            player.playUntil([] { return GameModel::current().timeLeft() < LOW_TIME_SECONDS; }, 1200))
            shootAt("house");
        Progress::winLevelsUpTo(100);
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::WORLDS_SCREEN});
        application.play(SCREEN_SETTLE_SECONDS);
        shootAt("worlds");
        TutorialsModel::TUTORIALS_ENABLED = false;
    }

    // The answers must be spelled as in shootTutorials: an entry with any other place would be
    // left out without an error.
    static std::string tutorialPlace(const Value& entry)
    {
        constexpr std::string_view MAP_TRIGGERS[] = {"returnToMap", "levelCounted", "flewToPoi",
                                                     "flewToGate",  "finishMap",    "chooseMap",
                                                     "moreLevel",   "endGameLoop",  "foundAllAvailableItems"};
        // Only the first trigger counts. The id is looked at first, so "level1_a" belongs to the
        // first level even if its trigger is "returnToMap".
        const std::string id = entry["id"].text(), trigger = entry["trigger"][0].text();
        if (id.starts_with("level1_"))
            return "first level";
        if (id.starts_with("poi_2_") || trigger == "showHelper")
            return "house";
        if (trigger == "selectMap")
            return "worlds";
        return std::ranges::count(MAP_TRIGGERS, trigger) > 0 ? "map" : "level";
    }

    // The panel stays open for all pages and only its page changes, so its pictures are loaded for
    // all of them beforehand.
    void shootStory()
    {
        const Value pages = LoadController::current().gameData()["STORY"];
        AssetsManager::current().loadAssets(game, AssetsMap::getStoryAssets(1, static_cast<int>(pages.size())));
        EventsMap::current().open(OpenPanelEvent::STORY_PANEL.name, "again");
        application.play(3);
        auto* story = PopUpManager::current().getPanel<StoryMobilePanel>();
        for (const Value& page : pages.items()) {
            // Before the page is set, so that it is filled with the text of this language. The
            // page's second value is the end of both the text's key and the picture's name.
            setLanguageWithLongestText("story" + page[1].text());
            story->setCurrentStory(static_cast<int>(page[0].integer()));
            application.play(0.5);
            shoot("story-" + page[1].text());
        }
        story->close();
        application.play(PANEL_SETTLE_SECONDS);
    }

    // The constructor has already played 8 seconds and then 1 more, so nothing is left to wait
    // for.
    void shootStart() { shoot("startScreen"); }
    // Leaves out the alerts that need a level, even if they are among the panels' names;
    // shootLevelAlerts takes those.
    void shootPanels()
    {
        for (const std::string_view name : EventsMap::panelNames())
            if (isViewSelected(name) && !isLevelAlert(name))
                shootPanel(name);
    }
    // All alerts are opened over the same level, which stays open between them.
    void shootLevelAlerts()
    {
        if (player.openLevel(3))
            for (const std::string_view name : LEVEL_ALERTS)
                if (isViewSelected(name))
                    shootPanel(name);
    }
    static bool isLevelAlert(std::string_view name) { return std::ranges::count(LEVEL_ALERTS, name) > 0; }
};

/// A group of pictures. Each group has a new player, so that progress in one group does not affect another.
struct PictureGroup {
    // Not unique: both groups called "gameScreen" are taken for that name, each with its own
    // player.
    std::string_view name;
    // Takes no arguments, so a group can depend only on the session and its options.
    void (ScreenshotSession::*shoot)();
    bool isOnlyTakenOnRequest = false; // only taken if it is selected with the option "open"
};
constexpr PictureGroup PICTURE_GROUPS[] = {
    {"startScreen", &ScreenshotSession::shootStart},  {"panels", &ScreenshotSession::shootPanels},
    {"alerts", &ScreenshotSession::shootLevelAlerts}, {"liveOpMapScreen", &ScreenshotSession::shootEvents},
    {"gameScreen", &ScreenshotSession::shootLevels},  {"gameScreen", &ScreenshotSession::shootEndlessLevel},
    {"mapScreen", &ScreenshotSession::shootMaps},     {"worldsScreen", &ScreenshotSession::shootWorlds},
    {"story", &ScreenshotSession::shootStory, true},  {"tutorials", &ScreenshotSession::shootTutorials, true}};

bool isGroupSelected(const PictureGroup& part, std::string_view view)
{
    if (view.empty())
        return !part.isOnlyTakenOnRequest;
    const bool isScreen = std::ranges::count(Shots::SCREENS, view) > 0;
    // A screen's name is the group's name itself. Any other view is looked for among the alerts or
    // else the panels. A name that exists nowhere also ends up there, where nothing fits, and the
    // run fails for want of a picture.
    return part.name == (isScreen ? view : ScreenshotSession::isLevelAlert(view) ? "alerts" : "panels");
}

/// Returns false if content is missing or a view could not be opened.
bool takePictureGroup(const PictureGroup& part, const Device& device, const std::map<std::string, std::string>& options)
{
    ScreenshotSession session(options, device);
    (session.*part.shoot)();
    for (const std::string& missing : Missing::all())
        std::cerr << device.name << ": missing " << missing << '\n';
    if (session.pictureCount == 0)
        std::cerr << "No picture was taken of \"" << part.name << "\" for " << device.name
                  << (LoadController::IS_ENDPOINT_INITED ? ""
                                                         : ": no connection to a game server; start this with ./play")
                  << '\n';
    // Pictures alone are not enough: they may have been taken with content missing from them.
    return session.pictureCount > 0 && Missing::all().empty() && LoadController::ASSETS_LOADED;
}

} // namespace

bool Shots::take(const std::map<std::string, std::string>& options)
{
    // An option that was not given becomes an empty text, which selects all devices and the groups
    // that are not only taken on request.
    const auto wish = [&options](const char* name) { return options.contains(name) ? options.at(name) : ""; };
    const std::string device = wish("device"), view = wish("open");
    if (!device.empty())
        checkOption("device", device, std::views::transform(DEVICES, &Device::name));
    const std::filesystem::path players =
        std::filesystem::path(options.at("shots")) / ScreenshotSession::PLAYERS_FOLDER;
    bool isWhole = true;
    for (const Device& each : DEVICES)
        for (const PictureGroup& part : PICTURE_GROUPS) {
            if ((!device.empty() && device != each.name) || !isGroupSelected(part, view))
                continue;
            // Removes what the previous group's player has left, so that each group begins with a
            // new one.
            std::filesystem::remove_all(players);
            std::filesystem::create_directories(players / each.name);
            // The stream is a temporary and closes at the end of this statement, so the file is
            // complete before the application starts. For the notched phone it holds {"model":
            // "iPhone 13"}.
            std::ofstream(players / each.name / "device.json") << R"({"model": ")" << each.model << R"("})";
            // The call stands first, so the remaining groups are still taken after one has failed.
            isWhole = takePictureGroup(part, each, options) && isWhole;
        }
    std::filesystem::remove_all(players);
    return isWhole;
}
