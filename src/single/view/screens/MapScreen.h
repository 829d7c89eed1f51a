#pragma once

#include "base/Static.h"
#include "display/Image.h"
#include "records/BubbleVO.h"
#include "ui/Button.h"
#include "ui/LayoutParts.h"
#include "ui/Screen.h"

#include <vector>

class DailyBonusButton;
class EglButton;
class LivesBar;
class LiveOpsMapBar;
class Map;
class MapOffers;
class SettingsBar;
class TouchSheet;

/// The screen of the world map: one world, which the player can move and zoom, with bars and buttons around it. The
/// player returns here after every level. Then `AutoPopController` decides which panels open.
class MapScreen : public Screen {
public:
    void show(const InitObject& init) override;
    void hide() override;
    std::vector<std::string> getRequiredAssets(const InitObject& init) override;

    /// Null while another screen is shown.
    static Map* shownMap();
    static TouchSheet* mapTouchSheet();

    // ---- areas on the display stage

    static double topBarsBottom();
    /// The area between the bars. The map itself reaches a little further, behind the waves of the bars.
    static Rect areaBetweenBars();
    static std::vector<BubbleVO> getLevelAsTutorialBubble(int levelNo);
    static std::vector<BubbleVO> getGateAsTutorialBubble(int lockNo);
    static std::vector<BubbleVO> getWorldsButtonAsTutorialBubble();
    static std::vector<BubbleVO> getEglButtonAsTutorialBubble();
    /// The areas of all buttons that cover the map.
    static std::vector<Rect> buttonAreas();
    /// The first house of zone 1 that was not won yet; 0 if all were.
    static int getLowestUnpassedPoi();

private:
    Ref<Map> _map;
    Ref<TouchSheet> _touchSheet;
    Ref<Image> _topBar;
    Ref<Container> _bottomBar;
    Ref<Container> _currencyBars; // coins and lives
    Ref<Container> _buttons;
    Ref<LivesBar> _livesBar;
    Ref<MapOffers> _offers;
    Ref<DailyBonusButton> _dailyBonusButton;
    Ref<EglButton> _endlessLevelsButton;
    Ref<Button> _storyButton, _worldsButton, _giftsButton, _moreGamesButton;
    Ref<Button> _adButton;
    Ref<Button> _loginButton, _earnButton, _offlineIcon;
    Ref<LiveOpsMapBar> _liveOpsBar;
    Ref<SettingsBar> _settingsBar;

    static MapScreen* shown();
    void createTouchSheet();
    void createBars();
    void createButtons();
    Ref<Button> createButton(const std::string& name, Button::Action action);
    void showTexts();
    void updateButtons();
    void updateLayout();
    void positionButtons(double scale);
    void stackRightButtons();
    void unloadPreviousWorld();

    void onLoadingHidden();
    void onPlayerLoaded();
    void onCheckAvailable();
    void onEndlessLevelsExpired();
    void onSubscriptionAward();
    void onNewStory();
    void openStory(int newPage);
    void openWorldsScreen();
    static void onLoginButton();
    static void onGiftsButton();
    void onAdButton();
};
