#include "view/panels/friends/RatePanel.h"

#include "controller/Context.h"
#include "controller/EventsMap.h"
#include "controller/StatsController.h"
#include "managers/LangManager.h"
#include "model/UserModel.h"
#include "ui/Parts.h"

static const EventsMap::Route<RatePanel> route{OpenPanelEvent::RATE_PANEL};

void RatePanel::createChildren()
{
    const LangManager& texts = LangManager::current();
    createCommonChildren("RatePanel", texts.getLang("panel_info_rate_title"));
    const Parts parts(*this, "RatePanel");
    createPicture(parts);
    parts.text("txtBody", texts.getLang("panel_info_rate_body", Context::config()["RATE_PANEL_BONUS"]));
    parts
        .button("rateButton", "panels/playButton", texts.getLang("button_rate"),
                [this] {
                    _agreedToRate = true;
                    close();
                })
        ->addShadow();
    announceContentReady();
}

/// The first answer counts.
void RatePanel::close(std::function<void()> onClose)
{
    if (!std::exchange(_isAnswered, true)) {
        if (_agreedToRate)
            UserModel::current().rateGame();
        else
            StatsController::current().ratingStat(false);
    }
    Panel::close(std::move(onClose));
}
