#pragma once

#include "base/Static.h"
#include "display/Quad.h"
#include "text/TextField.h"
#include "ui/Button.h"
#include "view/bars/SettingsCard.h"
#include "view/panels/settings/SettingsPanel.h"

#include <functional>
#include <optional>
#include <vector>

/// The button in the lower left corner that opens the settings, and pauses a level with them. While they are open the
/// rest of the screen is dark, the versions can be read, and two links lead to what the stores ask for.
///
/// Each screen has a bar of its own, above all its other children. They share the panel.
class SettingsBar : public Container {
public:
    /// What the bar of the level screen has to know.
    struct Level {
        std::function<bool()> canPause;
        std::function<void(bool isOn)> showPause;
    };
    explicit SettingsBar(std::optional<Level> level = {});

    /// The lower left one, where thumbs look for it.
    void placeInCorner();
    /// What is open keeps its place on the stage. To be called when the bar has another one.
    void layOut();
    /// To be called by a screen that hides: the next one's panel is another.
    static void clearPanel();

private:
    inline static Static<Weak<SettingsPanel>> _settingsPanel;

    const std::optional<Level> _level;
    bool _isOpen = false;
    const Ref<Quad> _disabler;
    const Ref<SettingsCard> _card;
    Ref<Button> _settingsButton;
    Ref<TextField> _txtVersion;
    Ref<Button> _privacyPolicyButton;
    Ref<Button> _deleteAccountButton; // only where a store asks for it

    Ref<Button> createLink(void (*follow)());
    Ref<SettingsCard> createCard();
    void showTexts();
    /// What comes with the panel, above the darkness.
    std::vector<Ref<DisplayObject>> extras() const;
    void fadeIn(DisplayObject& object, double alpha);
    void fadeOut(DisplayObject& object);

    bool canOpen() const;
    void open();
    void close();
    void createPanel() const;

    void onSettings();
    void onTouchOutside(const TouchEvent& event);
    void onDeactivated();
    void onPanelClosed();
    void onResize();
    static void onPrivacyPolicy();
    static void onDeleteAccount();
};
