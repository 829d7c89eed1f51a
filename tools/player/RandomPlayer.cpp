/*
 * Plays a level by random but weighted actions until the game screen is left or a fault turns up.
 * playLevel() alternates step(), which picks one action, with a short stretch of game time, while
 * a LevelMonitor checks the game through the player's onStep callback. Actions reach the game
 * through the LevelPlayer, raw touches, the application or debug commands. Most leave a note in a
 * short log, so that a fault can be reported with what led to it. takePair() and playLevel() share
 * the count of failed taps, which reveals a board that no longer reacts.
 */
#include "RandomPlayer.h"

#include "DeviceRotation.h"
#include "LevelMonitor.h"
#include "app/Application.h"
#include "display/Stage.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "native/DebugCommands.h"
#include "services/Context.h"
#include "services/ScreensMap.h"
#include "touch/Touches.h"
#include "ui/Button.h"
#include "utils/AlignUtil.h"
#include "view/bars/HelpersBar.h"
#include "view/game/Board.h"
#include "view/game/systems/HelpersSystem.h"
#include "view/map/HitAreaButton.h"
#include "view/screens/GameScreen.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int MAX_LEVEL_STEPS = 7200; // a level that has not ended after so many steps is a fault
constexpr int MAX_FAILED_TAPS = 10;

// Center of the view's bounding box, in the coordinates that findTappable() gives to the stage's
// hit test.
Point centerOf(const DisplayObject& view)
{
    return view.transformedBounds(view.matrixTo(nullptr)).center();
}

// A hidden container hides its whole branch. The search does not go into a view that matches, so a
// Thing nested in another Thing is not found.
template <class Thing>
void collectVisible(const Container& container, std::vector<Thing*>& found)
{
    for (const Ref<DisplayObject>& child : container.children()) {
        if (!child->isVisible())
            continue;
        if (auto* thing = dynamic_cast<Thing*>(child.get()))
            found.push_back(thing);
        else if (const auto* group = dynamic_cast<const Container*>(child.get()))
            collectVisible(*group, found);
    }
}

/// Returns the views whose center takes taps.
template <class Thing>
std::vector<Thing*> findTappable()
{
    std::vector<Thing*> all;
    Stage& stage = Context::stage();
    collectVisible(stage, all);
    // A view stays only if the hit test at its center finds something that belongs to it, such as
    // a button's label. This drops views that lie under a panel, and centers off the stage are
    // dropped without a hit test.
    std::erase_if(all, [&stage](const Thing* thing) {
        const Point middle = centerOf(*thing);
        const DisplayObject* hit = AlignUtil::stageRect().contains(middle) ? stage.hitTest(middle) : nullptr;
        return !hit || !hit->isDescendantOf(*thing);
    });
    return all;
}

} // namespace

std::vector<Button*> RandomPlayer::tappableButtons()
{
    std::vector<Button*> all = findTappable<Button>();
    std::erase_if(all, [](const Button* button) { return !button->isEnabled(); });
    return all;
}

// If several buttons match, the first one in the order of the display tree wins.
Button* RandomPlayer::findButton(const std::string& name)
{
    const auto all = tappableButtons();
    const auto found =
        std::ranges::find_if(all, [&name](const Button* each) { return each->name == name || each->label() == name; });
    return found == all.end() ? nullptr : *found;
}

std::vector<const DisplayObject*> RandomPlayer::tappableViews()
{
    std::vector<const DisplayObject*> all;
    std::ranges::copy(tappableButtons(), std::back_inserter(all));
    std::ranges::copy(findTappable<HitAreaButton>(), std::back_inserter(all)); // buttons of the map
    return all;
}

// `fault` also controls the loop: "it never ends" means that the level is still running, and any
// other text stops it. Leaving the game screen sets it to the monitor's fault, which is "" after a
// level without faults. If the level can't be opened, the loop is skipped.
std::string RandomPlayer::playLevel(int level)
{
    LevelMonitor witness;
    _player.onStep = [&witness](double seconds) { witness.check(seconds); };
    _failedTaps = 0;
    std::string fault = _player.openLevel(level) ? "it never ends" : "it does not begin";
    for (int i = 0; i < MAX_LEVEL_STEPS && fault == "it never ends"; ++i) {
        // Only the eleventh failure without a success in between counts as a fault, since single
        // taps may miss for harmless reasons.
        if (_failedTaps > MAX_FAILED_TAPS)
            fault = "tiles can't be taken";
        else if (ScreensManager::current().currentScreenName() != ScreensMap::GAME_SCREEN || !witness.fault().empty())
            fault = witness.fault();
        else
            step();
        // Mostly short waits with a long one in ten, on average 0.1 * 2 + 0.9 * 0.1 = 0.29
        // seconds. 7200 steps thus last about 35 minutes of game time, plus what the actions take
        // themselves.
        _player.play(randomBool(0.1) ? 2 : 0.1);
    }
    // The callback refers to the local `witness`, so it must be gone before this method returns.
    _player.onStep = {};
    return fault;
}

// The chances apply one after the other, each to what the earlier branches left over. In a level
// without a panel, takePair() gets 0.99 * 0.98 * 0.97, about 94% of the steps. A new branch
// therefore lowers the share of all branches below it.
void RandomPlayer::step()
{
    const bool isInLevel = ScreensManager::current().currentScreenName() == ScreensMap::GAME_SCREEN;
    const bool isPanelOpen = PopUpManager::current().panelsNo() > 0;
    if (randomBool(0.01))
        interruptApp();
    else if (isInLevel && randomBool(0.02))
        interruptLevel();
    else if (isPanelOpen && randomBool(0.1))
        pauseTapping();
    else if (isPanelOpen && randomBool(0.1))
        changeStoreAndAdOutcomes();
    else if (!isInLevel && !isPanelOpen && randomBool(0.1))
        drag();
    else if (!isInLevel || isPanelOpen || randomBool(0.03))
        tapAnything();
    else
        takePair();
}

void RandomPlayer::takePair()
{
    const GameModel& game = GameModel::current();
    const int tiles = game.tilesLeft();
    // Read before the tap, because the tap itself can change whether the board takes touches.
    const bool isFree = LevelMonitor::isBoardTouchable();
    if (HelpersSystem::exists() && HelpersSystem::current().isBombArmed())
        throwBomb();
    else if (!_player.takePair())
        return tapAnything();
    // A tap has failed only if the board was free, no helper is at work and the number of tiles is
    // unchanged. When no pair could be taken, the method has already returned and the count stays
    // as it was.
    const bool isAtWork = HelpersSystem::exists() && HelpersSystem::current().helperInProgress();
    if (game.tilesLeft() != tiles || !isFree || isAtWork)
        _failedTaps = 0;
    else
        ++_failedTaps;
}

void RandomPlayer::interruptApp()
{
    Application& application = Application::current();
    switch (randomBelow(3)) {
    case 0:
        rotateDevice();
        break;
    case 1:
        addNote("away");
        application.deactivate();
        // The game time that passes between deactivation and activation: usually 1 second, in one
        // of five cases 100.
        _player.play(randomBool(0.2) ? 100 : 1);
        application.activate();
        break;
    default:
        addNote("back key");
        application.send(KeyEvent::KEY_DOWN, {KeyEvent::BACK});
    }
}

void RandomPlayer::throwBomb()
{
    // Without a tile that the bomb can remove, nothing is tapped, and takePair() still judges the
    // result.
    const TileGrid::Tiles tiles = LevelPlayer::board()->boardUtils().getTilesRemovableByBomb();
    if (!tiles.empty())
        _player.tap(static_cast<const Tile&>(*tiles[static_cast<size_t>(randomBelow(static_cast<int>(tiles.size())))]));
}

/// Does what people do during a level: pauses, arms a bomb, or does nothing for some time.
void RandomPlayer::interruptLevel()
{
    // Stays null if the button is missing or covered at the moment. Then the pause is skipped,
    // along with the wait at the end.
    const Button* pause = nullptr;
    for (const Button* button : tappableButtons())
        if (button->name == "settingsButton")
            pause = button;
    switch (randomBelow(3)) {
    case 0:
        if (!pause)
            return;
        addNote("pause");
        _player.tap(*pause);
        break;
    case 1:
        if (!LevelPlayer::gameScreen().helpersBar())
            return;
        addNote("bomb");
        _player.tap(LevelPlayer::gameScreen().helpersBar()->getHelperAsTutorialBubble(HelpersModel::BOMB).center());
        break;
    default:
        break;
    }
    pauseTapping();
}

void RandomPlayer::pauseTapping()
{
    // From 0 to 29 seconds.
    const int seconds = randomBelow(30);
    addNote("looks away for " + std::to_string(seconds));
    _player.play(seconds);
}

/// Changes the outcome of the following purchases and ads.
void RandomPlayer::changeStoreAndAdOutcomes()
{
    // Each text is both the debug command and the note in the log.
    constexpr const char* OUTCOMES[] = {"purchase ok", "purchase cancel", "purchase defer", "purchase none",
                                        "ad complete", "ad close",        "ad none"};
    const char* outcome = OUTCOMES[randomBelow(std::size(OUTCOMES))];
    addNote(outcome);
    DebugCommands::current().run(outcome);
}

void RandomPlayer::rotateDevice()
{
    const DeviceRotation::RotationMoment moment = DeviceRotation::MOMENTS[randomBelow(3)];
    addNote("turn " + std::to_string(moment));
    DeviceRotation::rotate(moment);
}

// ---- touches

void RandomPlayer::tapAnything()
{
    const std::vector<const DisplayObject*> things = RandomPlayer::tappableViews();
    // The check for an empty list must come first, as randomBelow(0) would ask for a number from
    // an empty range. One tap in five goes to a random place even if there are things to tap.
    if (things.empty() || randomBool(0.2)) {
        const Point place = randomPosition();
        addNote(std::to_string(std::lround(place.x)) + ", " + std::to_string(std::lround(place.y)));
        return touch(place);
    }
    const DisplayObject& thing = *things[static_cast<size_t>(randomBelow(static_cast<int>(things.size())))];
    const auto* button = dynamic_cast<const Button*>(&thing);
    // Elements of the map are noted by their parent's name, buttons by their own name or else
    // their label. The note comes before the touch, which may remove the view.
    addNote(!button ? thing.parent()->name : button->name.empty() ? button->label() : button->name);
    touch(centerOf(thing));
}

void RandomPlayer::touch(Point place)
{
    Touches& touches = Touches::current();
    // Four of ten touches are unusual, 10% for each kind, and the rest are plain taps.
    switch (randomBelow(10)) {
    case 0:
        addNote("twice");
        _player.tap(place);
        _player.tapImmediately(place);
        break;
    case 1:
        addNote("with two thumbs");
        // The second finger, with id 2, is down during the whole tap and is then lifted at the
        // tapped place, not where it began.
        touches.begin(2, randomPosition());
        _player.tapImmediately(place);
        touches.end(2, place);
        break;
    case 2: // the touched view may be gone when the finger is lifted
        addNote("for long");
        touches.begin(1, place);
        _player.play(1);
        touches.end(1, place);
        break;
    case 3:
        addNote("at once");
        _player.tapImmediately(place);
        break;
    default:
        _player.tap(place);
    }
}

void RandomPlayer::drag()
{
    constexpr int DRAG_STEPS = 5;
    addNote("drag");
    // `way` is the distance of one move: from (100, 100) to (600, 300) it is (100, 40), and the
    // fifth move ends at the target.
    const Point from = randomPosition(), way = (randomPosition() - from) * (1.0 / DRAG_STEPS);
    Touches& touches = Touches::current();
    touches.begin(1, from);
    for (int i = 1; i <= DRAG_STEPS; ++i) {
        _player.play(0.02);
        touches.move(1, from + way * i);
    }
    touches.end(1, from + way * DRAG_STEPS);
}

Point RandomPlayer::randomPosition()
{
    // Steps of one percent from 0 to 99, so the right and bottom edges are never reached.
    return {AlignUtil::STAGE_WIDTH * randomBelow(100) / 100, AlignUtil::STAGE_HEIGHT * randomBelow(100) / 100};
}

// ---- list of actions

void RandomPlayer::addNote(std::string what)
{
    // Only the latest entries are kept, and they carry over from one level to the next.
    constexpr size_t MAX_LOG_ENTRIES = 60;
    _log.push_back(std::move(what));
    if (_log.size() > MAX_LOG_ENTRIES)
        _log.pop_front();
}

std::string RandomPlayer::log() const
{
    std::string text;
    for (const std::string& step : _log)
        text += (text.empty() ? "" : "; ") + step;
    return text;
}
