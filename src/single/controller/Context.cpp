/*
 * Makes the game's shared services and answers common questions about the player, the network and
 * the device. The constructor builds one InjectorMap that holds the services, then runs the two
 * setup steps and lastly starts the loading chain. The static methods keep no answers of their
 * own: each asks the Context, a model, the window or the network anew, so an answer can change
 * between two calls. They need the objects that they ask to exist already.
 */
#include "controller/Context.h"

#include "app/Renderer.h"
#include "app/Window.h"
#include "controller/AppleSignInManager.h"
#include "controller/AutoPopController.h"
#include "controller/CallsMap.h"
#include "controller/CheatController.h"
#include "controller/EventsMap.h"
#include "controller/LoadController.h"
#include "controller/SetupMap.h"
#include "controller/SoundsMap.h"
#include "controller/StatsController.h"
#include "display/Stage.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/LayersManager.h"
#include "managers/MobileStorageManager.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "managers/SoundsManager.h"
#include "managers/ToolTipManager.h"
#include "model/CustomDataModel.h"
#include "model/EndGameLoopModel.h"
#include "model/FeaturesProfileModel.h"
#include "model/GameModel.h"
#include "model/HitAreasModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/MapMerchantModel.h"
#include "model/ProfileModel.h"
#include "model/SubscriptionModel.h"
#include "model/UserModel.h"
#include "native/Reachability.h"
#include "service/ServiceCaller.h"
#include "utils/DeviceUtil.h"
#include "view/GameApp.h"
#include "view/game/elements/CometTail.h"

/// In the order in which they are made. None asks for one further down before all are there.
struct Context::InjectorMap {
    explicit InjectorMap(EventSender& dispatcher) : dispatcher(dispatcher) {}

    // Stands first because the members below take it in their initializers, and members are made
    // in the order of their declaration and destroyed in reverse.
    EventSender& dispatcher;

    AssetsManager assetsManager;
    // Works during construction because Context sets _root in its initializer list, before its
    // body makes this map.
    LayersManager layersManager{&Context::root().screenContainer()};
    ScreensManager screensManager{layersManager, dispatcher, assetsManager, LayersManager::SCREENS_LAYER};
    ToolTipManager toolTipManager{layersManager};
    PopUpManager popUpManager{layersManager, dispatcher, LayersManager::PANELS_LAYER};
    MobileStorageManager storageManager{SetupMap::STORAGE_NAME};
    SoundsManager soundsManager;
    LangManager langManager;
    EventsMap eventsMap{dispatcher};
    SoundsMap soundsMap{dispatcher};
    CallsMap callsMap{dispatcher};
    // Made before statsController, so that it does not remain the current one; callers reach it
    // through Context::xPromoStatsController().
    StatsController xPromoStatsController{StatsController::X_PROMO};
    StatsController statsController; // the last one is the current one
    // The condition is handed over as a function, not as a result, because it asks UserModel,
    // which is made further down. It must not be called before that model is there.
    ServiceCaller serviceCaller{storageManager, [] { return isUnidentified() || !isOnline(); }, dispatcher};
    LoadController loadController{dispatcher};
    AutoPopController autoPopController{dispatcher};

    UserModel userModel{dispatcher};
    ItemsModel itemsModel{dispatcher};
    LivesModel livesModel{dispatcher};
    LevelsModel levelsModel;
    GameModel gameModel{dispatcher};
    EndGameLoopModel endGameLoopModel;
    LiveOpsModel liveOpsModel;
    MapMerchantModel mapMerchantModel;
    SubscriptionModel subscriptionModel;
    ProfileModel profileModel{dispatcher};
    FeaturesProfileModel featuresProfileModel;
    CustomDataModel customDataModel;
    HitAreasModel hitAreasModel;
    AppleSignInManager appleSignInManager{dispatcher};
    CheatController cheatController;
    CometTail cometTail;
};

Context::Context(GameApp& root) : _root(root)
{
    // While this map is being made, _services does not point to it yet, so no service may ask for
    // xPromoStatsController() in its constructor.
    _services.reset(new InjectorMap(root));
    SetupMap::gameSetup();
    SetupMap::genericSetup();
    LoadController::current().startLoadingChain();
}

// Defined here because destroying the services needs the full InjectorMap, which only this file
// defines.
Context::~Context() = default;

// The root object is also the event bus, so this and root() return the same object under two
// types.
EventSender& Context::dispatcher()
{
    return current()._root;
}

GameApp& Context::root()
{
    return current()._root;
}

Stage& Context::stage()
{
    return Renderer::current().stage();
}

bool Context::isUnidentified()
{
    return UserModel::current().userId() == *StorageManager::UNIDENTIFIED_ACCOUNT;
}

bool Context::isRegisteredGuest()
{
    return UserModel::current().userId().find(*ServiceCaller::REGISTERED_GUEST_PREFIX) != std::string::npos;
}

bool Context::isOnline()
{
    const Reachability& network = Reachability::current();
    // Where reachability is not supported the player counts as online; otherwise such a device
    // would be offline for good.
    return !network.isSupported() || network.isReachable();
}

bool Context::isFBConnected()
{
    // A token alone is not enough: a player who has one but is offline counts as not connected.
    return isOnline() && !UserModel::current().token().empty();
}

bool Context::isLandscape()
{
    // A square stage, such as 800 by 800, counts as landscape.
    return stage().stageWidth() >= stage().stageHeight();
}

bool Context::isPhone()
{
    const Window& window = Window::current();
    // Judged by the full screen and not by the stage, so the size of the stage does not change the
    // answer.
    return DeviceUtil::getMobileDeviceType(window.fullScreenWidth(), window.fullScreenHeight()) == DeviceUtil::PHONE;
}

StatsController& Context::xPromoStatsController()
{
    return current()._services->xPromoStatsController;
}
