/*
 * Shows the state of EnergyModel and keeps only views of its own. An ENERGY_CHANGE event refreshes
 * the icons, the button and the time, while ENERGY_TICK rewrites just the time. The lights are
 * built anew on each update() and spread over an area from the layout.
 */
#include "view/bars/EnergyBar.h"

#include "events/LiveOpsEvent.h"
#include "managers/AssetsManager.h"
#include "model/EnergyModel.h"
#include "model/HelpersModel.h"
#include "services/Context.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"
#include "view/bars/AddButton.h"
#include "view/panels/boosters/ConfirmBuyHelperPanel.h"

EnergyBar::EnergyBar()
{
    const LayoutParts parts(*this, "EnergyBar");
    parts.image("timeSupport", "liveOpsTime");
    _txtTime = parts.text("txtTime", "");
    const Ref<Image> bar = parts.image("energyBar", "bars/livesBar"), icon = parts.image("energyIcon", "energyIcon");
    _infinityIcon = parts.image("infinityIcon", "panels/poiInfinityIcon");
    _energyUnitIcons = addChild(make<Group>(Group::HORIZONTAL_LAYOUT));
    _addButton = AddButton::create(parts, "addEnergyButton", {bar, icon, _infinityIcon, _energyUnitIcons}, [this] {
        ConfirmBuyHelperPanel::offerHelper(HelpersModel::REFILL_ENERGY);
        updateButtons();
    });
    AddButton::assignToolTip(*_addButton, "tooltip_addEnergy",
                             [] { return EnergyModel::current().hasMaximumEnergy(); });

    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, LiveOpsEvent::ENERGY_CHANGE, &EnergyBar::onEnergyChange);
    listen(dispatcher, LiveOpsEvent::ENERGY_TICK, &EnergyBar::showTimeLeft);
    // Fills the bar at once, without waiting for the first event.
    onEnergyChange();
}

void EnergyBar::onEnergyChange()
{
    const bool isUnlimited = EnergyModel::current().hasUnlimitedEnergy();
    _infinityIcon->setVisible(isUnlimited);
    _energyUnitIcons->setVisible(!isUnlimited);
    update();
    updateButtons();
    showTimeLeft();
}

void EnergyBar::update()
{
    const EnergyModel& energy = EnergyModel::current();
    _energyUnitIcons->removeChildren();
    // The calculation below reads the first light, so it needs at least one slot.
    if (EnergyModel::useRegularLives() || energy.energySlots() == 0)
        return;
    const AssetsManager& assets = AssetsManager::current();
    // With 5 slots and 3 full ones, slots 0 to 2 are bright and slots 3 and 4 dark.
    for (int slot = 0; slot < energy.energySlots(); ++slot)
        _energyUnitIcons->addChild(
            make<Image>(assets.getTexture(slot < energy.fullEnergy() ? "energySmall" : "energySmallDark")));
    Rect area = LayoutManager::askRectangle("EnergyBar.lights");
    // The lights are a child of the button, but their area in the layout is relative to the bar.
    area.x -= _addButton->x();
    area.y -= _addButton->y();
    const double lightsWidth = _energyUnitIcons->childAt(0)->width() * energy.energySlots();
    // The free width is shared by the gaps between the lights and the margins at both ends. In an
    // area of 200, 5 lights of 30 leave 50 for 6 spaces, about 8.3 each. Lights wider than the
    // area get a gap of 0, not a negative one.
    _energyUnitIcons->setHorizontalGap(std::max(0., (area.width - lightsWidth) / (energy.energySlots() + 1)));
    AlignUtil::fit(area, _energyUnitIcons.get());
}

void EnergyBar::showTimeLeft()
{
    const EnergyModel& energy = EnergyModel::current();
    // Unlimited energy is tested first and shows its own remaining time. A full bar has no next
    // unit to wait for, hence the dashes.
    _txtTime->setText(energy.hasUnlimitedEnergy() ? energy.timeLeftForUnlimitedEnergy()
                      : energy.hasMaximumEnergy() ? "--:--"
                                                  : StringUtil::formatTime(energy.timeToNextEnergy()));
}

void EnergyBar::updateButtons()
{
    const EnergyModel& energy = EnergyModel::current();
    // One full slot is enough to disable the button, as is unlimited energy.
    AddButton::setEnabled(*_addButton, !energy.hasUnlimitedEnergy() && energy.fullEnergy() == 0);
}
