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

constexpr double FRONT_LEVEL_Y = 1580; // y of the next level on the background
// A next level whose y is less than `MIN_FRONT_LEVEL_Y_SHARE_OF_STAGE` of the screen's height is moved down to
// `DEFAULT_FRONT_LEVEL_Y_SHARE_OF_STAGE`.
constexpr double MIN_FRONT_LEVEL_Y_SHARE_OF_STAGE = 0.33;
constexpr double DEFAULT_FRONT_LEVEL_Y_SHARE_OF_STAGE = 0.78;
constexpr double HEIGHT_OF_LEVEL_WITH_CHEST = 276; // height of a level with a chest, on the background
constexpr double TOP_BARS_HEIGHT = 128;            // height of the upper bars, on the display stage
constexpr double DELAY_BEFORE_NEXT_LEVEL_COMES = 2, DELAY_BEFORE_NEXT_STAGE_OPENS = 1;

} // namespace

void LiveOpMapCart::dispose()
{
    _rails = nullptr;
    LiveOpMap::dispose();
}

LiveOpMapCharacterCart& LiveOpMapCart::cartCharacter() const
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
    _rails = content->addChildAt(AssetsManager::current().createClipOrEmpty("rail", op.category), 1);
    _rails->setLooping(false);
    _rails->setTouchable(false);
    LiveOpMap::createChildren(op);
    content->moveToTop(*levelsLayer);
    bringToFront(LiveOpsModel::current().nextLevelNo(), true);
}

/// Makes the map as wide as the display stage, or wider on a very long phone, where the mole's side stays visible. The
/// map is aligned with the lower edge, unless the next level would then be too high on a wide screen. The upper bars
/// never cover the next level's chest.
void LiveOpMapCart::fitToScreen()
{
    if (!ground || ground->width() == 0)
        return;
    const double height = AlignUtil::STAGE_HEIGHT;
    const double scale = std::max(AlignUtil::STAGE_WIDTH / ground->width(), height / ground->height());
    double front = height - (ground->height() - FRONT_LEVEL_Y) * scale;
    if (front < MIN_FRONT_LEVEL_Y_SHARE_OF_STAGE * height)
        front = DEFAULT_FRONT_LEVEL_Y_SHARE_OF_STAGE * height;
    const double y = std::max(front, TOP_BARS_HEIGHT + HEIGHT_OF_LEVEL_WITH_CHEST * scale) - FRONT_LEVEL_Y * scale;
    content->setScaleX(_isMirrored ? -scale : scale);
    content->setScaleY(scale);
    content->setPosition(_isMirrored ? *AlignUtil::STAGE_WIDTH : 0, y);
}

/// Keeps the level in front that was played last, also if it was started before its cart had arrived. After a loss the
/// first level of the stage may be in front again.
void LiveOpMapCart::update(bool makeZoom, bool tweenedZoom)
{
    fitToScreen(); // the device may have been rotated during the level
    LiveOpMap::update(makeZoom, tweenedZoom);
    const int front = std::min(std::max(currentLevelNo, _frontLevelNo), LiveOpsModel::current().nextLevelNo());
    if (front != _frontLevelNo)
        bringToFront(front, true);
}

void LiveOpMapCart::bringToFront(int levelNo, bool immediately)
{
    if (mapLevels.empty())
        return;
    if (!immediately)
        _rails->playFrom(1);
    _frontLevelNo = levelNo;
    const int first = mapLevels.begin()->first, count = static_cast<int>(mapLevels.size());
    for (const auto& [id, button] : mapLevels)
        static_cast<LiveOpsMapLevelCart&>(*button).movePos(id - _frontLevelNo + 1, immediately);
    if (_frontLevelNo == first)
        cartCharacter().animateStart();
    cartCharacter().showProgress(100 * std::clamp(_frontLevelNo - first, 0, count) / count);
}

void LiveOpMapCart::moveGuideToNextLevel(const LiveOpsMapLevel& next)
{
    later(DELAY_BEFORE_NEXT_LEVEL_COMES, [this, next = Weak(&next)] {
        character->fly(next.get());
        bringToFront(LiveOpsModel::current().nextLevelNo(), false);
    });
}

void LiveOpMapCart::moveToNextStage()
{
    cartCharacter().moveToNextStage();
    later(DELAY_BEFORE_NEXT_STAGE_OPENS,
          [this, queuePause = AutoPopController::current().pauseQueue()] { openNextStage(); });
}
