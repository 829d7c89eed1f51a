#pragma once

#include "base/Owner.h"
#include "ui/Button.h"

#include <functional>
#include <vector>

/// A group of toggle buttons of which only one can be selected. The selected button ignores taps.
class RadioGroup : public Owner {
public:
    explicit RadioGroup(const std::vector<Ref<Button>>& buttons = {}, std::function<void()> onChange = {},
                        int selectedIndex = -1);

    /// Ignores buttons that are not toggle buttons or are already in the group.
    void addButton(const Ref<Button>& button);
    void removeButton(Button& button);
    Button* getButtonAt(size_t index) const { return index < _buttons.size() ? _buttons[index].get() : nullptr; }

    Button* selectedButton() const { return _selectedButton.get(); }
    void setSelectedButton(Button& button);
    /// -1 when none is selected.
    int selectedIndex() const;
    void setSelectedIndex(int index);

    void dispose();

private:
    std::vector<Ref<Button>> _buttons;
    std::function<void()> _onChange;
    Ref<Button> _selectedButton;
};
