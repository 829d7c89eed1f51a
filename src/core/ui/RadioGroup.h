#pragma once

#include "base/Owner.h"
#include "ui/Button.h"

#include <functional>
#include <vector>

/// Ties toggle buttons together: one of them is selected, and cannot be tapped again.
class RadioGroup : public Owner {
public:
    explicit RadioGroup(const std::vector<Ref<Button>>& buttons = {}, std::function<void()> onChange = {},
                        int selectedIndex = -1);

    /// Only toggles, and each once.
    void addButton(const Ref<Button>& button);
    void removeButton(Button& button);
    Button* getButtonAt(size_t index) const { return index < _buttons.size() ? _buttons[index].get() : nullptr; }

    Button* selectedButton() const { return _selected.get(); }
    void setSelectedButton(Button& button);
    /// -1 when none is selected.
    int selectedIndex() const;
    void setSelectedIndex(int index);

    void dispose();

private:
    std::vector<Ref<Button>> _buttons;
    std::function<void()> _onChange;
    Ref<Button> _selected;
};
