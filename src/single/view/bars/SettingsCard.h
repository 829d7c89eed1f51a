#pragma once

#include "display/Container.h"
#include "text/TextField.h"
#include "ui/Button.h"

#include <string>

/// The card below the round buttons of `SettingsPanel`. In a level it also shows a title, the button that ends the
/// pause, and the sleeping guide: on the card's upper edge or, on a wide stage, on an island beside the card. Touches
/// on the card's background reach the views below it.
class SettingsCard : public Container {
public:
    /// For a level. `resume` ends the pause.
    explicit SettingsCard(Button::Action resume);
    /// For a map, without the views that only a level needs.
    SettingsCard();

    void updateTexts();
    /// Centers the card on the stage, or moves it up so that it leaves the lower corners free. The stage's bounds are
    /// given in the parent's coordinates.
    void updateLayout(const Rect& stage);
    /// The center of the row of round buttons, in the parent's coordinates.
    Point buttonsCenter() const;

private:
    Ref<Image> _islandPicture; // only in a level, like the text and the button
    Ref<TextField> _txtPaused;
    Ref<Button> _resumeButton;

    std::string layoutKey() const;
};
