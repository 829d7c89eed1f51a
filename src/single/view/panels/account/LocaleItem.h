#pragma once

#include "ui/Button.h"

#include <string>

/// A language to choose, with its flag, its own name and a check mark.
class LocaleItem : public Container {
public:
    LocaleItem(std::string locale, const std::string& language);

    const std::string& locale() const { return _locale; }
    /// An invisible button behind the row, which belongs to the panel's `RadioGroup`.
    const Ref<Button>& selectedButton() const { return _selectedButton; }

private:
    const std::string _locale;
    Ref<Image> _localeCheck, _localeUncheck;
    Ref<Button> _selectedButton;

    void onTouch(const TouchEvent& event);
    void updateCheckMark();
};
