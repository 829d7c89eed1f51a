/*
 * Shows the start panel of an endless level, with its number, the possible rewards and a tree
 * meter for the levels already won. All views are built from the models in one method, which runs
 * again after each change of orientation. The panel is left by playing, which starts the level, or
 * by the close button, which tells the map to carry on. Both ways pass through `close`, which also
 * ends a tutorial.
 */
#include "view/panels/bonus/EglLevelStartPanel.h"

#include "controller/AutoPopController.h"
#include "controller/VoiceLines.h"
#include "events/MapEvent.h"
#include "events/PanelEvent.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "model/AssetsMap.h"
#include "model/EndGameLoopModel.h"
#include "model/HelpersModel.h"
#include "model/LevelsModel.h"
#include "model/SubscriptionModel.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/LayoutManager.h"
#include "view/components/EglTreeMeter.h"

namespace {

/// Example state for `./play --open`: loads a set of endless levels in which the player has won all levels before
/// `level`.
void prepareExampleLevel(int level)
{
    // The level given here is the one to play next: 5 means that four levels are won, and the
    // meter then gets 4.
    EndGameLoopModel::current().loadData(
        Value::record({{"seed", 1'234'562}, {"complete_sets", 1}, {"active", true}, {"current_level", level}}));
}

/// Example state for `./play --open`: shows the tooltip of the tree's second gift.
void showGiftToolTip(const Container& view)
{
    // The panel keeps no reference to its meter, so it is looked up by type among the children.
    // Without a meter nothing happens.
    for (const Ref<DisplayObject>& child : view.children())
        if (auto* meter = dynamic_cast<EglTreeMeter*>(child.get()))
            return meter->showTooltip(2);
}

const EventsMap::Route<EglLevelStartPanel> route{
    OpenPanelEvent::EGL_LEVEL_START_PANEL,
    {{"first",
      {},
      [] { prepareExampleLevel(1); },
      [] { showGiftToolTip(*PopUpManager::current().getPanel<EglLevelStartPanel>()); }},
     {"oneGift", {}, [] { prepareExampleLevel(5); }}}};

} // namespace

EglLevelStartPanel::EglLevelStartPanel()
{
    offsets = Point();
}

void EglLevelStartPanel::createChildren()
{
    AutoPopController::current().clearPendingEvents();
    HelpersModel::current().restoreAllCosts();
    createViews();
    // Registered here and not in `createViews`, which can run several times and would add the
    // listener again each time.
    listen(*this, PanelEvent::ON_OPEN_TRANSITION_COMPLETE, &EglLevelStartPanel::onPanelOpened);
    timer(10ms, &EglLevelStartPanel::announceContentReady);
}

void EglLevelStartPanel::onOrientationChange()
{
    // The loop runs over a copy, because disposing a child may change the panel's own list. The
    // copied references also keep the children alive until the loop is done.
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
    // Nothing is lost by building the views anew, since this class keeps no state of its own and
    // reads the level and rewards from the models.
    createViews();
}

void EglLevelStartPanel::createViews()
{
    const LangManager& texts = LangManager::current();
    const EndGameLoopModel& loop = EndGameLoopModel::current();
    const std::string root = LayoutManager::keyForOrientation("EglLevelStartPanel");
    const LayoutParts parts(*this, root);
    parts.mascot("mascot", "panels/levelStartPicture", LevelsModel::SELECTED_MAP)->setTouchable(false);
    createCommonChildren(root, "", {}, [this] { onCloseButton(); });
    constexpr Rect SKY_STRETCH_AREA{0, 52, 996, 6}; // in pixels of the picture
    // Added after the common children, the meadow would cover them, so it is moved down to just
    // above the background.
    moveAboveBackground(*parts.frame("meadow", "eglPanelBg", SKY_STRETCH_AREA));
    parts.text("txtLevel", texts.getLang("panel_loopLevelStart_level", loop.currentLevel(), loop.totalLevels()));
    LayoutManager::roundParameters(*parts.frame("msgSupport", "panels/imagesSupport", {50, 35, 210, 150}));
    parts.text("txtDescription", texts.getLang("panel_loopLevelStart_desc"));
    createRewards(parts);
    // The current level isn't won yet, so it doesn't count: at level 1 the meter starts with 0.
    const Ref<EglTreeMeter> meter = addChild(make<EglTreeMeter>(loop.currentLevel() - 1, true));
    LayoutManager::apply(meter.get(), parts.key("eglTreeMeter"));
    parts.button("playButton", "panels/playButton", texts.getLang("button_play"), [this] { onPlay(); })->addShadow();
}

void EglLevelStartPanel::createRewards(const LayoutParts& parts)
{
    parts.image("itemsSupport", "loopItemsSupport");
    for (const char* slot : {"supportCoins", "supportWatercan"})
        parts.image(slot, "panels/itemsSupport");
    parts.image("coins", "icons/coins3");
    // The badge appears only if the multiplier raises the reward: 2 gives "x2", while 1 shows
    // nothing.
    if (const double multiplier = SubscriptionModel::coinsMultiplier(); multiplier > 1) {
        parts.image("supportMultiplier", "panels/supportMultiplier");
        parts.text("txtMultiplier", "x" + Value(multiplier).text());
    }
    const Ref<Clip> can = addChild(AssetsManager::current().createClipOrEmpty("Watercan", "EndGameLoop"));
    LayoutManager::apply(can.get(), parts.key("watercan"));
    can->jumpAndStop(1);
    parts.image("gardener", "gardener");
}

void EglLevelStartPanel::onPanelOpened()
{
    VoiceLines::playStartCurrentSound();
}

void EglLevelStartPanel::close(std::function<void()> onClose)
{
    // Sent here and not in the button handlers, so that the tutorial ends whichever way the panel
    // is closed.
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
    Panel::close(std::move(onClose));
}

void EglLevelStartPanel::onPlay()
{
    // The panel closes before the level starts. MAP_STABLE isn't sent on this path, because the
    // player doesn't stay on the map.
    close();
    AutoPopController::current().clearPendingEvents();
    EndGameLoopModel::current().run();
}

/// Called when the player returns to the map without playing. The map then shows what comes next.
void EglLevelStartPanel::onCloseButton()
{
    close();
    // The flag lets listeners tell this return from other times at which the map becomes stable.
    dispatcher->send(MapEvent::MAP_STABLE, {.fromStartPanel = true});
}
