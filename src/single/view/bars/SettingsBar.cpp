/*
 * Opens and closes the settings as one unit made of the shared panel, the dark overlay, the card,
 * the version text and the links. The button, touches outside, events and the card's resume button
 * all end in `open` or `close`, and `_areSettingsOpen` decides which of them has an effect. The
 * views are members that join the display list only while open, so fading out ends with their
 * removal. In a level, the actions given to the constructor decide whether a pause is possible and
 * switch it on and off.
 */
#include "view/bars/SettingsBar.h"

#include "controller/SetupMap.h"
#include "display/Stage.h"
#include "events/AdsEvent.h"
#include "events/GameEvent.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/SettingsEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/ToolTipManager.h"
#include "model/TutorialsModel.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "tween/Tweens.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

namespace {

constexpr double SETTINGS_FADE_TIME = 0.3, OVERLAY_ALPHA = 0.65;
constexpr double GAP_BETWEEN_LINKS = 10, SETTINGS_BUTTON_MARGIN = 8;
constexpr Point VERSION_TEXT_OFFSET_FROM_LOWER_RIGHT{-24, -14};
// Distances of the panel from the lower left corner of the stage.
constexpr Point SETTINGS_PANEL_OFFSET{20, 25}, SETTINGS_PANEL_OFFSET_IN_LEVEL{20, 30},
    SETTINGS_PANEL_OFFSET_AFTER_ROTATION{10, 20};

// Turns a distance from the lower left corner into a position, whose y counts from the top: {20,
// 25} becomes {20, STAGE_HEIGHT - 25}.
Point fromLowerLeftCorner(Point distance)
{
    return {distance.x, AlignUtil::STAGE_HEIGHT - distance.y};
}

} // namespace

// `_levelActions` has to stay declared before `_settingsCard`, because `createSettingsCard` reads
// it during the initialization.
SettingsBar::SettingsBar(std::optional<LevelActions> level)
    : _levelActions(std::move(level)),
      _darkOverlay(make<Quad>(1, 1, PopUpManager::BACKGROUND_SCREEN_COLOR)),
      _settingsCard(createSettingsCard())
{
    name = "settingsBar";
    _settingsButton = addChild(Button::createButton(
        AssetsManager::current().getTexture(_levelActions ? "bars/pauseButton" : "bars/settingsButton"),
        [this] { onSettingsButton(); }));
    _settingsButton->name = "settingsButton";
    LayoutManager::apply(_settingsButton.get(),
                         _levelActions ? "SettingsBar.settingsButton" : "SettingsBar.settingsButtonMap");
    ToolTipManager::current().assignToolTip(
        ToolTip::Text([] { return LangManager::current().getLang("tooltip_settings"); }), *_settingsButton, {},
        {.offset = Point{-30, 80}});
    // The text and the links are only created here. `open` adds them to the bar and gives them
    // their words.
    _txtVersion = DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("SettingsBar.txtVersion"));
    _privacyPolicyButton = createLinkButton(onPrivacyPolicy);
    if (DeviceUtil::getPlatform() == DeviceUtil::IOS_SYSTEM)
        _deleteAccountButton = createLinkButton(onDeleteAccount);

    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, SettingsEvent::CLOSE_SETTINGS, &SettingsBar::close);
    listen(dispatcher, AdsEvent::UN_PAUSE, &SettingsBar::close);
    listen(dispatcher, PanelEvent::PANEL_CLOSED, &SettingsBar::onPanelClosed);
    listen(dispatcher, ScreenEvent::RESIZE, &SettingsBar::onResize);
    listen(*_darkOverlay, TouchEvent::TOUCH, &SettingsBar::onTouchOutside);
    // A map has nothing to pause, so only a level reacts when the app is deactivated.
    if (_levelActions)
        listen(dispatcher, GameEvent::GAME_DEACTIVATED, &SettingsBar::onAppDeactivated);
}

// Both links share one look. Following a link also closes the settings, which ends the pause in a
// level.
Ref<Button> SettingsBar::createLinkButton(void (*follow)())
{
    const auto action = [this, follow] {
        follow();
        close();
    };
    return Button::createButton(AssetsManager::current().getTexture("panels/privacyPolicyButton"), action, "",
                                LayoutManager::askStyle("SettingsBar.privacyPolicyButton.label"));
}

Ref<SettingsCard> SettingsBar::createSettingsCard()
{
    return _levelActions ? make<SettingsCard>([this] { close(); }) : make<SettingsCard>();
}

// Runs at each opening, so a language chosen since the last time is picked up without a listener.
void SettingsBar::updateTexts()
{
    const LangManager& texts = LangManager::current();
    _txtVersion->setText(std::string(SetupMap::VERSION) + "\n" +
                         texts.getLang("settings_dataVersion", *SetupMap::DATA_VERSION));
    _privacyPolicyButton->setLabel(texts.getLang("button_privacyPolicy"));
    if (_deleteAccountButton)
        _deleteAccountButton->setLabel(texts.getLang("button_deleteAccount"));
    _settingsCard->updateTexts();
}

// The views that appear and disappear together with the panel. `open`, `close` and `onPanelClosed`
// all use this list, so a view added here is handled by all three. The overlay is missing because
// it has its own alpha and place in the order.
std::vector<Ref<DisplayObject>> SettingsBar::viewsShownWhenOpen() const
{
    std::vector<Ref<DisplayObject>> all{_settingsCard, _txtVersion, _privacyPolicyButton};
    if (_deleteAccountButton)
        all.push_back(_deleteAccountButton);
    return all;
}

void SettingsBar::onSettingsButton()
{
    if (_areSettingsOpen)
        close();
    else if (canOpenSettings())
        open();
}

bool SettingsBar::canOpenSettings() const
{
    return !_levelActions || _levelActions->canPause();
}

void SettingsBar::open()
{
    // Set first, because `updateLayout` below does nothing while the settings count as closed.
    _areSettingsOpen = true;
    // The panel may have been removed by a screen that hid, or may have been built for the other
    // kind of screen. In both cases a new one is needed.
    if (!*_settingsPanel || _settingsPanel->get()->isInLevel != _levelActions.has_value())
        createPanel();
    SettingsPanel& panel = *_settingsPanel->get();
    panel.offsets = fromLowerLeftCorner(_levelActions ? SETTINGS_PANEL_OFFSET_IN_LEVEL : SETTINGS_PANEL_OFFSET);
    PopUpManager::current().openPanel(panel);
    updateTexts();

    // At the bottom of the bar, so that the settings button and the views added next stay above it
    // and can be touched.
    addChildAt(_darkOverlay, 0);
    fadeIn(*_darkOverlay, _levelActions ? 0 : OVERLAY_ALPHA); // the level screen blurs the board instead
    for (const Ref<DisplayObject>& extra : viewsShownWhenOpen())
        fadeIn(*addChild(extra), 1);
    // Needs the texts and the views in place, since the links are positioned by their sizes.
    updateLayout();
    if (_levelActions)
        _levelActions->showPause(true);
}

void SettingsBar::close()
{
    // Clears the flag before anything else. A second call then does nothing, and `onPanelClosed`
    // leaves the views alone, so that they can fade out.
    if (!std::exchange(_areSettingsOpen, false))
        return;
    PopUpManager::current().closePanel(_settingsPanel->get(), false);
    fadeOut(*_darkOverlay);
    for (const Ref<DisplayObject>& extra : viewsShownWhenOpen())
        fadeOut(*extra);
    if (_levelActions)
        _levelActions->showPause(false);
}

// Replaces the shared panel. It is not opened here, because `open` first sets the offsets that
// depend on the kind of screen.
void SettingsBar::createPanel() const
{
    clearPanel();
    const Ref<SettingsPanel> panel = make<SettingsPanel>(_levelActions.has_value());
    // This reference is weak and doesn't keep the panel alive. It becomes null when the panel is
    // gone, which `open` and `onPanelClosed` test.
    _settingsPanel = panel.get();
    PopUpManager::current().createPanel(panel, {.transition = {.open = DisplayValues{.scale = 0}},
                                                .centerOnScreen = false,
                                                .fitToScreen = false,
                                                .lockBackground = false,
                                                .autoOpen = false});
}

void SettingsBar::clearPanel()
{
    if (SettingsPanel* panel = _settingsPanel->get())
        PopUpManager::current().removePanel(*panel);
}

/// Called when any panel has closed. If the settings panel was removed together with its screen, the rest has to go,
/// too.
void SettingsBar::onPanelClosed()
{
    // If the panel still exists, it was another one that closed, and the settings stay open.
    if (!_areSettingsOpen || *_settingsPanel)
        return;
    _areSettingsOpen = false;
    for (const Ref<DisplayObject>& extra : viewsShownWhenOpen())
        extra->removeFromParent();
}

void SettingsBar::fadeIn(DisplayObject& object, double alpha)
{
    // A fade-out may still be running if the settings are reopened quickly. Its last step would
    // remove the object that is shown again here.
    Tweens::current().stop(object);
    object.setAlpha(0);
    tween(object, SETTINGS_FADE_TIME, {.alpha = alpha});
}

void SettingsBar::fadeOut(DisplayObject& object)
{
    Tweens::current().stop(object);
    tween(object, SETTINGS_FADE_TIME, {.alpha = 0}).then([&object] { object.removeFromParent(); });
}

void SettingsBar::placeInLowerLeftCorner(double buttonScale)
{
    // The scale has to be set before the height is read, or the button would not keep its margin
    // from the lower edge.
    _settingsButton->setScale(buttonScale);
    setPosition(SETTINGS_BUTTON_MARGIN, AlignUtil::STAGE_HEIGHT - _settingsButton->height() - SETTINGS_BUTTON_MARGIN);
    updateLayout();
}

Rect SettingsBar::buttonArea() const
{
    return _settingsButton->bounds(Context::stage());
}

void SettingsBar::updateLayout()
{
    if (!_areSettingsOpen)
        return;
    const Rect stage = AlignUtil::stageRect();
    // The corner of the stage in the bar's own coordinates. For an unscaled bar at {8, 700} this
    // is {-8, -700}. Width and height are taken over unconverted, which requires that the bar is
    // not scaled.
    const Point corner = fromGlobal({0, 0});
    const Rect stageBounds{corner.x, corner.y, stage.width, stage.height};
    _darkOverlay->setPosition(corner);
    _darkOverlay->setWidth(stageBounds.width);
    _darkOverlay->setHeight(stageBounds.height);
    // The card comes first: the area below it and the center of the round buttons both follow from
    // its new position and scale.
    _settingsCard->updateLayout(stageBounds);
    positionLinksAndVersion(_levelActions ? stageBounds : areaBelowCard());
    _settingsPanel->get()->placeButtons(toGlobal(_settingsCard->buttonsCenter()), _settingsCard->scaleX());
}

/// The area for the links and version numbers on a map. There they can't be in a corner of the stage, because the map
/// has buttons in its corners.
Rect SettingsBar::areaBelowCard() const
{
    Rect area = _settingsCard->bounds();
    area.y = area.bottom();
    // The offset's y is negative, so subtracting it adds the margin below the text. With links 40
    // high and a text 30 high, the area gets 40 + 30 + 14 = 84, and with the second link 84 + 40 +
    // 10 = 134. The stack then begins exactly at the card's lower edge.
    area.height = _privacyPolicyButton->height() + _txtVersion->height() - VERSION_TEXT_OFFSET_FROM_LOWER_RIGHT.y;
    if (_deleteAccountButton)
        area.height += _deleteAccountButton->height() + GAP_BETWEEN_LINKS;
    return area;
}

/// Puts the links and version numbers into the lower right corner of the area.
void SettingsBar::positionLinksAndVersion(const Rect& area)
{
    AlignUtil::rightBottom(area, _txtVersion.get(), VERSION_TEXT_OFFSET_FROM_LOWER_RIGHT);
    AlignUtil::right(area, _privacyPolicyButton.get());
    // The stack is built from the bottom up, so the text has to be placed before the link above
    // it.
    _privacyPolicyButton->setY(_txtVersion->y() - _privacyPolicyButton->height());
    // In a level, this link stands beside the privacy link, because the settings card leaves no space above it.
    if (_deleteAccountButton) {
        // Subtracted from the position of the privacy link: in a level the second link moves left
        // by its own width, on a map up by its height and the gap.
        const Point distance = _levelActions ? Point{_deleteAccountButton->width(), 0}
                                             : Point{0, _deleteAccountButton->height() + GAP_BETWEEN_LINKS};
        _deleteAccountButton->setPosition(_privacyPolicyButton->position() - distance);
    }
}

void SettingsBar::onResize()
{
    if (!_areSettingsOpen)
        return;
    _settingsPanel->get()->setPosition(fromLowerLeftCorner(SETTINGS_PANEL_OFFSET_AFTER_ROTATION));
    updateLayout();
}

void SettingsBar::onTouchOutside(const TouchEvent& event)
{
    // Only the beginning of a touch counts, so releasing a finger that was already down doesn't
    // close the settings.
    if (event.findTouch(*_darkOverlay, Touch::Phase::BEGAN))
        close();
}

/// Pauses the level when the player leaves the game, so that he finds it unchanged. Not needed if another panel has
/// paused it already.
void SettingsBar::onAppDeactivated()
{
    // A tutorial also prevents the pause, and the level itself can refuse it through `canPause`.
    if (!_areSettingsOpen && PopUpManager::current().panelsNo() == 0 && !TutorialsModel::isTutorialDisplayed() &&
        canOpenSettings())
        open();
}

void SettingsBar::onPrivacyPolicy()
{
    if (const std::string link = Context::config()["PRIVACY_POLICY"].text(); !link.empty())
        CallsMap::gotoURL(link);
}

// The configured link takes precedence. Without it, the page is derived from the launch parameter,
// and if both are empty, nothing happens.
void SettingsBar::onDeleteAccount()
{
    const std::string link = Context::config()["DELETE_ACCOUNT_LINK"].text(), site = SetupMap::launchParameter("site");
    if (!link.empty())
        CallsMap::gotoURL(link);
    else if (!site.empty())
        CallsMap::gotoURL(site + "/datadeletionrequest/");
}
