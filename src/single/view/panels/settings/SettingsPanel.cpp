/*
 * Builds the row of settings buttons, connects each tap to an event or a service call, and keeps
 * the buttons in step with the player's data. createChildren makes the buttons through
 * createButton and createSwitch, which both end in addButton for the name, layout, tooltip and
 * parent. Later, dispatcher events rerun updateButtons and updateLocaleFlag, which read the global
 * models afresh instead of taking data from the event. Whether _exitButton or the pair
 * _localeButton and _logOutButton exists depends on isInLevel, so code that touches them must test
 * that flag first.
 */
#include "view/panels/settings/SettingsPanel.h"

#include "controller/SoundsMap.h"
#include "events/AdsEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/SettingsEvent.h"
#include "events/SoundEvent.h"
#include "events/UserEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "managers/ToolTipManager.h"
#include "model/UserModel.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"
#include "view/panels/account/LogoutPanel.h"

void SettingsPanel::createChildren()
{
    _soundButton = createSwitch("soundButton", "tooltip_sound", "panels/sound", [this] { onSoundButton(); });
    _soundButton->sound = ""; // `onSoundButton` plays the sound instead, if sounds are on after the tap
    _musicButton = createSwitch("musicButton", "tooltip_music", "panels/music",
                                [this] { dispatcher->send(SoundEvent::TOGGLE_MUSIC); });
    createButton("helpButton", "tooltip_help", "panels/helpButton", [this] { onHelp(); });
    if (isInLevel) {
        _exitButton = createButton("exitButton", "tooltip_exitGame", "exitButton", [this] { onExit(); });
    } else {
        _localeButton = createButton("localeButton", "tooltip_locale", "panels/localeButton", [this] {
            dispatcher->send(OpenPanelEvent::LOCALES_PANEL);
            dispatcher->send(SettingsEvent::CLOSE_SETTINGS);
        });
        _logOutButton = createButton("logOutButton", "tooltip_logOut", "panels/logOutButton", [this] {
            dispatcher->send(OpenPanelEvent::LOGOUT_PANEL);
            dispatcher->send(SettingsEvent::CLOSE_SETTINGS);
        });
        const auto aboutLogOut = [] {
            return LangManager::current().getLang(Context::isFBConnected() ? "tooltip_logOut" : "tooltip_logOut_guest");
        };
        // addButton has already assigned the plain tooltip_logOut to this button, so this call
        // comes after it. The text is passed as a function because it depends on the connection at
        // the time it is asked for.
        ToolTipManager::current().assignToolTip(ToolTip::Text(aboutLogOut), *_logOutButton);
        // The event below reports only later changes, so the first flag is made by a direct call.
        // It needs _localeButton, which becomes the flag's parent.
        updateLocaleFlag();
        listen(*dispatcher, UserEvent::LOCALE_CHANGE, &SettingsPanel::updateLocaleFlag);
    }
    setTouchable(false); // no taps until the opening animation has ended
    listen(*this, PanelEvent::ON_OPEN_TRANSITION_COMPLETE, &SettingsPanel::onPanelOpened);
    listen(*this, PanelEvent::ON_CLOSE_TRANSITION_START, &SettingsPanel::onPanelClosing);
    // Must follow the creation of the buttons, since it dereferences both switches and, depending
    // on isInLevel, the exit or the sign-out button.
    updateButtons();
    listen(*dispatcher, UserEvent::USER_LOADED, &SettingsPanel::updateButtons);
    listen(*dispatcher, UserEvent::USER_LOGOUT, &SettingsPanel::updateButtons);
    listen(*dispatcher, AdsEvent::UN_PAUSE, &SettingsPanel::updateButtons);
    listen(*dispatcher, ScreenEvent::NETWORK_STATUS_CHANGED, &SettingsPanel::updateButtons);
    announceContentReady();
}

Ref<Button> SettingsPanel::createButton(const std::string& name, const std::string& tooltip, const std::string& skin,
                                        Button::Action action)
{
    return addButton(name, tooltip, Button::createButton(AssetsManager::current().getTexture(skin), std::move(action)));
}

Ref<Button> SettingsPanel::createSwitch(const std::string& name, const std::string& tooltip, const std::string& skin,
                                        Button::Action action)
{
    const AssetsManager& assets = AssetsManager::current();
    // The off picture goes first, the on picture second. The skin is only a prefix: "panels/sound"
    // gives "panels/soundOffButton" and "panels/soundOnButton".
    return addButton(name, tooltip,
                     Button::createToggleButton(assets.getTexture(skin + "OffButton"),
                                                assets.getTexture(skin + "OnButton"), std::move(action)));
}

Ref<Button> SettingsPanel::addButton(const std::string& name, const std::string& tooltip, Ref<Button> button)
{
    button->name = name;
    // The same button can have a different place in each mode: helpButton is laid out by
    // "SettingsPanelGame.helpButton" in a level and by "SettingsPanel.helpButton" on a map.
    LayoutManager::apply(button.get(), (isInLevel ? "SettingsPanelGame." : "SettingsPanel.") + name);
    // Keeps the key, not the translated text, so that each call looks it up in the current
    // language. The key is captured by value because the parameter ends with this method.
    const auto text = [tooltip] { return LangManager::current().getLang(tooltip); };
    ToolTipManager::current().assignToolTip(ToolTip::Text(text), *button, {}, {.offset = Point{0, 80}});
    return _buttonRow->addChild(button);
}

void SettingsPanel::placeButtons(Point center, double scale)
{
    _buttonRow->setScale(scale);
    // The row is a child of the panel, so the panel's own position is subtracted. With the panel
    // at (20, 700) and a center of (120, 600), the row goes to (100, -100). If the panel moves,
    // this has to be called again.
    _buttonRow->setPosition(center - position());
}

void SettingsPanel::updateLocaleFlag()
{
    const Ref<Texture> flag = AssetsManager::current().getTexture("flags/" + LangManager::current().locale());
    // After the first call only the texture is swapped. The size and the centered position set
    // below stay as they are.
    if (_localeFlag)
        return _localeFlag->setTextureKeepingSize(flag);
    _localeFlag = Button::addIcon(*_localeButton, flag, AlignUtil::ALIGN_NONE);
    const double side = LayoutManager::ask("SettingsPanel.localeButton.flagSize").number();
    _localeFlag->setWidth(side);
    _localeFlag->setHeight(side);
    // Centering comes after the size is set, because the position depends on the width and height.
    AlignUtil::centerMiddle(_localeButton->support(), _localeFlag.get(), {-1, -3});
}

void SettingsPanel::updateButtons()
{
    const int levelsWon = UserModel::current().maxCompletedLevel();
    _soundButton->setSelected(SoundsMap::soundsActive());
    _musicButton->setSelected(SoundsMap::musicActive());
    // The exit is greyed out until the player has completed a level. The method has to return
    // here, since _logOutButton is null in a level.
    if (isInLevel)
        return _exitButton->setEnabledOrGreyedOut(levelsWon > 0);
    const Value last = Context::config()["DISABLE_FB_LOGOUT_LEVEL"];
    // Signing out needs a connection, a configured limit and a player who is not beyond it. With a
    // limit of 20, a player with 20 completed levels can sign out and one with 21 can't. Without a
    // limit the button stays greyed out, and isNone is tested before the value is read as a
    // number.
    _logOutButton->setEnabledOrGreyedOut(Context::isFBConnected() && !last.isNone() && levelsWon <= last.integer());
}

void SettingsPanel::handleBackKey()
{
    // The panel doesn't close itself but asks for it by an event, as it does after the help,
    // language and sign-out taps.
    dispatcher->send(SettingsEvent::CLOSE_SETTINGS);
}

void SettingsPanel::onSoundButton()
{
    dispatcher->send(SoundEvent::TOGGLE_SOUNDS);
    if (_soundButton->isSelected())
        SoundsManager::current().playSound("buttonSound", _soundButton->volume);
}

void SettingsPanel::onHelp()
{
    const UserModel& user = UserModel::current();
    CallsMap::contactUs(user.username(), user.userId());
    dispatcher->send(SettingsEvent::CLOSE_SETTINGS);
}

/// The settings stay open below the alert and close with it.
void SettingsPanel::onExit()
{
    dispatcher->send(OpenAlertEvent::EXIT_GAME_ALERT);
}
