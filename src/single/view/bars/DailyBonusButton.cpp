/*
 * Keeps the map's daily bonus button, its countdown and its badge in line with the bonus model,
 * which is read again at each time event. The tooltip and the tap action are static functions that
 * read the current state when they are called, so they need nothing from this object.
 */
#include "view/bars/DailyBonusButton.h"

#include "events/DailyBonusEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "managers/LangManager.h"
#include "managers/ToolTipManager.h"
#include "model/DailyBonusModel.h"
#include "services/Context.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"

DailyBonusButton::DailyBonusButton()
{
    _button = LayoutParts(*this, "MapScreen").button("dailyBonusButton", "dailyBonusButton", "", open);
    _freeSpinCountdown = addChild(make<TimeLabel>("txtDailyBonusCountdown"));
    _freeSpinBadge = _button->container().addChild(make<GiftsNotification>(false));
    _freeSpinBadge->moveToButtonCorner(_button->width());
    ToolTipManager::current().assignToolTip(ToolTip::Text(toolTip), *_button, {},
                                            {std::string(AlignUtil::ALIGN_CENTER_TOP), Point{0, 80}});
    listen(Context::dispatcher(), DailyBonusEvent::CURRENT_TIME_UPDATE, &DailyBonusButton::update);
    update();
}

void DailyBonusButton::update()
{
    const DailyBonusModel& bonus = DailyBonusModel::current();
    const bool isFree = bonus.freeSpin(), isPaid = DailyBonusModel::DAILY_BONUS_CONFIG->spinCost != 0;
    // Without a free spin, the button stays open only if a spin can be bought: with a `spinCost`
    // of 0 it is greyed out until the next free one.
    const bool isOpen =
        !Context::isUnidentified() && bonus.loaded() && DailyBonusModel::available() && (isFree || isPaid);
    // The event can come often, so the button is only touched when its state really changes.
    if (_button->isEnabled() != isOpen)
        _button->setEnabledOrGreyedOut(isOpen);
    // An open button gets a time of 0, even if the player would have to pay for the spin.
    _freeSpinCountdown->setTime(isOpen ? 0 : bonus.getTimeToNextDailyBonus());
    _freeSpinBadge->showCount(isOpen && isFree ? 1 : 0);
}

std::string DailyBonusButton::toolTip()
{
    const LangManager& texts = LangManager::current();
    return DailyBonusModel::available() ? texts.getLang("tooltip_dailyBonus")
                                        : texts.getLang("tooltip_dailyBonus_locked", DailyBonusModel::MIN_LEVEL);
}

void DailyBonusButton::open()
{
    EventSender& dispatcher = Context::dispatcher();
    // Checked at the tap, since the connection isn't part of what enables the button.
    if (Context::isOnline())
        dispatcher.send(OpenPanelEvent::DAILY_BONUS_PANEL);
    else
        dispatcher.send(OpenAlertEvent::SERVER_ERROR_ALERT, {.initObj = {.error = "alert_serverError_offline"}});
}
