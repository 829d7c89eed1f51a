/*
 * Holds calls back while the game is paused and runs them in the order they came. A call goes
 * through at once only when there is no pause and no queue; otherwise it waits, and each frame
 * tries the queue again until it is empty.
 */
#include "systems/attempt/GamePause.h"

#include "app/Application.h"
#include "app/Renderer.h"
#include "display/Stage.h"
#include "managers/PopUpManager.h"
#include "model/AdMediationModel.h"
#include "model/HelpersModel.h"

#include <algorithm>

bool GamePause::isOn()
{
    return !Application::current().isActive() || !Renderer::current().root()->isVisible() ||
           (PopUpManager::exists() && PopUpManager::current().isAnyPanelVisible()) ||
           (AdMediationModel::exists() && AdMediationModel::current().isAdOpen()) ||
           (HelpersModel::exists() && HelpersModel::current().isHelperPending());
}

void GamePause::add(const Owner& owner, Call call)
{
    // An older call that still waits must not be overtaken, even if the pause is already over.
    if (!isOn() && _waiting.empty())
        return call.run();
    const auto isSame = [&](const Waiting& one) {
        return one.owner == owner.lifetime() && one.call.method == call.method;
    };
    // For a repeated method the first call stays in line with its own arguments; the later
    // arguments are dropped.
    if (std::ranges::none_of(_waiting, isSame))
        _waiting.push_back({owner.lifetime(), std::move(call)});
    listen(Stage::current(), FrameEvent::FRAME, &GamePause::runWaiting);
}

/// Runs the waiting calls. Each of them can begin another pause, for which the others have to wait.
void GamePause::runWaiting()
{
    while (!_waiting.empty() && !isOn()) {
        // Taken off the queue before it runs, because the call may itself add to the queue or
        // clear it.
        const Waiting next = std::move(_waiting.front());
        _waiting.pop_front();
        if (!next.owner.hasEnded())
            next.call.run();
    }
    if (_waiting.empty())
        unlisten(Stage::current(), FrameEvent::FRAME, &GamePause::runWaiting);
}
