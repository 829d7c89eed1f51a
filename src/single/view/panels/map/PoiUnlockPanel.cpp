/*
 * Shows which items a house still lacks and sends the player to levels where he can find them.
 * Tapping a missing item, or the button for the first missing one, leads to onLookForItem, which
 * picks the levels, passes them to the map in an event and closes the panel. The amounts are
 * refreshed when a user is loaded, and the panel closes itself once no item is missing.
 */
#include "view/panels/map/PoiUnlockPanel.h"

#include "events/MapEvent.h"
#include "events/PanelEvent.h"
#include "events/TutorialEvent.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "view/panels/level/LevelStartPanel.h"
#include "view/panels/map/PoiExamples.h"

#include <algorithm>

namespace {

constexpr const char* LAYOUT = "PoiUnlockPanel";

// The example completes just the first kind of item, so that a found item and missing ones can be
// seen side by side.
const EventsMap::Route<PoiUnlockPanel> route{
    OpenPanelEvent::POI_UNLOCK_PANEL,
    {{"", {PoiExamples::FIRST_HOUSE}, [] { PoiExamples::giveRequiredItems(PoiExamples::FIRST_HOUSE, 1); }}}};

} // namespace

void PoiUnlockPanel::createChildren()
{
    if (!createViews({.layout = LAYOUT,
                      .subtitle = "panel_unlock_poi_subtitle",
                      .onFind = [this](const std::string& item) { onLookForItem(item); }}))
        return;
    const LangManager& texts = LangManager::current();
    const LayoutParts parts(*this, LAYOUT);
    parts.text("txtInfo", texts.getLang("panel_unlock_poi_info"));
    _lookForButton = parts.button("lookForButton", "panels/poiButton", texts.getLang("button_look_for_items"), [this] {
        // Looked up at the click and not when the button is made, since the amounts can change
        // while the panel is open. Without a missing item the click does nothing.
        if (const UnlockPoiItem* item = firstMissingItem())
            onLookForItem(item->itemName());
    });
    _lookForButton->addShadow();
    listen(*dispatcher, UserEvent::USER_LOADED, &PoiUnlockPanel::onUserLoaded);
    closeWhen([this] { return !firstMissingItem(); });
    listen(*this, PanelEvent::ON_OPEN_TRANSITION_COMPLETE, &PoiUnlockPanel::onPanelOpened);
    announceContentReady();
}

/// Updates the amounts, since the player may have found items on another device.
void PoiUnlockPanel::onUserLoaded()
{
    for (const Ref<UnlockPoiItem>& item : items())
        item->update();
}

void PoiUnlockPanel::onPanelOpened()
{
    // The arrow is a fallback for the case that no tutorial was started for this panel.
    if (!TutorialsModel::showTutorialForEvent({.trigger = "poiUnlockPanel"}))
        pointAtButtonForBeginners(*_lookForButton, "UNLOCK_POI_TUTORIAL_ARROW_LEVEL");
}

const UnlockPoiItem* PoiUnlockPanel::firstMissingItem() const
{
    // The items keep the order of the house's requirements, so the first unsolved one is the
    // leftmost missing item in that order.
    const auto item = std::ranges::find(items(), false, [](const auto& each) { return each->solved(); });
    return item == items().end() ? nullptr : item->get();
}

/// Shows the levels that can give the item on the map. If there are none, the map tells that nothing is left to find.
void PoiUnlockPanel::onLookForItem(const std::string& item)
{
    const std::vector<int> levels = levelsWithItem(item);
    const UserModel& user = UserModel::current();
    // The item is remembered for the level start panel only between finishing the last level
    // before the first gate and opening that gate, and only if there is a level to play.
    if (!levels.empty() && user.isLevelFinished(LevelsModel::LAST_LEVEL_BEFORE_FIRST_GATE) &&
        !user.isLockOpened(LevelsModel::FIRST_GATE_NO))
        LevelStartPanel::PLAY_AGAIN_ITEM = item;
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
    dispatcher->send(MapEvent::SET_FOCUS_AND_HIGHLIGHT, {.levelNos = levels});
    close();
}

/// The levels that can give the item and can be played now. If the newest zone has no such level, returns the last
/// released one.
std::vector<int> PoiUnlockPanel::levelsWithItem(const std::string& item) const
{
    const LevelsModel& all = LevelsModel::current();
    const int lastReleased = static_cast<int>(Context::config()["LEVELS_BATCHING"]["maxLevel"].integer());
    // A level counts as playable if it is released and not beyond the player's next level. With 50
    // levels released and level 38 next, an item found in 12, 37 and 40 gives 12 and 37.
    const int last = std::min(lastReleased, UserModel::current().nextLevel());
    const ItemVO* wanted = ItemsModel::current().getItem(item);
    std::vector<int> levels = wanted ? all.getLevelsByItem(*wanted) : std::vector<int>();
    std::erase_if(levels, [last](int level) { return level > last; });
    // This fallback ignores the player's progress. For a house in an older zone the list stays
    // empty, and the map receives it that way. An unknown item also ends up here with an empty
    // list.
    if (levels.empty() && poi().zone == all.getZone(lastReleased))
        return {lastReleased};
    std::ranges::sort(levels);
    return levels;
}

std::vector<BubbleVO> PoiUnlockPanel::getItemsAsTutorialBubble() const
{
    std::vector<BubbleVO> bubbles;
    for (const Ref<UnlockPoiItem>& item : items())
        if (!item->solved())
            bubbles.push_back(BubbleVO::aroundObject(*item, {1, -3, -4, 2}, 15));
    return bubbles;
}
