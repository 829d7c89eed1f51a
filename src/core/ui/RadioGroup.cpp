/*
 * Links toggle buttons so that choosing one deselects the other enabled ones. A tap reaches
 * `setSelectedButton` through the listener from `addButton`, and a choice by index ends there too.
 */
#include "ui/RadioGroup.h"

#include <algorithm>

RadioGroup::RadioGroup(const std::vector<Ref<Button>>& buttons, std::function<void()> onChange, int selectedIndex)
{
    for (const Ref<Button>& button : buttons)
        addButton(button);
    // The callback is stored only after this, so the initial selection doesn't call it.
    setSelectedIndex(selectedIndex);
    _onChange = std::move(onChange);
}

void RadioGroup::addButton(const Ref<Button>& button)
{
    if (!button || !button->isToggle || std::ranges::find(_buttons, button) != _buttons.end())
        return;
    _buttons.push_back(button);
    // The raw pointer avoids a cycle in which the button's own listener would keep it alive.
    button->addListener<Button::Event>(Button::Event::TRIGGERED, *this,
                                       [this, own = button.get()](const auto&) { setSelectedButton(*own); });
}

void RadioGroup::removeButton(Button& button)
{
    button.removeListeners(*this);
    std::erase_if(_buttons, [&button](const Ref<Button>& member) { return member == &button; });
}

void RadioGroup::setSelectedButton(Button& button)
{
    if (_selectedButton == &button)
        return button.setSelected(true);
    // A copy, because the callback may add or remove buttons during the loop.
    const std::vector<Ref<Button>> members = _buttons;
    const Lifetime life = lifetime(); // the callback may delete the group
    for (const Ref<Button>& member : members) {
        if (life.hasEnded())
            return;
        if (!member->isEnabled())
            continue;
        const bool isChosen = member == &button;
        member->setSelected(isChosen);
        member->setTouchable(!isChosen);
        if (!isChosen)
            continue;
        _selectedButton = member;
        // `_selectedButton` is already set, so the callback can ask for the new index. It runs
        // from a copy, as it may call `dispose`, which clears `_onChange`.
        if (const auto onChange = _onChange)
            onChange();
    }
}

int RadioGroup::selectedIndex() const
{
    const auto place = std::ranges::find(_buttons, _selectedButton);
    // A selected button that has left the group also gives -1.
    return !_selectedButton || place == _buttons.end() ? -1 : static_cast<int>(place - _buttons.begin());
}

void RadioGroup::setSelectedIndex(int index)
{
    if (index >= 0 && index < static_cast<int>(_buttons.size()))
        setSelectedButton(*_buttons[static_cast<size_t>(index)]);
}

void RadioGroup::dispose()
{
    removeCallbacks();
    _buttons.clear();
    _onChange = {};
    _selectedButton = nullptr;
}
