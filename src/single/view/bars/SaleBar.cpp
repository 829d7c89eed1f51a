/*
 * Builds a button from the offer that a subclass describes and keeps its countdown and visibility
 * current. Each event of the offer leads to `update`, which asks the offer's functions again
 * instead of storing their results.
 */
#include "view/bars/SaleBar.h"

#include "events/OpenAlertEvent.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "managers/ToolTipManager.h"
#include "services/Context.h"
#include "ui/LayoutParts.h"
#include "utils/StringUtil.h"

SaleBar::SaleBar(Offer offer, OnChange onChange) : _saleOffer(std::move(offer)), _onChange(std::move(onChange))
{
    const LayoutParts parts(*this, _saleOffer.layout);
    const Ref<Button> button = parts.button("saleButton", _saleOffer.texture, "", [this] { open(); });
    _txtTimer = parts.text("txtTimer", "");
    ToolTipManager::current().assignToolTip(
        ToolTip::Text([key = _saleOffer.tooltip] { return LangManager::current().getLang(key); }), *button, {},
        {.align = std::string(AlignUtil::ALIGN_RIGHT_MIDDLE), .offset = Point{80, 0}});
    // Has to come before `update`, which then finds the visibility unchanged and doesn't call
    // `_onChange` during construction.
    setVisible(_saleOffer.isRunning());
    update();
    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, _saleOffer.offerChangeEvent, &SaleBar::update);
    listen(dispatcher, _saleOffer.timeUpdateEvent, &SaleBar::update);
    listen(dispatcher, UserEvent::USER_LOADED, &SaleBar::update); // the offer may have been bought on another device
}

void SaleBar::update()
{
    // The time may have run out before the offer is reported as ended, so negative values are
    // shown as zero.
    _txtTimer->setText(StringUtil::formatTime(std::max(0, _saleOffer.secondsLeft())));
    // The map is told only about a real change, not at each tick.
    if (isVisible() == _saleOffer.isRunning())
        return;
    setVisible(!isVisible());
    if (_onChange)
        _onChange();
}

void SaleBar::open() const
{
    EventSender& dispatcher = Context::dispatcher();
    if (Context::isOnline())
        dispatcher.send(_saleOffer.openPanelEvent);
    else
        dispatcher.send(OpenAlertEvent::SERVER_ERROR_ALERT, {.initObj = {.error = "alert_serverError_offline"}});
}
