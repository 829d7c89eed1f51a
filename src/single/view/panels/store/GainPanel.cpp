/*
 * Shows an icon with an amount, lets it pop up, and closes without any action by the player.
 * Everything visible lies in `_amountBar`, so a single tween can scale or fade it as a whole.
 */
#include "view/panels/store/GainPanel.h"

#include "events/PanelEvent.h"
#include "managers/PopUpManager.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/StringUtil.h"

static const EventsMap::Route<GainPanel> route{
    OpenPanelEvent::GAIN_PANEL,
    {{"coins", {"bars/coin", 17'000}, {}, {}, 0.8}, {"life", {"bars/life", 1}, {}, {}, 0.8}},
    {.transition = [] { return PanelTransition(); }}};

void GainPanel::createChildren()
{
    constexpr double FADE_IN_TIME = 0.3, TOOLTIP_DISPLAY_TIME = 1.2;
    const auto [texture, amount] = initObj.as<GainInit>();
    _amountBar = addChild(make<Container>());
    const LayoutParts parts(*_amountBar, "GainPanel");
    parts.image("purse", "bars/coinsBar");
    parts.image("icon", texture);
    parts.text("txtAmount", "+" + StringUtil::addDigitSeparators(int64_t{amount}));
    // The pivot has to be in the middle before the tween starts, so that the bar grows from its
    // center and not from a corner.
    AlignUtil::pivotCenter(_amountBar.get());
    offsets = Point();
    announceContentReady();
    tweenFrom(*_amountBar, FADE_IN_TIME, {.scale = 0.3, .alpha = 0}, Ease::backOut);
    // Counted from the creation, so it includes the 0.3 seconds of fading in. The bar is fully
    // visible for about 0.9 seconds and gone after 1.4.
    later(TOOLTIP_DISPLAY_TIME, &GainPanel::fadeOut);
    listen(*dispatcher, PanelEvent::PANEL_OPENED, &GainPanel::onPanelOpened);
}

void GainPanel::fadeOut()
{
    tween(*_amountBar, 0.2, {.alpha = 0}).then([this] { close(); });
}

/// Keeps this panel on top: if another panel that locks the background opens later, this one moves above it.
void GainPanel::onPanelOpened(const PanelEvent& event)
{
    // Gain panels are skipped, this one included, so that moving up can't trigger itself and two
    // of them don't overtake each other in turn.
    if (!dynamic_cast<const GainPanel*>(event.panel) && event.panel->lockBackground)
        PopUpManager::current().openPanel(*this);
}
