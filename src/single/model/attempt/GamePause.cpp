/*
 * Combines the reasons for a pause into one answer and keeps a queue of calls that must not run
 * meanwhile. The queue is tried on each frame while it holds calls.
 */
#include "model/attempt/GamePause.h"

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

void GamePause::addWaitingCall(const Owner& owner, Call call)
{
    // Even without a pause, a new call must queue behind waiting ones, or it would overtake them.
    if (!isOn() && _waitingCalls.empty())
        return call.run();
    // Arguments are not compared, so of two calls to the same method the first one's arguments are
    // used.
    const auto isSame = [&](const WaitingCall& one) {
        return one.owner == owner.lifetime() && one.call.method == call.method;
    };
    if (std::ranges::none_of(_waitingCalls, isSame))
        _waitingCalls.push_back({owner.lifetime(), std::move(call)});
    listen(Stage::current(), FrameEvent::FRAME, &GamePause::runWaitingCalls);
}

/// Runs the waiting calls. Each of them can begin another pause, for which the others have to wait.
void GamePause::runWaitingCalls()
{
    while (!_waitingCalls.empty() && !isOn()) {
        // The call leaves the queue before it runs, because it may itself add calls or clear the
        // queue.
        const WaitingCall next = std::move(_waitingCalls.front());
        _waitingCalls.pop_front();
        if (!next.owner.hasEnded())
            next.call.run();
    }
    if (_waitingCalls.empty())
        unlisten(Stage::current(), FrameEvent::FRAME, &GamePause::runWaitingCalls);
}
