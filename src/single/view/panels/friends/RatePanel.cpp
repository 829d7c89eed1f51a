/*
 * Offers coins for a rating and settles the answer when the panel closes. The button only notes
 * the consent; `close` then rates the game or reports a refusal, so closing the panel without the
 * button counts as a refusal.
 */
#include "view/panels/friends/RatePanel.h"

#include "managers/LangManager.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "services/StatsController.h"
#include "ui/LayoutParts.h"
#include "view/components/ClaimFlight.h"

static const EventsMap::Route<RatePanel> route{OpenPanelEvent::RATE_PANEL};

void RatePanel::createChildren()
{
    const LangManager& texts = LangManager::current();
    createCommonChildren("RatePanel", texts.getLang("panel_info_rate_title"));
    const LayoutParts parts(*this, "RatePanel");
    createPicture(parts);
    parts.text("txtBody", texts.getLang("panel_info_rate_body", Context::config()["RATE_PANEL_BONUS"]));
    _rateButton = parts.button("rateButton", "panels/playButton", texts.getLang("button_rate"), [this] {
        // Must be set before `close`, which reads it.
        _agreedToRate = true;
        close();
    });
    _rateButton->addShadow();
    announceContentReady();
}

/// Only the first call counts, since `close` can be called again while the panel is closing.
void RatePanel::close(std::function<void()> onClose)
{
    if (!std::exchange(_isAnswered, true)) {
        // Coins fly only if `rateGame` returns true. If it returns false, nothing is shown, and no
        // refusal is reported either.
        if (_agreedToRate && UserModel::current().rateGame())
            ClaimFlight::flyCoins(*_rateButton);
        else if (!_agreedToRate)
            StatsController::current().ratingStat(false);
    }
    Panel::close(std::move(onClose));
}
