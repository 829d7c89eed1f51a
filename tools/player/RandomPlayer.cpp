#include "RandomPlayer.h"

#include "app/Application.h"
#include "controller/Context.h"
#include "controller/ScreensMap.h"
#include "display/Stage.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"
#include "ui/Button.h"
#include "utils/AlignUtil.h"
#include "view/game/Board.h"
#include "view/screens/GameScreen.h"

namespace {

constexpr double LONGEST_LEVEL = 3600; // seconds; whoever plays on after that plays for ever

void collect(Container& container, std::vector<Button*>& found)
{
    for (const Ref<DisplayObject>& child : container.children()) {
        if (!child->isVisible())
            continue;
        if (auto* button = dynamic_cast<Button*>(child.get()); button && button->isEnabled())
            found.push_back(button);
        else if (auto* group = dynamic_cast<Container*>(child.get()))
            collect(*group, found);
    }
}

Point middleOf(const DisplayObject& view)
{
    return view.measure(view.matrixTo(nullptr)).center();
}

} // namespace

std::vector<Button*> RandomPlayer::buttons()
{
    std::vector<Button*> all;
    Stage& stage = Context::stage();
    collect(stage, all);
    std::erase_if(all, [&stage](const Button* button) {
        const DisplayObject* hit = stage.hitTest(middleOf(*button));
        return !hit || !hit->isInside(*button);
    });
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
    if (isLucky(0.01))
        interrupt();
    else if (PopUpManager::current().panelsNo() > 0 || isLucky(0.03))
        tapAnything();
    else if (!_player.takePair())
        tapAnything();
}

void RandomPlayer::interrupt()
{
    Application& application = Application::current();
    Window& window = Window::current();
    switch (choose(3)) {
    case 0:
        window.resize(window.height(), window.width());
        break;
    case 1:
        application.deactivate();
        _player.play(isLucky(0.2) ? 100 : 1);
        application.activate();
        break;
    default:
        application.send(KeyEvent::KEY_DOWN, {KeyEvent::BACK});
    }
}

void RandomPlayer::tapAnything()
{
    const auto reachable = buttons();
    if (reachable.empty() || isLucky(0.2))
        _player.tap(Point{AlignUtil::STAGE_WIDTH * choose(100) / 100, AlignUtil::STAGE_HEIGHT * choose(100) / 100});
    else
        _player.tap(*reachable[static_cast<size_t>(choose(static_cast<int>(reachable.size())))]);
}
