#include "view/liveops/LiveOpMapCart.h"

#include "controller/AutoPopController.h"
#include "managers/AssetsManager.h"
#include "model/LiveOpsModel.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "view/liveops/LiveOpMapCharacterCart.h"
#include "view/liveops/LiveOpsMapLevelCart.h"

#include <algorithm>

namespace {

constexpr double FRONT = 1580;   // of the ground, where the next level stands
constexpr double HIGHEST = 0.33; // part of the stage: there it must at least be
constexpr double WANTED = 0.78;  // and there it is brought to if it is not
constexpr double CHEST = 276;    // of the ground: so high it may be, with a chest
constexpr double BARS = 128;     // of the stage, which they cover
constexpr double TO_NEXT_LEVEL = 2, TO_NEXT_STAGE = 1;

} // namespace

void LiveOpMapCart::dispose()
{
    _rails = nullptr;
    LiveOpMap::dispose();
}

LiveOpMapCharacterCart& LiveOpMapCart::mole() const
{
    return static_cast<LiveOpMapCharacterCart&>(*character);
}

Ref<LiveOpsMapLevel> LiveOpMapCart::createLevel(const LiveOpVO& op, const LiveOpLevelVO& level, int stagePlace)
{
    return make<LiveOpsMapLevelCart>(level, stagePlace, op.category, _isMirrored);
}

std::unique_ptr<LiveOpMapCharacter> LiveOpMapCart::createCharacter(const LiveOpVO& op)
{
    return std::make_unique<LiveOpMapCharacterCart>(*content, op.category);
}

void LiveOpMapCart::createChildren(const LiveOpVO& op)
{
    _isMirrored = op.getCurrentStageNo() % 2 == 0;
    _rails = content->addChildAt(AssetsManager::current().createClip("rail", op.category), 1);
    _rails->setLooping(false);
    _rails->setTouchable(false);
    LiveOpMap::createChildren(op);
    content->raise(*levelsLayer);
    place();
    bringToFront(LiveOpsModel::current().nextLevelNo(), true);
}

/// As wide as the stage. It stands on the lower edge, unless the rails would then lie above a wide stage. No bar covers
/// a chest in front.
void LiveOpMapCart::place()
{
    if (!ground || ground->width() == 0)
        return;
    const double scale = AlignUtil::STAGE_WIDTH / ground->width(), height = AlignUtil::STAGE_HEIGHT;
    double front = height - (ground->height() - FRONT) * scale;
    if (front < HIGHEST * height)
        front = WANTED * height;
    const double y = std::max(front, BARS + CHEST * scale) - FRONT * scale;
    content->setScaleX(_isMirrored ? -scale : scale);
    content->setScaleY(scale);
    content->setPosition(_isMirrored ? *AlignUtil::STAGE_WIDTH : 0, y);
}

/// The level that was played stands there when the player comes back, however early he began it; unless the stage
/// begins anew.
void LiveOpMapCart::update(bool makeZoom, bool tweenedZoom)
{
    LiveOpMap::update(makeZoom, tweenedZoom);
    const int front = std::min(std::max(currentLevelNo, _front), LiveOpsModel::current().nextLevelNo());
    if (front != _front)
        bringToFront(front, true);
}

void LiveOpMapCart::bringToFront(int levelNo, bool immediately)
{
    if (mapLevels.empty())
        return;
    if (!immediately)
        _rails->playFrom(1);
    _front = levelNo;
    const int first = mapLevels.begin()->first, count = static_cast<int>(mapLevels.size());
    for (const auto& [id, button] : mapLevels)
        static_cast<LiveOpsMapLevelCart&>(*button).movePos(id - _front + 1, immediately);
    if (_front == first)
        mole().animateStart();
    mole().showProgress(100 * std::clamp(_front - first, 0, count) / count);
}

void LiveOpMapCart::flyToNext(const LiveOpsMapLevel& next)
{
    later(TO_NEXT_LEVEL, [this, next = Weak(&next)] {
        character->fly(next.get());
        bringToFront(LiveOpsModel::current().nextLevelNo(), false);
    });
}

void LiveOpMapCart::moveToNextStage()
{
    mole().moveToNextStage();
    later(TO_NEXT_STAGE, [this, turn = AutoPopController::current().takeTurn()] { openNextStage(); });
}
