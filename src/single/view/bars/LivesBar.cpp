#include "view/bars/LivesBar.h"

#include "controller/Context.h"
#include "events/LifeEvent.h"
#include "events/ProductEvent.h"
#include "events/ScreenEvent.h"
#include "model/LivesModel.h"
#include "model/ProductsModel.h"
#include "utils/StringUtil.h"
#include "view/bars/AddButton.h"
#include "view/panels/store/PurchasePanel.h"

LivesBar::LivesBar() : _infinite(addChild(make<Container>()))
{
    const Parts infinite(*_infinite, "LivesBar");
    infinite.image("livesBar", "bars/livesBar");
    infinite.image("infiniteLivesSymbol", "bars/infiniteLives");
    _txtInfiniteLivesTimeLeft = infinite.text("txtInfiniteLivesTimeLeft", "");

    const Parts parts(*this, "LivesBar");
    const Ref<Image> bar = parts.image("livesBar", "bars/livesBar"), heart = parts.image("lifeSymbol", "bars/life");
    _txtLives = parts.text("txtLives", "");
    _txtTimeLeft = parts.text("txtTimeLeft", "");
    _addButton = AddButton::create(parts, "addLivesButton", {bar, heart, _txtLives, _txtTimeLeft}, [this] { onAdd(); });
    AddButton::assignToolTip(*_addButton, "tooltip_addLives", [] { return LivesModel::current().hasMaximumLives(); });

    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, LifeEvent::LIVES_CHANGE, &LivesBar::onLivesChange);
    listen(dispatcher, LifeEvent::LIVES_TICK, &LivesBar::onLivesChange);
    listen(dispatcher, ProductEvent::PRODUCTS_LOADED, &LivesBar::updateButtons); // the store has opened
    listen(dispatcher, ScreenEvent::NETWORK_STATUS_CHANGED, &LivesBar::updateButtons);
    onLivesChange();
}

void LivesBar::onLivesChange()
{
    const LivesModel& lives = LivesModel::current();
    const bool isInfinite = lives.shownUnlimitedSeconds() > 0;
    _infinite->setVisible(isInfinite);
    _addButton->setVisible(!isInfinite);
    _txtLives->setText(std::to_string(lives.fullLives()));
    updateButtons();
    showTime();
}

void LivesBar::showTime()
{
    const LivesModel& lives = LivesModel::current();
    if (const int64_t seconds = lives.shownUnlimitedSeconds(); seconds > 0)
        _txtInfiniteLivesTimeLeft->setText(LivesModel::getTimeLeft(seconds));
    else
        _txtTimeLeft->setText(lives.hasMaximumLives() ? "--:--" : StringUtil::formatTime(lives.timeToNextLife()));
}

void LivesBar::updateButtons()
{
    const LivesModel& lives = LivesModel::current();
    AddButton::setEnabled(*_addButton, ProductsModel::current().isStoreOpen() ||
                                           (!lives.hasUnlimitedLives() && !lives.hasMaximumLives()));
}

void LivesBar::onAdd()
{
    PurchasePanel::offerLives();
    updateButtons();
}
