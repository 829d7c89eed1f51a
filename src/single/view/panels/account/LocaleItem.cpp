/*
 * Builds one row of a language list, in which an invisible toggle button behind the pictures holds
 * the selected state. A touch on the row becomes a TRIGGERED event of that button, and the
 * button's CHANGE event then switches the two check pictures. The touch code therefore never
 * changes the pictures itself.
 */
#include "view/panels/account/LocaleItem.h"

#include "managers/AssetsManager.h"
#include "managers/SoundsManager.h"
#include "ui/LayoutParts.h"

namespace {

constexpr double TOUCH_MARGIN = 5; // the row also takes touches up to this many pixels to the left of its pictures

Ref<Texture> createTransparentTexture(double width, double height)
{
    return Texture::ofColor(static_cast<int>(width), static_cast<int>(height), 0, 0);
}

} // namespace

LocaleItem::LocaleItem(std::string locale, const std::string& language) : _locale(std::move(locale))
{
    name = language;
    const LayoutParts parts(*this, "LocaleItem");
    parts.image("support", "panels/localeItem");
    parts.image("flag", "flags/" + _locale);
    parts.text("txtLocale", language);
    _localeCheck = parts.image("localeCheck", "panels/localeCheck");
    _localeUncheck = parts.image("localeUncheck", "panels/localeUncheck");
    for (const Ref<DisplayObject>& child : children())
        child->setTouchable(false);

    // Has to come after the pictures, because width() and height() measure the row that they fill.
    // Index 0 puts the button behind them, and as it is added after the loop, it stays touchable.
    _selectedButton = addChildAt(Button::createToggleButton(createTransparentTexture(width() + TOUCH_MARGIN, height()),
                                                            createTransparentTexture(1, 1)),
                                 0);
    _selectedButton->setSkin(Button::OVER_STATE, AssetsManager::current().getTexture("panels/localeItemRollOver"));
    _selectedButton->setX(-TOUCH_MARGIN);
    _selectedButton->sound = "";
    listen(*_selectedButton, Button::Event::CHANGE, &LocaleItem::updateCheckMark);
    listen(*this, TouchEvent::TOUCH, &LocaleItem::onTouch);
    // No CHANGE event has arrived yet, so the first state is set by hand. Otherwise both check
    // pictures would show.
    updateCheckMark();
}

/// The language is chosen when the touch begins, not when it ends.
void LocaleItem::onTouch(const TouchEvent& event)
{
    // A touch on the row that is already selected ends here, without an event or a sound.
    if (!event.findTouch(*this, Touch::Phase::BEGAN) || _selectedButton->isSelected() || !Button::isPressable(*this))
        return;
    _selectedButton->send(Button::Event::TRIGGERED);
    SoundsManager::current().playSound("selection");
}

void LocaleItem::updateCheckMark()
{
    _localeCheck->setVisible(_selectedButton->isSelected());
    _localeUncheck->setVisible(!_selectedButton->isSelected());
}
