#include "RandomPlayer.h"

#include "LevelWitness.h"
#include "app/Application.h"
#include "controller/Context.h"
#include "controller/ScreensMap.h"
#include "display/Stage.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "native/DebugCommands.h"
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

constexpr int LONGEST_LEVEL = 7200; // steps after which the level counts as endless
constexpr int MOST_VAIN_TAPS = 10;

Point middleOf(const DisplayObject& view)
{
    return view.measure(view.matrixTo(nullptr)).center();
}

template <class Thing>
void collect(const Container& container, std::vector<Thing*>& found)
{
    for (const Ref<DisplayObject>& child : container.children()) {
        if (!child->isVisible())
            continue;
        if (auto* thing = dynamic_cast<Thing*>(child.get()))
            found.push_back(thing);
        else if (const auto* group = dynamic_cast<const Container*>(child.get()))
            collect(*group, found);
    }
}

/// Returns the views whose center takes taps.
template <class Thing>
std::vector<Thing*> reachable()
{
    std::vector<Thing*> all;
    Stage& stage = Context::stage();
    collect(stage, all);
    std::erase_if(all, [&stage](const Thing* thing) {
        const Point middle = middleOf(*thing);
        const DisplayObject* hit = AlignUtil::stageRect().contains(middle) ? stage.hitTest(middle) : nullptr;
        return !hit || !hit->isInside(*thing);
    });
    return all;
}

} // namespace

std::vector<Button*> RandomPlayer::buttons()
{
    std::vector<Button*> all = reachable<Button>();
    std::erase_if(all, [](const Button* button) { return !button->isEnabled(); });
    return all;
}

Button* RandomPlayer::button(const std::string& name)
{
    const auto all = buttons();
    const auto found =
        std::ranges::find_if(all, [&name](const Button* each) { return each->name == name || each->label() == name; });
    return found == all.end() ? nullptr : *found;
}

std::vector<const DisplayObject*> RandomPlayer::things()
{
    std::vector<const DisplayObject*> all;
    std::ranges::copy(buttons(), std::back_inserter(all));
    std::ranges::copy(reachable<HitAreaButton>(), std::back_inserter(all)); // buttons of the map
    return all;
}

std::string RandomPlayer::playLevel(int level)
{
    LevelWitness witness;
    _player.onMoment = [&witness](double seconds) { witness.look(seconds); };
    _vainTaps = 0;
    std::string fault = _player.openLevel(level) ? "it never ends" : "it does not begin";
    for (int i = 0; i < LONGEST_LEVEL && fault == "it never ends"; ++i) {
        if (_vainTaps > MOST_VAIN_TAPS)
            fault = "tiles can't be taken";
        else if (ScreensManager::current().currentScreenName() != ScreensMap::GAME_SCREEN || !witness.fault().empty())
            fault = witness.fault();
        else
            step();
        _player.play(isLucky(0.1) ? 2 : 0.1);
    }
    _player.onMoment = {};
    return fault;
}

void RandomPlayer::step()
{
    const bool isInLevel = ScreensManager::current().currentScreenName() == ScreensMap::GAME_SCREEN;
    const bool isPanelOpen = PopUpManager::current().panelsNo() > 0;
    if (isLucky(0.01))
        interrupt();
    else if (isInLevel && isLucky(0.02))
        interruptLevel();
    else if (isPanelOpen && isLucky(0.1))
        lookAway();
    else if (isPanelOpen && isLucky(0.1))
        changeMind();
    else if (!isInLevel && !isPanelOpen && isLucky(0.1))
        drag();
    else if (!isInLevel || isPanelOpen || isLucky(0.03))
        tapAnything();
    else
        takePair();
}

void RandomPlayer::takePair()
{
    const GameModel& game = GameModel::current();
    const int tiles = game.tilesLeft();
    const bool isFree = LevelWitness::isBoardFree();
    if (HelpersSystem::exists() && HelpersSystem::current().isBombArmed())
        throwBomb();
    else if (!_player.takePair())
        return tapAnything();
    const bool isAtWork = HelpersSystem::exists() && HelpersSystem::current().helperInProgress();
    if (game.tilesLeft() != tiles || !isFree || isAtWork)
        _vainTaps = 0;
    else
        ++_vainTaps;
}

void RandomPlayer::interrupt()
{
    Application& application = Application::current();
    switch (choose(3)) {
    case 0:
        turnDevice();
        break;
    case 1:
        note("away");
        application.deactivate();
        _player.play(isLucky(0.2) ? 100 : 1);
        application.activate();
        break;
    default:
        note("back key");
        application.send(KeyEvent::KEY_DOWN, {KeyEvent::BACK});
    }
}

void RandomPlayer::throwBomb()
{
    const TileGrid::Tiles tiles = LevelPlayer::board()->boardUtils().getTilesForBomb();
    if (!tiles.empty())
        _player.tap(static_cast<const Tile&>(*tiles[static_cast<size_t>(choose(static_cast<int>(tiles.size())))]));
}

/// Does what people do during a level: pauses, arms a bomb, or does nothing for some time.
void RandomPlayer::interruptLevel()
{
    const Button* pause = nullptr;
    for (const Button* button : buttons())
        if (button->name == "settingsButton")
            pause = button;
    switch (choose(3)) {
    case 0:
        if (!pause)
            return;
        note("pause");
        _player.tap(*pause);
        break;
    case 1:
        if (!LevelPlayer::screen().helpersBar())
            return;
        note("bomb");
        _player.tap(LevelPlayer::screen().helpersBar()->getHelperAsTutorialBubble(HelpersModel::BOMB).center());
        break;
    default:
        break;
    }
    lookAway();
}

void RandomPlayer::lookAway()
{
    const int seconds = choose(30);
    note("looks away for " + std::to_string(seconds));
    _player.play(seconds);
}

/// Changes the outcome of the following purchases and ads.
void RandomPlayer::changeMind()
{
    constexpr const char* OUTCOMES[] = {"purchase ok", "purchase cancel", "purchase defer", "purchase none",
                                        "ad complete", "ad close",        "ad none"};
    const char* outcome = OUTCOMES[choose(std::size(OUTCOMES))];
    note(outcome);
    DebugCommands::current().run(outcome);
}

void RandomPlayer::turnDevice()
{
    note("turn");
    Window& window = Window::current();
    window.resize(window.height(), window.width());
}

// ---- touches

void RandomPlayer::tapAnything()
{
    const std::vector<const DisplayObject*> things = RandomPlayer::things();
    if (things.empty() || isLucky(0.2)) {
        const Point place = anywhere();
        note(std::to_string(std::lround(place.x)) + ", " + std::to_string(std::lround(place.y)));
        return touch(place);
    }
    const DisplayObject& thing = *things[static_cast<size_t>(choose(static_cast<int>(things.size())))];
    const auto* button = dynamic_cast<const Button*>(&thing);
    note(!button ? thing.parent()->name : button->name.empty() ? button->label() : button->name);
    touch(middleOf(thing));
}

void RandomPlayer::touch(Point place)
{
    Touches& touches = Touches::current();
    switch (choose(10)) {
    case 0:
        note("twice");
        _player.tap(place);
        _player.tapAtOnce(place);
        break;
    case 1:
        note("with two thumbs");
        touches.begin(2, anywhere());
        _player.tapAtOnce(place);
        touches.end(2, place);
        break;
    case 2: // the touched view may be gone when the finger is lifted
        note("for long");
        touches.begin(1, place);
        _player.play(1);
        touches.end(1, place);
        break;
    case 3:
        note("at once");
        _player.tapAtOnce(place);
        break;
    default:
        _player.tap(place);
    }
}

void RandomPlayer::drag()
{
    constexpr int STEPS = 5;
    note("drag");
    const Point from = anywhere(), way = (anywhere() - from) * (1.0 / STEPS);
    Touches& touches = Touches::current();
    touches.begin(1, from);
    for (int i = 1; i <= STEPS; ++i) {
        _player.play(0.02);
        touches.move(1, from + way * i);
    }
    touches.end(1, from + way * STEPS);
}

Point RandomPlayer::anywhere()
{
    return {AlignUtil::STAGE_WIDTH * choose(100) / 100, AlignUtil::STAGE_HEIGHT * choose(100) / 100};
}

// ---- list of actions

void RandomPlayer::note(std::string what)
{
    constexpr size_t LENGTH = 60;
    _path.push_back(std::move(what));
    if (_path.size() > LENGTH)
        _path.pop_front();
}

std::string RandomPlayer::path() const
{
    std::string text;
    for (const std::string& step : _path)
        text += (text.empty() ? "" : "; ") + step;
    return text;
}
