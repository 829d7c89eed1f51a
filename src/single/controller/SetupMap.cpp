/*
 * Writes fixed start values into static settings of services, managers and views, and later
 * spreads the loaded game data and player record over them. `loadData` leads the way: it applies
 * the game data, reads the player from the server's answer or from the storage, and ends in
 * `finishDataLoad`, which announces `USER_LOADED`. The order matters, because later steps use what
 * earlier ones stored, such as the layout and the config. Data can be loaded again during a
 * session, so `DATA_LOADED` and `HAS_SERVER_ANSWERED` guard the steps that belong to the first
 * time.
 */
#include "controller/SetupMap.h"

#include "app/Renderer.h"
#include "controller/CheatController.h"
#include "controller/InitLocalNotifications.h"
#include "controller/InitPushNotifications.h"
#include "events/UserEvent.h"
#include "managers/AnimationsManager.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "managers/SoundsManager.h"
#include "managers/StorageManager.h"
#include "model/AdMediationModel.h"
#include "model/CrossPromotionModel.h"
#include "model/FeaturesProfileModel.h"
#include "model/ItemsModel.h"
#include "model/LivesModel.h"
#include "model/UserModel.h"
#include "native/AppRating.h"
#include "records/FriendVO.h"
#include "service/ServiceCaller.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/StatsController.h"
#include "ui/GenericAlert.h"
#include "ui/LinearProgress.h"
#include "ui/ToolTip.h"
#include "ui/TouchSheet.h"
#include "ui/TweenedTextField.h"
#include "utils/LayoutManager.h"
#include "utils/LogUtil.h"

void SetupMap::basicSetup()
{
    ServiceCaller::API_PATH = launchParameter("server");
    ServiceCaller::KEY = launchParameter("key");
    ServiceCaller::CIPHER_KEY = launchParameter("cipherKey");
    // The signature and the cipher are each on exactly when their own key is not empty, so both
    // keys must be assigned before these flags are derived.
    ServiceCaller::USE_SIGNATURE = !ServiceCaller::KEY->empty();
    ServiceCaller::USE_MESSAGE_ID = true;
    ServiceCaller::USE_CIPHER = !ServiceCaller::CIPHER_KEY->empty();
    // The hook returns nothing: its effect lies in the records inside `answer`, the player's own
    // and that of each friend in the list.
    ServiceCaller::CONVERT_ANSWER = [](const Value& answer) {
        UserVO::packLevelsInRecord(answer["userData"]);
        const Value friends = answer["fbData"]["appFriends"];
        for (const Value& one : friends.items())
            FriendVO::packScoresInRecord(one);
    };
}

void SetupMap::gameSetup()
{
    ScreensManager::CHANGE_SCREEN_DELAY = 0.7;
    LivesModel::ENABLE_LOCAL_NOTIFICATIONS = true;
    CrossPromotionModel::ENABLE_CROSS_PROMOTION = true;
    // A function rather than a value, so that the state of the ad is looked up whenever somebody
    // asks.
    PendingAction::IS_AD_OPEN = [] { return AdMediationModel::current().isAdOpen(); };
}

void SetupMap::genericSetup()
{
    LogUtil::ver = VERSION;
    ScreensManager::LOADING_POLICY = ScreensManager::LOAD_AND_UNLOAD;
    TweenedTextField::FIXED_TWEEN_DURATION = 0.7;
    LinearProgress::TWEEN_DURATION = 0.7;
    PopUpManager::BACKGROUND_SCREEN_ALPHA = 0.55;
    PopUpManager::PANEL_OPEN_SOUND = "openPanel";
    PopUpManager::PANEL_CLOSE_SOUND = "closePanel";
    Button::DEFAULT_STYLE.change().size = 16;
    Button::DEFAULT_STYLE.change().bold = false;
    AlignUtil::ROUND_COORDINATES = true;
    TouchSheet::ROUND_COORDINATES = true;
    AssetsManager::current().rawAssetManager().setMaxDownloads(1);
}

void SetupMap::loadData(const Value& gameData, const Value& initData)
{
    // Remembered before any data is applied, because the comparison further down needs the
    // language from before this load.
    const std::string language = LangManager::current().locale();
    const Value data = FeaturesProfileModel::current().loadData(gameData, initData);
    applyGameData(data);
    DataReaders::readTuning(data);
    // Must come before the player is loaded: `loadServerPlayer` reads `APPLE_APP_ID` through
    // `Context::config()`.
    Context::registerConfig(data["CONFIG"]);
    LangManager::current().loadLangObjects(data["LOCALES"]);
    AnimationsManager::current().registerSkeletonAnimations(data["ANIMATIONS"]);
    DataReaders::readTables(data);
    // Anything that is not a record, not just a missing answer, leads to the stored player.
    if (initData.isRecord())
        loadServerPlayer(initData);
    else
        loadStoredPlayer();
    StatsController::current().startOnlinePinging();
    setGenericAlertAppearance();
    if (LangManager::current().locale() != language)
        Context::dispatcher().send(UserEvent::LOCALE_CHANGE);
    // The end of loading can be delayed by 11 ms per completed level: with 200 levels,
    // `finishDataLoad` runs after 2200 ms. `loadData` has returned by then, so callers must wait
    // for `USER_LOADED`.
    if (CheatController::current().checkCompletedLevels())
        CheatController::current().timer(UserModel::current().maxCompletedLevel() * 11ms, finishDataLoad);
    else
        finishDataLoad();
}

void SetupMap::showStats()
{
    constexpr double SCALE = 1.5;
    Renderer& renderer = Renderer::current();
    renderer.showStatistics(!renderer.showsStatistics(), SCALE);
}

void SetupMap::applyGameData(const Value& data)
{
    const Value config = data["CONFIG"];
    DATA_VERSION = data["DATA_VERSION"].text();
    if (config["MOBILE_BLACK_FPS_BOX"])
        showStats();
    TouchSheet::DOUBLE_TAP_TO_ZOOM = static_cast<bool>(config["DOUBLE_TAP_TO_ZOOM"]);
    // Set before `askStyle` is called below, which takes the tooltip's style from the layout.
    LayoutManager::LAYOUT_DATA = data["LAYOUT"];
    LogUtil::REMOTE_ERRORS_FILTER = fromValue<std::vector<std::string>>(data["REMOTE_ERRORS_FILTER"]);
    ToolTip::DEFAULT_STYLE = LayoutManager::askStyle("ToolTip.txtTip");
    ServiceCaller::INTERNET_CONNECTION_TIMEOUT = static_cast<int>(data["INTERNET_CONNECTION_TIMEOUT"].integer());
}

void SetupMap::loadStoredPlayer()
{
    StorageManager& storage = StorageManager::current();
    loadIsBuyer();
    DataReaders::readStoredPlayer(storage.getUserData());
    // Depends on the record that was read just above. A player who has started the first level but
    // not completed it still counts as being on the first run.
    FIRST_RUN = UserModel::current().maxCompletedLevel() == 0;
    AssetsManager::DATA_REV = storage.gameDataRev();
    AssetsManager::GRAPHICS_REV = storage.graphicsRev();
    SoundsManager::SOUNDS_REV = 0;
}

void SetupMap::loadServerPlayer(const Value& answer)
{
    storeIsBuyer(static_cast<bool>(answer["isBuyer"]));
    DataReaders::readServerPlayer(answer);
    MIN_REQUIRED_VERSION = answer["revisions"]["minRequiredVersion"].text();
    RECOMMENDED_VERSION = answer["revisions"]["recommendedVersion"].text();
    NOTIFICATION = answer["notification"];
    // `std::exchange` gives back the old value: false for the first answer, which goes on, and
    // true for later ones, which stop here. The steps below therefore run once, while those above
    // run for each answer.
    if (std::exchange(HAS_SERVER_ANSWERED.change(), true))
        return;
    if (AppRating::current().isSupported())
        AppRating::current().setApplicationId(Context::config()["APPLE_APP_ID"].text());
    // Each function has its own `try`, so an exception in the first neither skips the second nor
    // interrupts `loadData`. The paired text is the label in the log.
    for (const auto& [name, setUp] : {std::pair{"Push notifications error", &InitPushNotifications::Execute},
                                      std::pair{"Notifications error", &InitLocalNotifications::Execute}})
        try {
            setUp();
        } catch (const std::exception& error) {
            LogUtil::log(name, error.what());
        }
}

void SetupMap::setGenericAlertAppearance()
{
    const AssetsManager& assets = AssetsManager::current();
    const LangManager& texts = LangManager::current();
    // Texts, styles and textures are fetched now, not when an alert opens. A new language or
    // layout reaches the alerts only through another call, which `loadData` makes after applying
    // both.
    GenericAlert::GENERIC_ALERT =
        GenericAlert::Appearance{.supportTexture = assets.getTexture("panels/panelBack"),
                                 .supportGrid = LayoutManager::askRectangle("GenericAlert.support.grid"),
                                 .supportLayout = "GenericAlert.support",
                                 .titleStyle = LayoutManager::askStyle("GenericAlert.titleStyle"),
                                 .messageStyle = LayoutManager::askStyle("GenericAlert.messageStyle"),
                                 .buttonLabelStyle = LayoutManager::askStyle("GenericAlert.genericButton.label"),
                                 .buttonTexture = assets.getTexture("panels/okButton"),
                                 .okButton = texts.getLang("button_ok"),
                                 .cancelButton = texts.getLang("button_cancel"),
                                 .yesButton = texts.getLang("button_yes"),
                                 .noButton = texts.getLang("button_no"),
                                 .buttonsGap = LayoutManager::ask("GenericAlert.buttonsGap").number(),
                                 .buttonsOffset = LayoutManager::askPoint("GenericAlert.buttonsOffset")};
}

void SetupMap::finishDataLoad()
{
    LangManager::current().chooseTapOrClickWord(true);
    // only at the start: when the data is loaded again later, items that were just won may still have to fly
    if (!DATA_LOADED)
        ItemsModel::current().cleanLastCollectedItems();
    // Sent before `DATA_LOADED` is set, so a listener that runs during the first `send` still
    // finds it false.
    Context::dispatcher().send(UserEvent::USER_LOADED);
    DATA_LOADED = true;
}
