/*
 * Builds the views for a level's items and runs the flight that adds newly found ones. The model's
 * amount already includes the new finds, so checkToShowNewItem() first takes them off the shown
 * amount and keeps their pictures. startToFly() then moves these pictures into the view, and each
 * landing adds one to the amount and removes the grey look. The label and the tick follow from the
 * shown amount and the flags, so updateLabel() has to run after these change.
 */
#include "view/components/PossibleItem.h"

#include "display/Stage.h"
#include "managers/SoundsManager.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "tween/Tweens.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

#include <algorithm>

std::vector<Ref<PossibleItem>> PossibleItem::createForLevel(const LevelVO& level, bool showLabel,
                                                            const std::string& pending)
{
    const std::map<std::string, int> needed = LevelsModel::current().getRequiredZoneItems(level.zone);
    std::vector<Ref<PossibleItem>> items;
    for (const std::string& name : level.itemNames()) {
        // An item that the zone does not require gets a needed count of 0, which makes it count as
        // found from the start.
        const auto amount = needed.find(name);
        items.push_back(make<PossibleItem>(name, amount == needed.end() ? 0 : amount->second, showLabel));
        if (name == pending || !ItemsModel::current().hasGotForLevel(name, level.number))
            items.back()->disable();
    }
    return items;
}

PossibleItem::PossibleItem(std::string itemName, int needed, bool showLabel)
    : _itemName(std::move(itemName)), _neededCount(needed), _showLabel(showLabel)
{
    _shownAmount = ItemsModel::current().getAmount(_itemName);
    // Set once from the model's full amount. Taking off items that still have to fly in, or
    // counting them as they land, does not change it.
    _isFound = _shownAmount >= _neededCount;
    _picture = addChild(make<Container>());
    const LayoutParts picture(*_picture, "PossibleItem"), parts(*this, "PossibleItem");
    _background = picture.image("itemsSupport", "panels/itemsSupport");
    _icon = picture.fittedImage("icon", "items/" + _itemName);
    _completedMark = parts.image("itemMark", "panels/itemMark");
    _txtAmount = parts.text("txtAmount", "");
    updateLabel();
}

void PossibleItem::updateLabel()
{
    _txtAmount->setText(std::to_string(_shownAmount) + "/" + std::to_string(_neededCount));
    const bool isComplete = _shownAmount >= _neededCount;
    // The tick replaces the amount once there are enough. With 2/3 the text shows, with 3/3 the
    // tick; after hideMark() 3/3 stays as text, and while the item is grey 3/3 shows neither.
    _completedMark->setVisible(_showLabel && isComplete && !_isCompletedMarkHidden && !_isGrey);
    _txtAmount->setVisible(_showLabel && (!isComplete || _isCompletedMarkHidden));
}

void PossibleItem::disable()
{
    _isGrey = true;
    updateLabel();
    // The grey filter covers the background and the icon, which are in `_picture`; the tick and
    // the amount are outside it and keep their colours.
    DisplayUtil::greyOut(*_picture);
    _background->setAlpha(0.05);
}

void PossibleItem::hideMark()
{
    _isCompletedMarkHidden = true;
    _completedMark->setVisible(false);
}

bool PossibleItem::checkToShowNewItem(const FoundItem& item)
{
    if (item.name != _itemName)
        return false;
    _iconsToFly = item.icons;
    return checkAmountNewItem(item.name, item.amount);
}

bool PossibleItem::checkAmountNewItem(const std::string& name, int amount)
{
    if (name.empty() || name != _itemName)
        return false;
    // With 5 in the model and 2 just found this shows 3, and two landings bring it back to 5. The
    // lower limit keeps the text from going negative if the model has fewer than were found.
    _shownAmount = std::max(0, ItemsModel::current().getAmount(_itemName) - amount);
    updateLabel();
    return true;
}

bool PossibleItem::startToFly(int cnt, double duration, double delay)
{
    constexpr double SOUND_TIME_BEFORE_LANDING = 0.22; // the sound starts this many seconds before the landing
    // Items start a tenth of a second apart, across views as well as within one. With `cnt` 3 and
    // no extra delay the first picture starts after 0.4 seconds and the second after 0.5.
    delay += 0.1 + cnt / 10.0;
    // Taking the pictures out of the field means that a second call finds none and returns false
    // instead of starting them again.
    const std::vector<Ref<Image>> icons = std::exchange(_iconsToFly, {});
    for (const Ref<Image>& icon : icons) {
        Tweens::current().stop(*icon);
        const Rect seen = icon->bounds(*this); // the flight starts from the picture's current position on the screen
        // `seen` gives the upper left corner, so the pivot has to be there, too, or the picture
        // would jump when it changes parents. The scale is set anew for the same reason, as the
        // old parent may have had another one.
        icon->setPivot(0, 0);
        addChild(icon);
        icon->setPosition(seen.x, seen.y);
        icon->setScale(seen.width / icon->localBounds().width);
        tween(*icon, duration, {.x = _icon->x(), .y = _icon->y(), .scale = _icon->scaleX()}, Ease::cubicInOut)
            .after(delay)
            .then(&PossibleItem::onIconLanded, icon);
        later(delay + duration - SOUND_TIME_BEFORE_LANDING,
              [] { SoundsManager::current().playSound("collectFlower1"); });
        delay += 0.1;
    }
    return !icons.empty();
}

void PossibleItem::onIconLanded(const Ref<Image>& icon)
{
    DisplayUtil::clearFilter(*_picture);
    _isGrey = false;
    tween(*_background, 0.3, {.alpha = 1});
    // Read before updateLabel(), so that the tick fades in just when this landing completes the
    // amount. `_isGrey` also has to be cleared before that call, because a grey item shows no
    // tick.
    const bool hadMark = _completedMark->isVisible();
    ++_shownAmount;
    updateLabel();
    if (!hadMark && _completedMark->isVisible()) {
        _completedMark->setAlpha(0);
        tween(*_completedMark, 0.3, {.alpha = 1});
    }
    icon->dispose();
}
