#include "view/screens/StartScreen.h"

#include "app/Application.h"
#include "app/Renderer.h"
#include "controller/AppleSignInManager.h"
#include "controller/SetupMap.h"
#include "display/Stage.h"
#include "events/AppleSignInManagerEvent.h"
#include "events/GameInit.h"
#include "events/MapInit.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/UserEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "model/AdsModel.h"
#include "model/AssetsMap.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/ProfileModel.h"
#include "model/UserModel.h"
#include "native/DeviceSignIn.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/FunnelController.h"
#include "services/ScreensMap.h"
#include "services/StatsController.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"
#include "utils/ObjectUtil.h"
#include "view/map/Map.h"

#include <algorithm>
#include <cmath>

static const ScreensMap::Route<StartScreen> route{ScreensMap::START_SCREEN};

namespace {

constexpr double MIN_BUTTON_SCALE = 0.9;    // smaller buttons are hard to hit
constexpr double PROGRESS_GROW_TIME = 0.25; // seconds in which the progress bar grows to a new value
constexpr double BUTTONS_FADE_TIME = 0.3;   // in seconds

} // namespace

std::vector<std::string> StartScreen::getRequiredAssets(const InitObject&)
{
    return AssetsMap::getStartAssets();
}

void StartScreen::show(const InitObject& init)
{
    Screen::show(init);
    createChildren();
    if (!std::exchange(_isFirstShow, false))
        showButtons();
}

/// Only the large pictures of this screen, because the loading curtain needs the others.
std::vector<std::string> StartScreen::getAssetsToUnload()
{
    return AssetsMap::getStartBackground();
}

void StartScreen::hide()
{
    Screen::hide();
    _picture = nullptr;
    _progress = nullptr;
    _percentageText = nullptr;
    _startButton = _facebookButton = _appleButton = nullptr;
    _settingsBar = nullptr;
    SettingsBar::clearPanel();
    _isLeaving = false;
}

void StartScreen::dispose()
{
    hide();
    Screen::dispose();
}

void StartScreen::createChildren()
{
    const AssetsManager& assets = AssetsManager::current();
    _picture = addChild(make<StartPicture>(assets.getTexture("startBackground"), assets.getTexture("startKel"),
                                           assets.getTexture("gameLogo")));
    _progress = addChild(
        make<LinearProgress>(assets.getTexture("loadingBar"), assets.getTexture("loadingMeter"), Point{16, 16}, true));
    _progress->name = "progress";
    _progress->setLimits(0, 1);
    _progress->tweenUpdate = [this] { showPercentage(); };
    FunnelController::funnel(FunnelController::FUNNEL_SHOW_PROGRESS_BAR);

    TextStyle style;
    style.font = LOADING_FONT;
    style.size = 40;
    style.color = 0x874600;
    style.width = 200;
    style.height = 67;
    style.glowColor = 0xFFF2CC;
    style.glowBlur = Renderer::current().viewport().height >= 1000 ? 8 : 5;
    style.glowStrength = 10;
    _percentageText = addChild(DisplayUtil::createTextFieldFromStyle(style));
    _percentageText->name = "percentage";

    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, UserEvent::USER_LOADED, &StartScreen::onPlayerLoaded);
    listen(dispatcher, UserEvent::USER_LOGOUT, &StartScreen::onLogout);
    listen(dispatcher, UserEvent::LOCALE_CHANGE, &StartScreen::updateLabels);
    listen(dispatcher, ScreenEvent::RESIZE, &StartScreen::updateLayout);
    listen(dispatcher, AppleSignInManagerEvent::ON_APPLE_SIGN_IN_SUCCESS, &StartScreen::onAppleSuccess);
    listen(dispatcher, AppleSignInManagerEvent::ON_APPLE_SIGN_IN_FAIL, &StartScreen::onAppleFail);
    updateLayout();
}

void StartScreen::updateProgress(double part)
{
    if (!_progress)
        return;
    if (part >= 0.5)
        FunnelController::funnel(FunnelController::FUNNEL_PROGRESS_BAR_HALF);
    _progress->setValue(part, PROGRESS_GROW_TIME);
    _dotsTimer.stop();
    cancelLater(&StartScreen::startDotsAnimation);
    if (part > 0 && part < 1)
        later(2 * PROGRESS_GROW_TIME, &StartScreen::startDotsAnimation);
}

/// Shows the percentage for the bar's current length, while the bar grows to a new value.
void StartScreen::showPercentage()
{
    _percentageText->setText(std::to_string(static_cast<int>(MathUtil::round(_progress->value() * 100))) + "%");
}

/// Shows by moving dots that the game is still loading while the bar stands still.
void StartScreen::startDotsAnimation()
{
    _dotsTimer = DisplayUtil::loadingPoints(*_percentageText);
}

/// Replaces the progress bar by the buttons, as soon as the bar is full. Does nothing as long as the player is unknown.
void StartScreen::showButtons()
{
    if (!_picture || Context::isUnidentified())
        return;
    if (!_startButton && _progress->value() > 0 && _progress->value() < 1) {
        later(PROGRESS_GROW_TIME, &StartScreen::showButtons);
        return;
    }
    FunnelController::funnel(FunnelController::FUNNEL_PROGRESS_BAR_COMPLETE);
    const bool areNew = !_startButton;
    if (areNew) {
        createButtons();
        _settingsBar = addChild(make<SettingsBar>());
        for (DisplayObject* coming : std::initializer_list<DisplayObject*>{_startButton.get(), _facebookButton.get(),
                                                                           _appleButton.get(), _settingsBar.get()})
            if (coming)
                tweenFrom(*coming, BUTTONS_FADE_TIME, {.alpha = 0}).after(BUTTONS_FADE_TIME / 2);
        DisplayUtil::fade(*_progress, BUTTONS_FADE_TIME, false);
        DisplayUtil::fade(*_percentageText, BUTTONS_FADE_TIME, false);
    }
    updateLabels();
    readOfferedLogins();
    updateButtons();
    if (areNew)
        fitPictureAboveButtons();
}

/// Makes room for the buttons: on a nearly square screen, the character in the picture (Kel) moves up.
void StartScreen::fitPictureAboveButtons()
{
    const double free = StartPicture::buttonsArea().y;
    _picture->updateLayout(free);
    tween([this](double top) { _picture->updateLayout(top); }, BUTTONS_FADE_TIME, free, positionButtonsAndGetTop())
        .then(&StartScreen::updateLayout);
}

void StartScreen::updateButtons()
{
    if (!_startButton)
        return;
    const bool hasFacebook = _showFacebookButton && !Context::isFBConnected();
    const bool hasApple = _showAppleButton && _appleButton;
    _facebookButton->setVisible(hasFacebook);
    if (_appleButton)
        _appleButton->setVisible(hasApple);
    _startButton->setVisible(_showStartButton || (!hasFacebook && !hasApple)); // at least one button is always visible
    updateLayout();
}

/// Hides the button of the social network after the player has signed in with it. The other buttons stay in place,
/// because the next screen opens in a moment.
void StartScreen::onPlayerLoaded()
{
    if (_facebookButton && Context::isFBConnected())
        DisplayUtil::fade(*_facebookButton, BUTTONS_FADE_TIME, false);
}

void StartScreen::createButtons()
{
    AssetsManager& assets = AssetsManager::current();
    _startButton = addChild(Button::createButton(
        assets.getTexture("startGameButton"), [this] { onGuestButton(); }, "",
        LayoutManager::askStyle("StartScreen.startGameButton.label")));
    _startButton->name = "startGameButton";
    _facebookButton = addChild(Button::createButton(
        assets.getTexture("facebookButton"), [this] { onFacebookButton(); }, "",
        LayoutManager::askStyle("StartScreen.facebookButton.label")));
    assets.addFBLogo(*_facebookButton, {77, 77}, {32, 27});
    if (Context::isRegisteredGuest()) { // shows the reward for signing in
        const bool isCash = UserModel::MERGE_GUEST_CURRENCY == UserModel::CASH_CURRENCY;
        const Ref<Image> gift = _facebookButton->addChild(make<Image>(assets.getTexture(isCash ? "cash" : "fbCoin")));
        gift->setPosition(LayoutManager::askPoint(isCash ? "StartScreen.cashSymbol" : "StartScreen.coinSymbol") -
                          LayoutManager::askPoint("StartScreen.facebookButton"));
    }
    if (!DeviceSignIn::current().isSupported() || DisplayUtil::getPlatform() != DisplayUtil::IOS_SYSTEM)
        return;
    const Rect size = LayoutManager::askRectangle("StartScreen.appleButton");
    _appleButton = addChild(
        Button::createButton(Texture::ofColor(static_cast<int>(size.width), static_cast<int>(size.height), 0, 0),
                             [this] { onAppleButton(); }));
    assets.addAppleButton(*_appleButton, {size.width, size.height}, {});
}

void StartScreen::updateLabels()
{
    if (!_startButton)
        return;
    _startButton->setLabel(LangManager::current().getLang("button_missOut"));
    _facebookButton->setLabel(LangManager::current().getLang("button_facebook"));
}

void StartScreen::readOfferedLogins()
{
    const Value& flags = CallsMap::THIRD_PARTY_LOGIN;
    const std::string platform = DisplayUtil::getPlatform();
    for (const auto& [group, flag] :
         {std::pair("guest_login", &_showStartButton), std::pair("facebook_login", &_showFacebookButton),
          std::pair("apple_login", &_showAppleButton)})
        if (flags.has(group))
            *flag = ObjectUtil::toBoolean(flags[group][platform]);
}

void StartScreen::onGuestButton()
{
    if (UserModel::current().maxCompletedLevel() == 0)
        FunnelController::funnel(FunnelController::FUNNEL_CONTINUED_AS_GUEST);
    setCurrentScreen();
}

void StartScreen::onFacebookButton()
{
    FunnelController::funnel(FunnelController::FUNNEL_FB_LOGIN_CLICK);
    CallsMap::current().loginUser();
}

void StartScreen::onAppleButton()
{
    enableButtons(false);
    AppleSignInManager::current().loginUserApple();
}

/// Opens the next screen as soon as the system's sign-in window has closed.
void StartScreen::onAppleSuccess()
{
    if (Application::current().isActive())
        onGuestButton();
    else
        later(0.1, &StartScreen::onAppleSuccess);
}

void StartScreen::onAppleFail()
{
    enableButtons(true);
}

void StartScreen::enableButtons(bool areEnabled)
{
    for (const Ref<Button>& button : {_startButton, _facebookButton, _appleButton})
        if (button)
            button->setEnabled(areEnabled);
}

void StartScreen::onLogout()
{
    if (SetupMap::DATA_LOADED) // otherwise the buttons appear when loading is finished
        later(0.1, &StartScreen::showButtons);
}

double StartScreen::buttonScale() const
{
    const double form = AlignUtil::STAGE_HEIGHT / AlignUtil::STAGE_WIDTH;
    return std::clamp(form - 0.5, MIN_BUTTON_SCALE, 1.0);
}

void StartScreen::updateLayout()
{
    if (!_picture)
        return;
    AlignUtil::centerBottom(AlignUtil::stageRect(), _progress.get(), {0, -20});
    AlignUtil::centerMiddle(_progress, _percentageText.get(),
                            {0, -7}); // the bar's picture includes a shadow below the bar
    if (_settingsBar)
        _settingsBar->placeInLowerLeftCorner();
    _picture->updateLayout(positionButtonsAndGetTop());
}

/// Stacks the buttons from below: Apple, guest, social network. Returns the y coordinate of their upper end.
double StartScreen::positionButtonsAndGetTop()
{
    std::vector<Button*> buttons;
    double height = 0;
    for (const Ref<Button>& button : {_appleButton, _startButton, _facebookButton})
        if (button && button->isVisible()) {
            button->setScale(buttonScale());
            height += button->height();
            buttons.push_back(button.get());
        }
    if (buttons.empty())
        return AlignUtil::STAGE_HEIGHT;
    const Rect area = StartPicture::buttonsArea();
    double y = std::min(area.center().y + height / 2, area.bottom());
    for (Button* button : buttons)
        button->setPosition(area.center().x - button->width() / 2, y -= button->height());
    return y;
}

void StartScreen::setCurrentScreen()
{
    if (!SetupMap::DATA_LOADED) {
        timer(100ms, &StartScreen::setCurrentScreen);
        return;
    }
    if (isShow() && std::exchange(_isLeaving, true))
        return; // a second tap, or a second call after the network has come back
    PopUpManager& popUps = PopUpManager::current();
    popUps.discardCloseCallbacks(); // the callbacks may open a house or level for the previous player
    // Closes the level of the player who was signed in before.
    if (GameModel& game = GameModel::current(); game.gameStarted()) {
        game.setGameStarted(false);
        popUps.closeAllPanels();
    }
    const UserModel& user = UserModel::current();
    const LevelsModel& levels = LevelsModel::current();
    const ProfileModel& profile = ProfileModel::current();
    const int completed = user.maxCompletedLevel(), world = user.maxMap();
    if (completed == 0 && !user.hasChosenLocale())
        return openLocalesPanel();
    if (completed == 0)
        return openStory(world, true);
    const int lastWorld = levels.getMap(completed);
    const bool isNewWorld = lastWorld == world - 1 && !user.isLevelFinished(completed + 1) &&
                            completed != Context::config()["LEVELS_BATCHING"]["maxLevel"].integer();
    if (isNewWorld && profile.unseenStoryPage(lastWorld) != 0)
        toMapScreen(lastWorld); // shows the last page of that world's story, then opens the next world
    else if (isNewWorld && levels.getStoryNo(world, 1) > profile.storyNo())
        openStory(world, false);
    else
        toMapScreen();
}

/// Lets a new player choose the language before the story begins. Afterwards the next screen is chosen again, because
/// the server may have sent the player's progress by then.
void StartScreen::openLocalesPanel()
{
    const auto leadOn = [this] {
        _isLeaving = false;
        setCurrentScreen();
    };
    Context::dispatcher().send(OpenPanelEvent::LOCALES_PANEL,
                               {.initObj = {.callback = leadOn, .fromStartScreen = true}});
}

void StartScreen::openStory(int world, bool leadsToLevel)
{
    Context::stage().setColor(0);
    LevelsModel::SELECTED_MAP = world;
    const auto next = [this, leadsToLevel] {
        if (leadsToLevel)
            toGameScreen();
        else
            toMapScreen();
    };
    Context::dispatcher().send(OpenPanelEvent::STORY_PANEL,
                               {.initObj = {.callBack = next, .newPage = LevelsModel::current().getStoryNo(world, 1)}});
    if (leadsToLevel)
        later(1, [] {
            LoadController::FIRST_LEVEL_ASSETS_LOADED = true;
            Context::dispatcher().send(ScreenEvent::FIRST_LEVEL_ASSETS_LOADED);
        });
}

void StartScreen::toMapScreen(int world)
{
    Map::savedState.change() = {}; // another player may have used the map before
    LiveOpsModel::current().checkEventProgress();
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = world}});
    AdsModel::current().tryAppLaunchTrigger();
}

void StartScreen::toGameScreen()
{
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN,
                               {ScreensMap::GAME_SCREEN, GameInit{.level = 1, .mode = LevelVO::NORMAL_LEVEL}});
    LivesModel::current().refillLives(); // an earlier try at the first level may have cost lives
    const UserModel& user = UserModel::current();
    StatsController::current().newUserStat(user.coins(), user.cash());
}
