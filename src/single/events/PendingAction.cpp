#include "events/PendingAction.h"

#include "events/GainEvent.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "time/Timer.h"
#include "ui/Panel.h"

PendingAction::PendingAction(EventSender& dispatcher, std::function<bool()> isPossible, std::function<void()> action)
    : _canRun(std::move(isPossible)), _action(std::move(action))
{
    // The action belongs to the current screen.
    listen(dispatcher, ScreenEvent::ON_HIDE, &PendingAction::cancel);
}

void PendingAction::attachTo(Panel& panel)
{
    if (_attachedPanel)
        unlisten(*_attachedPanel.get(), PanelEvent::ON_CLOSE_TRANSITION_START, &PendingAction::onPanelClosing);
    _attachedPanel = &panel;
    listen(panel, PanelEvent::ON_CLOSE_TRANSITION_START, &PendingAction::onPanelClosing);
}

void PendingAction::closePanel()
{
    if (_attachedPanel && _action && !(*IS_AD_OPEN)())
        _attachedPanel->close();
}

/// Runs the action when the panel that shows the received coins ("+500") has closed, so that the purse does not change
/// before. `self` keeps this object alive, because the closing panel releases it.
void PendingAction::onPanelClosing()
{
    if (!canRun() || ScreensManager::current().isChanging())
        return cancel();
    timer(0ms, [this, self = Ref(this)] {
        Panel* gain = PopUpManager::current().getPanel(OpenPanelEvent::GAIN_PANEL.name);
        if (!gain)
            return run();
        gain->addListener<PanelEvent>(PanelEvent::ON_CLOSE, *this,
                                      [this, self](const PanelEvent&) { timer(0ms, [this, self] { run(); }); });
    });
}

void PendingAction::run()
{
    const std::function<void()> action = std::exchange(_action, {});
    if (action && canRun())
        action();
}
