#pragma once

#include "event/EventSender.h"
#include "ui/Panel.h"

/// Nothing but a row of round buttons: what can be heard, help, and the way out of a level, or on a map the language
/// and the way out of an account. `SettingsBar` opens it.
class SettingsPanel : public Panel {
public:
    explicit SettingsPanel(bool isInLevel) : isInLevel(isInLevel) {}

    const bool isInLevel;

    void createChildren() override;
    /// Moves the middle of the row to this place on the stage; the panel itself stays in its corner and grows from
    /// there.
    void placeButtons(Point center, double scale);

protected:
    void takeBackKey() override;

private:
    const Ref<Container> _row = addChild(make<Container>());
    Ref<Button> _soundButton, _musicButton;
    Ref<Button> _exitButton;                  // in a level
    Ref<Button> _localeButton, _logOutButton; // on a map
    Ref<Image> _localeFlag;

    Ref<Button> place(const std::string& name, const std::string& tooltip, Ref<Button> button);
    Ref<Button> createButton(const std::string& name, const std::string& tooltip, const std::string& skin,
                             Button::Action action);
    Ref<Button> createSwitch(const std::string& name, const std::string& tooltip, const std::string& skin,
                             Button::Action action);
    void showFlag();
    void updateButtons();

    void onOpened() { setTouchable(true); }
    void onLeaving() { setTouchable(false); }
    void onSound();
    void onHelp();
    void onExit();
};
