#pragma once

#include "event/EventSender.h"
#include "ui/Panel.h"

/// A row of round buttons: sound, music and help, then in a level the exit, and on a map the language and the sign-out.
/// `SettingsBar` opens this panel.
class SettingsPanel : public Panel {
public:
    explicit SettingsPanel(bool isInLevel) : isInLevel(isInLevel) {}

    const bool isInLevel;

    void createChildren() override;
    /// Moves the center of the row to this position on the stage. The panel itself stays in its corner and grows from
    /// there when it opens.
    void placeButtons(Point center, double scale);

protected:
    void handleBackKey() override;

private:
    const Ref<Container> _buttonRow = addChild(make<Container>());
    Ref<Button> _soundButton, _musicButton;
    Ref<Button> _exitButton;                  // only in a level
    Ref<Button> _localeButton, _logOutButton; // only on a map
    Ref<Image> _localeFlag;

    Ref<Button> addButton(const std::string& name, const std::string& tooltip, Ref<Button> button);
    Ref<Button> createButton(const std::string& name, const std::string& tooltip, const std::string& skin,
                             Button::Action action);
    Ref<Button> createSwitch(const std::string& name, const std::string& tooltip, const std::string& skin,
                             Button::Action action);
    void updateLocaleFlag();
    void updateButtons();

    void onPanelOpened() { setTouchable(true); }
    void onPanelClosing() { setTouchable(false); }
    void onSoundButton();
    void onHelp();
    void onExit();
};
