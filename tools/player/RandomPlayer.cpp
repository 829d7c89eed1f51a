#include "RandomPlayer.h"

#include "app/Application.h"
#include "controller/Context.h"
#include "controller/ScreensMap.h"
#include "display/Stage.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"
#include "touch/Touches.h"
#include "ui/Button.h"
#include "utils/AlignUtil.h"
#include "view/game/Board.h"
#include "view/map/HitAreaButton.h"
#include "view/screens/GameScreen.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double LONGEST_LEVEL = 3600; // seconds; whoever plays on after that plays for ever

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

/// Those whose middle a finger reaches.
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

bool RandomPlayer::playLevel(int level)
{
    if (!_player.openLevel(level))
        return false;
    const auto isOver = [] { return ScreensManager::current().currentScreenName() != ScreensMap::GAME_SCREEN; };
    for (double time = 0; time < LONGEST_LEVEL; time += 0.5) {
        if (isOver())
            return true;
        step();
        _player.play(isLucky(0.1) ? 2 : 0.1);
    }
    return false;
}

void RandomPlayer::step()
{
    const bool isInLevel = ScreensManager::current().currentScreenName() == ScreensMap::GAME_SCREEN;
    const bool isPanelOpen = PopUpManager::current().panelsNo() > 0;
    if (isLucky(0.01))
        interrupt();
    else if (!isInLevel && !isPanelOpen && isLucky(0.1))
        drag();
    else if (!isInLevel || isPanelOpen || isLucky(0.03))
        tapAnything();
    else if (!_player.takePair())
        tapAnything();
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

void RandomPlayer::turnDevice()
{
    note("turn");
    Window& window = Window::current();
    window.resize(window.height(), window.width());
}

// ---- fingers

void RandomPlayer::tapAnything()
{
    std::vector<const DisplayObject*> things;
    std::ranges::copy(buttons(), std::back_inserter(things));
    std::ranges::copy(reachable<HitAreaButton>(), std::back_inserter(things)); // what stands on maps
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
        _player.tap(place);
        break;
    case 1:
        note("with two thumbs");
        touches.begin(2, anywhere());
        _player.tap(place);
        touches.end(2, place);
        break;
    case 2: // what lay below it may be gone when it is lifted
        note("for long");
        touches.begin(1, place);
        _player.play(1);
        touches.end(1, place);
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

// ---- what it has done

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
