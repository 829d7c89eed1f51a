/*
 * Builds the game's long-lived objects as members of one structure and then starts the loading.
 * The members share one event sender, through which they hear of each other's events, and some
 * also get a manager from further up. Construction comes first, then the setup in `SetupMap`, and
 * the loading chain last, because it uses the finished objects.
 */
#include "controller/InjectorMap.h"

#include "controller/AppleSignInManager.h"
#include "controller/AutoPopController.h"
#include "controller/CheatController.h"
#include "controller/LevelEndAnimations.h"
#include "controller/LoadController.h"
#include "controller/SetupMap.h"
#include "controller/SoundsMap.h"
#include "managers/AnimationsManager.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/LayersManager.h"
#include "managers/MobileStorageManager.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "managers/SoundsManager.h"
#include "managers/ToolTipManager.h"
#include "model/ActiveTimeBonus.h"
#include "model/AdMediationModel.h"
#include "model/AdsModel.h"
#include "model/CrossPromotionModel.h"
#include "model/CustomDataModel.h"
#include "model/DailyBonusModel.h"
#include "model/DealsModel.h"
#include "model/DialoguesModel.h"
#include "model/EndGameLoopModel.h"
#include "model/EnergyModel.h"
#include "model/FeaturesProfileModel.h"
#include "model/FriendsModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/HitAreasModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/MapMerchantModel.h"
#include "model/ProductsModel.h"
#include "model/ProfileModel.h"
#include "model/SubscriptionModel.h"
#include "model/TreasuresModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "service/ServiceCaller.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "services/StatsController.h"

/// Services are created in this order, so each constructor can use the services above it.
struct InjectorMap::Services {
    // Only `layersManager` needs `display`, so it is initialized here; the other members have
    // their initializers at their declarations. The order in this list has no effect: C++ follows
    // the order of the declarations.
    Services(EventSender& dispatcher, const Ref<Container>& display) : dispatcher(dispatcher), layersManager(display) {}

    // A reference, so the sender must outlive this structure. It stands first because the
    // initializers below read it.
    EventSender& dispatcher;

    AssetsManager assetsManager;
    LayersManager layersManager;
    // Takes references to managers declared above. Moving it above `layersManager` or
    // `assetsManager` would hand it objects that are not constructed yet.
    ScreensManager screensManager{layersManager, dispatcher, assetsManager, LayersManager::SCREENS_LAYER};
    ToolTipManager toolTipManager{layersManager};
    PopUpManager popUpManager{layersManager, dispatcher, LayersManager::PANELS_LAYER};
    AnimationsManager animationsManager;
    MobileStorageManager storageManager{SetupMap::STORAGE_NAME};
    SoundsManager soundsManager;
    LangManager langManager;
    EventsMap eventsMap{dispatcher};
    SoundsMap soundsMap{dispatcher};
    CallsMap callsMap{dispatcher};
    StatsController xPromoStatsController{StatsController::X_PROMO_SERVICE};
    // The context is passed as a function because `gameModel` is declared further down and does
    // not exist yet. The function must not be called before `gameModel` has been constructed.
    StatsController statsController{StatsController::DEFAULT_SERVICE,
                                    // created last, so this one is `StatsController::current()`
                                    [] { return GameModel::current().statsContext(); }};
    // The condition is a function, so each call sees the present state: it is true while the
    // player is unidentified or the device is offline, and can change after a login or a lost
    // connection.
    ServiceCaller serviceCaller{storageManager, [] { return Context::isUnidentified() || !Context::isOnline(); },
                                dispatcher};
    // Its constructor listens to `StorageManager::current()`, so the storage has to be created
    // before it. The models below do not exist yet; they are first needed when the loading chain
    // starts.
    LoadController loadController{dispatcher};
    AutoPopController autoPopController{dispatcher};

    UserModel userModel{dispatcher};
    FriendsModel friendsModel{dispatcher};
    HelpersModel helpersModel{dispatcher};
    ActiveTimeBonus activeTimeBonus{dispatcher};
    ItemsModel itemsModel{dispatcher};
    LivesModel livesModel{dispatcher};
    EnergyModel energyModel{dispatcher};
    LevelsModel levelsModel;
    TreasuresModel treasuresModel;
    GameModel gameModel{dispatcher};
    EndGameLoopModel endGameLoopModel{dispatcher};
    DialoguesModel dialoguesModel{dispatcher};
    LiveOpsModel liveOpsModel{dispatcher};
    MapMerchantModel mapMerchantModel{dispatcher};
    DailyBonusModel dailyBonusModel{dispatcher};
    SubscriptionModel subscriptionModel{dispatcher};
    // The constructor only adds listeners. The models and managers that the animations use are
    // looked up when an event arrives.
    LevelEndAnimations levelEndAnimations{dispatcher};
    ProfileModel profileModel{dispatcher};
    DealsModel dealsModel{dispatcher};
    AdMediationModel adMediationModel{dispatcher};
    AdsModel adsModel{dispatcher};
    CrossPromotionModel crossPromotionModel{dispatcher};
    TutorialsModel tutorialsModel{dispatcher};
    FeaturesProfileModel featuresProfileModel;
    ProductsModel productsModel{dispatcher};
    CustomDataModel customDataModel;
    HitAreasModel hitAreasModel;
    AppleSignInManager appleSignInManager{dispatcher};
    CheatController cheatController;
};

InjectorMap::InjectorMap(EventSender& dispatcher, const Ref<Container>& display)
    : _services(std::make_unique<Services>(dispatcher, display))
{
    // Possible only now, since the object that is registered belongs to `_services`.
    Context::registerCrossPromotionStats(_services->xPromoStatsController);
    SetupMap::gameSetup();
    SetupMap::genericSetup();
    // Must stay last: for an unidentified player the chain asks for the player record at once and
    // reads `UserModel::current()` while doing so.
    LoadController::current().startLoadingChain();
}

// Defined here because `std::unique_ptr` needs the complete type `Services` to delete it, and the
// header only declares that type. The members are destroyed in reverse order, so the models go
// before the managers that they may use.
InjectorMap::~InjectorMap() = default;
