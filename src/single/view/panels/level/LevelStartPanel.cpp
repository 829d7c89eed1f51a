/*
 * Builds the panel for a level about to be played and starts the game from it. The level number is
 * read first, GameModel then picks the task, and the views are made from both. A rotation throws
 * the views away and makes them again, so whatever must outlast that is kept in fields or carried
 * over by hand. The play button stays locked until the opening transition has ended and the
 * tutorial triggers have been sent. After that the player leaves for the game, for the merchant's
 * panel or back to the map, and each way sends its own event.
 */
#include "view/panels/level/LevelStartPanel.h"

#include "controller/AutoPopController.h"
#include "controller/VoiceLines.h"
#include "events/GameInit.h"
#include "events/MapEvent.h"
#include "events/MerchantEvent.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/MapMerchantModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "model/attempt/PredictionTreasureSystem.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "services/FunnelController.h"
#include "services/ScreensMap.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/LogUtil.h"
#include "view/components/HighScores.h"
#include "view/components/MerchantMascot.h"
#include "view/panels/friends/FriendsExample.h"
#include "view/panels/level/LevelState.h"
#include "view/panels/merchant/MerchantExample.h"
#include "view/screens/MapScreen.h"

namespace {

/// Example state for `./play --open`: gives the player the first `amount` items of a level.
void giveItemsOfLevel(int levelNo, size_t amount)
{
    // The level must exist and have at least `amount` items, as neither is checked here.
    for (size_t i = 0; i < amount; ++i)
        ItemsModel::current().addItemWithoutServerCall(
            LevelsModel::current().getLevel(levelNo)->items.at(i).at(0).text(), 1, std::to_string(levelNo));
}

// "medium" starts with one item of its level found and "allFound" with three, the amount that
// areAllItemsFound compares with.
const EventsMap::Route<LevelStartPanel> route{OpenPanelEvent::LEVEL_START_PANEL,
                                              {{"easy", {7}},
                                               {"medium", {8}, [] { giveItemsOfLevel(8, 1); }},
                                               {"allFound", {9}, [] { giveItemsOfLevel(9, 3); }},
                                               {"friends", {7}, FriendsExample::signIn},
                                               {"merchant", {22}, [] { MerchantExample::startAfterWonLevels(1); }}}};

// The last level for which this panel reports funnel steps: statistics about how far new players get.
constexpr int LAST_LEVEL_WITH_REPORTED_START_PANEL = 50;
// With the box at y 300 and a card bottom of 200, the group is put at 300 + 15 - 200 = 115, so the
// cards end at 315, 15 inside the box.
constexpr double DIFFICULTY_CARDS_OVERLAP = 15;    // how far the cards reach into the box below them
constexpr int LAST_WORLD_WITH_MIRRORED_MASCOT = 8; // the pictures of later guides already look in the right direction

} // namespace

LevelStartPanel::LevelStartPanel()
{
    offsets = Point();
}

void LevelStartPanel::createChildren()
{
    AutoPopController::current().clearPendingEvents();
    _levelNo = initObj.as<LevelInit>().levelNo;
    const LevelVO* level = LevelsModel::current().getLevel(_levelNo);
    // Without a level no view is made and _playButton stays null, which is why onOrientationChange
    // repeats this check. The base class's close is called directly, so no CLOSE_TUTORIAL is sent
    // for a panel that never showed one.
    if (!level) {
        LogUtil::log("There is no level", _levelNo);
        return Panel::close();
    }
    // Kept because onPlay needs the mode later, when the level record is no longer at hand.
    _levelMode = level->mode;
    TutorialsModel::registerOrigin("levelStartPanel", *this);
    HelpersModel::current().restoreAllCosts();
    // Levels 2 to 50 are reported; level 1 and those from 51 on are not.
    if (_levelNo > 1 && _levelNo <= LAST_LEVEL_WITH_REPORTED_START_PANEL)
        FunnelController::funnel(FunnelController::FUNNEL_CLICK_LEVEL + std::to_string(_levelNo));
    // Has to come before createViews, since the cards compare their stage with _difficulty. It
    // stays out of createViews so that a rotation does not set the tasks again.
    _difficulty = GameModel::current().setTasksForLevel(_levelNo);
    createViews(*level);
    _playButton->setTouchable(false);

    listen(*this, PanelEvent::ON_OPEN_TRANSITION_COMPLETE, &LevelStartPanel::onPanelOpened);
    listen(*dispatcher, MerchantEvent::FAIL_MERCHANT, &LevelStartPanel::onMerchantGone);
    timer(10ms, &LevelStartPanel::announceContentReady);
}

// Replaces all children with views for the new orientation. The level's task, the lock of the play
// button and the arrow carry over.
void LevelStartPanel::onOrientationChange()
{
    const LevelVO* level = LevelsModel::current().getLevel(_levelNo);
    if (!level)
        return;
    // Read before the old button is disposed. If the stage turns during the opening transition,
    // the new button is locked too, until the timer in onPanelOpened frees it.
    const bool isPlayable = _playButton->isTouchable();
    // Walks over a copy, because disposing a child may change the list of children.
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
    createViews(*level);
    _playButton->setTouchable(isPlayable);
    // The flag is cleared here and set again by pointAtPlayButton, which aims the arrow at the new
    // button.
    if (std::exchange(_isArrowShown, false))
        pointAtPlayButton();
}

// The box for the items is made before the cards and the row of items, as both are placed in
// relation to it.
void LevelStartPanel::createViews(const LevelVO& level)
{
    const LangManager& texts = LangManager::current();
    const bool isAllCollected = areAllItemsFound();
    const std::string root = LayoutManager::keyForOrientation("LevelStartPanel");
    const LayoutParts parts(*this, root);
    parts.add("highScores", make<HighScores>(_levelNo, [this] { close(); }));
    createPicture(parts);
    createCommonChildren(root, texts.getLang("panel_levelStart_level", _levelNo), {}, [this] { onCloseButton(); });
    const Ref<NineSlice> itemsBox = parts.frame("imagesSupport");
    LayoutManager::roundParameters(*itemsBox);
    createDifficultyCards(*itemsBox, isAllCollected);
    createStars(parts);
    parts.text("txtItems", texts.getLang(isAllCollected ? "panel_levelEnd_items" : "panel_levelStart_items"));
    createItems(parts, level, *itemsBox);
    _playButton = parts.button("playButton", "panels/playButton", texts.getLang("button_play"), [this] { onPlay(); });
    _playButton->addShadow();
}

/// In the merchant's levels he takes the place of the guide, below the map's bars if the stage is upright. His pictures
/// are loaded with a map, so a merchant who has just arrived is only shown from the next map on.
void LevelStartPanel::createPicture(const LayoutParts& parts)
{
    // Both conditions are needed: the merchant has to belong to this level and his texture has to
    // be loaded. Otherwise the guide of the level's map is shown.
    if (MapMerchantModel::current().showMaskot(_levelNo) &&
        AssetsManager::current().hasTexture("panels/merchantIcon")) {
        const Ref<MerchantMascot> merchant = addChild(make<MerchantMascot>());
        LayoutManager::apply(merchant.get(), parts.key("merchant"));
        freeTopHeight = Context::isLandscape() ? 0 : MapScreen::topBarsBottom();
        // Closes through close and not onCloseButton, so the map gets no MAP_STABLE while the
        // merchant's panel opens.
        DisplayUtil::addTouchAction(*merchant, {.onRelease = [this](Point) {
            dispatcher->send(OpenPanelEvent::MAP_MERCHANT_PANEL, {.initObj = {_levelNo}});
            close();
        }});
        return;
    }
    const int map = LevelsModel::current().getMap(_levelNo);
    const Ref<Image> picture = parts.mascot("mascot", "panels/levelStartPicture", map);
    if (map <= LAST_WORLD_WITH_MIRRORED_MASCOT)
        AlignUtil::flip(*picture, AlignUtil::FLIP_HORIZONTAL);
    picture->setTouchable(false);
}

// With two stars earned, star1 and star2 are full and star3 is a hole.
void LevelStartPanel::createStars(const LayoutParts& parts)
{
    const int stars = UserModel::current().getLevelStars(_levelNo);
    for (int star = 1; star <= 3; ++star)
        parts.image("star" + std::to_string(star), star <= stars ? "fullStar" : "panels/starHole");
}

void LevelStartPanel::createDifficultyCards(const DisplayObject& itemsBox, bool isAllCollected)
{
    _difficultyCards = make<Group>(Group::HORIZONTAL_LAYOUT, 15);
    for (int stage = 0; stage < 3; ++stage) {
        // If _difficulty is 1, the cards are passed, active and locked. Once all items are found
        // none is locked, but the card at _difficulty stays active, because that test comes first
        // below; LevelState then marks it as won through its last argument.
        const bool isPassed = stage < _difficulty || isAllCollected;
        _difficultyCards->addChild(make<LevelState>(stage,
                                                    stage == _difficulty ? LevelState::STATE_ACTIVE
                                                    : isPassed           ? LevelState::STATE_PASSED
                                                                         : LevelState::STATE_LOCKED,
                                                    isAllCollected));
    }
    // The scale is set before the group is centred and measured, since both depend on its final
    // size.
    _difficultyCards->setScale(1.15);
    addChild(_difficultyCards);
    AlignUtil::center(itemsBox, _difficultyCards.get());
    _difficultyCards->setY(itemsBox.y() + DIFFICULTY_CARDS_OVERLAP - _difficultyCards->bounds().bottom());
}

void LevelStartPanel::createItems(const LayoutParts& parts, const LevelVO& level, const DisplayObject& itemsBox)
{
    const Ref<Group> row = parts.row("itemsGroup");
    // The field is replaced on each rebuild, so getBubblesForPlayAgainItems searches the items now
    // on the stage and not disposed ones.
    for (const Ref<PossibleItem>& item : _items = PossibleItem::createForLevel(level)) {
        item->hideMark();
        item->hideQuantities();
        row->addChild(item);
    }
    // Centred last, when the row has its full width.
    AlignUtil::center(itemsBox, row.get());
}

void LevelStartPanel::onPanelOpened()
{
    VoiceLines::playStartCurrentSound();
    const UserModel& user = UserModel::current();
    const auto trigger = [this](const Value& value) {
        dispatcher->send(TutorialEvent::TRIGGER_TUTORIAL, {.trigger = "levelStartPanel", .triggerValue = value});
    };
    // For a finished level 8 with PLAY_AGAIN_ITEM "s", the triggers are "passed", 8 and "as". An
    // item's name gives "ai" instead, and an empty one sends no third trigger.
    trigger(user.isLevelFinished(_levelNo) ? "passed" : "");
    trigger(_levelNo);
    if (!PLAY_AGAIN_ITEM->empty())
        trigger(*PLAY_AGAIN_ITEM == "s" ? "as" : "ai");
    // The configured level decides, not the one shown here: the arrow appears on the start panel
    // of any level until that one is finished, unless a tutorial is displayed.
    const int arrowLevel = static_cast<int>(Context::config()["PRE_LEVEL_TUTORIAL_ARROW_LEVEL"].integer());
    if (!TutorialsModel::isTutorialDisplayed() && !user.isLevelFinished(arrowLevel))
        pointAtPlayButton();
    // Asked after the triggers, as they may have started a tutorial. The longer wait then keeps a
    // hasty tap from starting the game at once.
    timer(TutorialsModel::isTutorialDisplayed() ? 400ms : 10ms, [this] { _playButton->setTouchable(true); });
}

void LevelStartPanel::pointAtPlayButton()
{
    _isArrowShown = true;
    showArrowAt(*_playButton);
}

void LevelStartPanel::onPlay()
{
    // Handed over before it is cleared, so the reason for playing again serves one game. Leaving
    // by onCloseButton does not clear it.
    PredictionTreasureSystem::PREDICTED_BY_TUTORIAL = *PLAY_AGAIN_ITEM;
    PLAY_AGAIN_ITEM = "";
    close();
    AutoPopController::current().clearPendingEvents();
    dispatcher->send(ScreenEvent::CHANGE_SCREEN,
                     {ScreensMap::GAME_SCREEN, GameInit{.level = _levelNo, .mode = _levelMode}});
}

// Playing, the close button, the merchant and the high scores all leave through this override, so
// a tutorial pointing at the panel ends with it.
void LevelStartPanel::close(std::function<void()> onClose)
{
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
    Panel::close(std::move(onClose));
}

/// Called when the player returns to the map without playing. The map then shows what comes next.
void LevelStartPanel::onCloseButton()
{
    close();
    dispatcher->send(MapEvent::MAP_STABLE, {.levelNo = _levelNo, .fromStartPanel = true});
}

BubbleVO LevelStartPanel::getPlayButtonAsTutorialBubble() const
{
    return BubbleVO::aroundObject(*_playButton, {-3, -2, 6, 4}, 25);
}

bool LevelStartPanel::areAllItemsFound() const
{
    return ItemsModel::current().collectedAmountForLevel(_levelNo) == 3;
}

// The second test is needed because _difficulty alone does not tell whether the level still has
// items to find.
bool LevelStartPanel::isMediumDifficultyNext() const
{
    return _difficulty == 1 && !areAllItemsFound();
}

BubbleVO LevelStartPanel::getMediumTypeAsTutorialBubble() const
{
    // Child 1 is the medium card, because createDifficultyCards adds the stages in the order 0, 1,
    // 2.
    return BubbleVO::aroundObject(*_difficultyCards->childAt(1), {-1, -2, 2, 1}, 30);
}

// Starts with the bubble around the play button and adds one around the wanted item. If no item
// has that name, the play button's bubble is the only one.
std::vector<BubbleVO> LevelStartPanel::getBubblesForPlayAgainItems() const
{
    std::vector<BubbleVO> bubbles = getBubblesForPlayAgainStars();
    const auto item = std::ranges::find(_items, *PLAY_AGAIN_ITEM, [](const auto& each) { return each->itemName(); });
    if (item != _items.end())
        bubbles.push_back(BubbleVO::aroundObject(**item, {-5, -2, 2, 15}, 15));
    return bubbles;
}

std::vector<BubbleVO> LevelStartPanel::getBubblesForPlayAgainStars() const
{
    return {getPlayButtonAsTutorialBubble()};
}
