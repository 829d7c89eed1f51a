/*
 * Shows either the number of lives with the time to the next one, or the time left of unlimited
 * lives. Both looks are built once in the constructor; after that, a change or tick of the lives
 * runs onLivesChange(), which switches between them and fills in the texts. Other code can ask for
 * the place of the heart without knowing the bar, through a static weak reference.
 */
#include "view/bars/LivesBar.h"

#include "display/Stage.h"
#include "events/LifeEvent.h"
#include "events/ProductEvent.h"
#include "events/ScreenEvent.h"
#include "model/LivesModel.h"
#include "model/ProductsModel.h"
#include "services/Context.h"
#include "utils/StringUtil.h"
#include "view/bars/AddButton.h"
#include "view/panels/store/PurchasePanel.h"

LivesBar::LivesBar() : _unlimitedLivesView(addChild(make<Container>()))
{
    const LayoutParts infinite(*_unlimitedLivesView, "LivesBar");
    infinite.image("livesBar", "bars/livesBar");
    infinite.image("infiniteLivesSymbol", "bars/infiniteLives");
    _txtUnlimitedLivesTimeLeft = infinite.text("txtInfiniteLivesTimeLeft", "");

    const LayoutParts parts(*this, "LivesBar");
    const Ref<Image> bar = parts.image("livesBar", "bars/livesBar"), heart = parts.image("lifeSymbol", "bars/life");
    // The reference is shared by all lives bars, so the one created last provides the position. It
    // doesn't keep the heart alive, and callers have to check isShown() before they use it.
    _visibleHeartIcon = heart.get();
    _txtLives = parts.text("txtLives", "");
    _txtTimeLeft = parts.text("txtTimeLeft", "");
    _addButton = AddButton::create(parts, "addLivesButton", {bar, heart, _txtLives, _txtTimeLeft},
                                   [this] { onAddLivesButton(); });
    AddButton::assignToolTip(*_addButton, "tooltip_addLives", [] { return LivesModel::current().hasMaximumLives(); });

    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, LifeEvent::LIVES_CHANGE, &LivesBar::onLivesChange);
    listen(dispatcher, LifeEvent::LIVES_TICK, &LivesBar::onLivesChange);
    listen(dispatcher, ProductEvent::PRODUCTS_LOADED, &LivesBar::updateButtons); // the store may have opened
    listen(dispatcher, ScreenEvent::NETWORK_STATUS_CHANGED, &LivesBar::updateButtons);
    onLivesChange();
}

Point LivesBar::iconPosition()
{
    return isShown() ? (*_visibleHeartIcon)->bounds(Context::stage()).center() : Point();
}

double LivesBar::iconScale()
{
    // The matrix entry `a` is the horizontal scale as long as the heart isn't rotated.
    return isShown() ? (*_visibleHeartIcon)->matrixTo(&Context::stage()).a : 1;
}

void LivesBar::onLivesChange()
{
    const LivesModel& model = LivesModel::current();
    const LifeCounter lives = model.shownLives();
    _unlimitedLivesView->setVisible(lives.isUnlimited());
    _addButton->setVisible(!lives.isUnlimited());
    _txtLives->setText(std::to_string(lives.usableLives()));
    updateButtons();
    // With full lives there is no next life to wait for, so dashes replace the time.
    if (lives.isUnlimited())
        _txtUnlimitedLivesTimeLeft->setText(model.timeLeftForUnlimitedLives());
    else
        _txtTimeLeft->setText(lives.isFull() ? "--:--" : StringUtil::formatTime(model.timeToNextLife()));
}

void LivesBar::updateButtons()
{
    const LivesModel& lives = LivesModel::current();
    // An open store is enough to enable the button, even with full lives. With a closed store, it
    // is enabled only while a life is missing and lives aren't unlimited.
    AddButton::setEnabled(*_addButton, ProductsModel::current().isStoreOpen() ||
                                           (!lives.hasUnlimitedLives() && !lives.hasMaximumLives()));
}

void LivesBar::onAddLivesButton()
{
    PurchasePanel::offerLives();
    updateButtons();
}
