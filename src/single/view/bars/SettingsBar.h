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

/// The settings button in the lower left corner, which also pauses a level. While the settings are open, the rest of
/// the screen is dark and shows the game's versions and links to the privacy policy and, on iOS, to the deletion of the
/// account. Each screen has a bar of its own, above all its other children. All bars share one panel.
class SettingsBar : public Container {
public:
    /// Functions of the level screen that the bar calls.
    struct LevelActions {
        std::function<bool()> canPause;
        std::function<void(bool isOn)> showPause;
    };
    explicit SettingsBar(std::optional<LevelActions> level = {});

    /// Moves the button to the lower left corner of the stage, where a thumb reaches it.
    void placeInLowerLeftCorner(double buttonScale = 1);
    /// The area of the button on the display stage. The bar itself covers the whole stage while the settings are open.
    Rect buttonArea() const;
    /// Keeps the open settings at their position on the stage. Has to be called whenever the bar has moved.
    void updateLayout();
    /// Removes the shared panel. Called by a screen that hides, since the next screen creates its own.
    static void clearPanel();

private:
    inline static Static<Weak<SettingsPanel>> _settingsPanel;

    const std::optional<LevelActions> _levelActions;
    bool _areSettingsOpen = false;
    const Ref<Quad> _darkOverlay; // darkens the screen; a touch on it closes the settings
    const Ref<SettingsCard> _settingsCard;
    Ref<Button> _settingsButton;
    Ref<TextField> _txtVersion;
    Ref<Button> _privacyPolicyButton;
    Ref<Button> _deleteAccountButton; // only on iOS, where the store demands it

    Ref<Button> createLinkButton(void (*follow)());
    Ref<SettingsCard> createSettingsCard();
    void updateTexts();
    std::vector<Ref<DisplayObject>> viewsShownWhenOpen() const;
    Rect areaBelowCard() const;
    void positionLinksAndVersion(const Rect& area);
    void fadeIn(DisplayObject& object, double alpha);
    void fadeOut(DisplayObject& object);

    bool canOpenSettings() const;
    void open();
    void close();
    void createPanel() const;

    void onSettingsButton();
    void onTouchOutside(const TouchEvent& event);
    void onAppDeactivated();
    void onPanelClosed();
    void onResize();
    static void onPrivacyPolicy();
    static void onDeleteAccount();
};
