#pragma once

#include "display/Container.h"
#include "text/TextField.h"
#include "ui/Button.h"

#include <string>

/// The card below the round buttons of `SettingsPanel`. In a level it also holds the title of the pause and the button
/// that ends it. There the guide of the world sleeps, on the card's upper edge or, when the device is held wide, on an
/// island beside the card. A touch on the card reaches what lies below it.
class SettingsCard : public Container {
public:
    /// In a level, with what ends the pause.
    explicit SettingsCard(Button::Action resume);
    /// On a map.
    SettingsCard();

    void showTexts();
    /// Moves the card to the middle of the stage, whose place is given in the units of the parent.
    void layOut(const Rect& stage);
    /// The middle of the row of round buttons, in the units of the parent.
    Point buttonsCenter() const;

private:
    Ref<Image> _island; // in a level, like the text and the button
    Ref<TextField> _txtPaused;
    Ref<Button> _resumeButton;

    std::string layout() const;
};
