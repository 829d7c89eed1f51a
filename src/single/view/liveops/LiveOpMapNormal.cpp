/*
 * Chooses the classes of levels and guide by whether the event is a training, and manages the
 * lanterns beside the levels. `createChildren` makes a lantern for each level of the stage that
 * has a lantern position, and shows at once those of completed levels. `lightUpLanterns` fades in
 * the others after a victory. It runs when the loading screen is hidden, and after an update if no
 * screen change is going on.
 */
#include "view/liveops/LiveOpMapNormal.h"

#include "events/ScreenEvent.h"
#include "managers/AssetsManager.h"
#include "managers/ScreensManager.h"
#include "tween/Tween.h"
#include "view/liveops/LiveOpMapCharacterSimple.h"
#include "view/liveops/LiveOpsMapPlatform.h"

LiveOpMapNormal::LiveOpMapNormal()
{
    listen(dispatcher, ScreenEvent::LOADING_HIDED, &LiveOpMapNormal::lightUpLanterns);
}

Ref<LiveOpsMapLevel> LiveOpMapNormal::createLevel(const LiveOpVO& op, const LiveOpLevelVO& level, int stagePlace)
{
    if (op.isTraining())
        return make<LiveOpsMapPlatform>(level, stagePlace, op.category);
    return make<LiveOpsMapLevel>(level, stagePlace, op.category);
}

std::unique_ptr<LiveOpMapCharacter> LiveOpMapNormal::createCharacter(const LiveOpVO& op)
{
    if (op.isTraining())
        return std::make_unique<LiveOpMapCharacterSimple>(*content, op.category);
    return std::make_unique<LiveOpMapCharacter>(*content, op.category);
}

/// Adds the lanterns below all levels, because their light would cover neighbouring levels.
void LiveOpMapNormal::createChildren(const LiveOpVO& op)
{
    constexpr Point LANTERN_PIVOT{86, 84}; // the lamp's foot in its picture
    // Forgets the lanterns of an earlier call, so that `lightUpLanterns` does not look for their
    // levels.
    _lanterns.clear();
    for (const LiveOpLevelVO* level : op.getLevelsForStage())
        if (level->lanternPosition) {
            const Ref<Image> lantern = make<Image>(AssetsManager::current().getTexture("festivalLantern"));
            lantern->setTouchable(false);
            // Levels completed earlier have a burning lantern from the start. With 4 as the
            // highest completed level, lantern 4 is visible and lantern 5 waits for
            // `lightUpLanterns`.
            lantern->setVisible(level->id <= op.maxCompletedLevel());
            lantern->setPivot(LANTERN_PIVOT.x, LANTERN_PIVOT.y);
            lantern->setScale(LiveOpsMapLevel::SCALE);
            // The pivot is the lamp's foot, so it is the foot that lands on this position,
            // whatever the scale.
            lantern->setPosition(level->pos + *level->lanternPosition);
            _lanterns[level->id] = levelsLayer->addChild(lantern);
        }
    LiveOpMap::createChildren(op);
}

void LiveOpMapNormal::update(bool makeZoom, bool tweenedZoom)
{
    LiveOpMap::update(makeZoom, tweenedZoom);
    // During a screen change the fade would be hidden from the player. The listener set in the
    // constructor lights the lanterns later.
    if (!ScreensManager::current().isChanging())
        lightUpLanterns();
}

/// Lights the lanterns of levels that were won. Called after the loading curtain has opened, so that the player sees
/// it.
void LiveOpMapNormal::lightUpLanterns()
{
    constexpr double LANTERN_FADE_IN_TIME = 0.8;
    // A visible lantern is skipped, so repeated calls do not restart its fade. Each lantern's
    // level needs a button on the map, because the result of `levelButton` is used unchecked.
    for (const auto& [id, lantern] : _lanterns)
        if (levelButton(id)->state() == LiveOpsMapLevel::PASSED && !lantern->isVisible()) {
            lantern->setVisible(true);
            tweenFrom(*lantern, LANTERN_FADE_IN_TIME, {.alpha = 0});
        }
}
