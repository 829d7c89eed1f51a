/*
 * Combines a tree, a meter and up to three gifts, and derives the frames of the first two from the
 * number of levels won. That number and the levels that bring a reward are the shared state:
 * rewardCountAt() compares them, and its result picks the tree's frame and the section of the
 * meter. update() jumps to the current state, while playAnimations() counts one more level and
 * moves there over time. Touching a gift opens a tooltip that replaces the one before it.
 */
#include "view/components/EglTreeMeter.h"

#include "managers/AssetsManager.h"
#include "managers/SoundsManager.h"
#include "model/EndGameLoopModel.h"
#include "ui/LayoutParts.h"
#include "ui/ToolTip.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

#include <algorithm>

namespace {

constexpr std::array TREE_FRAMES{1, 25, 50, 130}; // the frame for each number of rewards that have been won
constexpr std::array METER_FRAMES{5, 50, 130, 230};
constexpr int LAST_SHAKE_FRAME = 7; // the tree shakes up to this frame if it does not grow

void play(const char* sound)
{
    SoundsManager::current().playSound(sound);
}

} // namespace

EglTreeMeter::EglTreeMeter(int currentLevel, bool hasToolTips) : _currentLevel(currentLevel), _rewardLevels{0}
{
    for (const int level : EndGameLoopModel::current().rewardLevels())
        _rewardLevels.push_back(level);
    // Brings the list to exactly four entries, so that the states 0 to 3 can index it. A shorter
    // list repeats its last level: 0, 10, 20 becomes 0, 10, 20, 20, and the second and third
    // rewards then count as won together.
    _rewardLevels.resize(MAX_STATE + 1, _rewardLevels.back());

    const LayoutParts parts(*this, "EglTreeMeter");
    for (int no = MAX_STATE; no > 0; --no) {
        const std::string number = std::to_string(no);
        const Ref<ClipFrameAnimator>& gift = _gifts[static_cast<size_t>(no - 1)] =
            addClip("gift" + number, "Gift" + number);
        if (hasToolTips)
            DisplayUtil::addTouchAction(*gift, {.onPress = [this, no](Point) { showTooltip(no); }});
    }
    _tree = addClip("tree", "Tree");
    _meter = addClip("meter", "Meter", METER_FRAMES[0]);
    _meter->setTouchable(false);
    for (int no = 1; no <= MAX_STATE; ++no)
        parts.text("txtReward" + std::to_string(no), std::to_string(_rewardLevels[static_cast<size_t>(no)]));
    parts.image("apple", "appleIcon")->setTouchable(false);
    update();
}

Ref<ClipFrameAnimator> EglTreeMeter::addClip(const std::string& name, const std::string& timeline, int frame)
{
    const Ref<ClipFrameAnimator> clip = addChild(
        make<ClipFrameAnimator>(AssetsManager::current().createClipOrEmpty(timeline, "EndGameLoop"), false, frame));
    clip->name = name;
    LayoutManager::apply(clip.get(), "EglTreeMeter." + name);
    return clip;
}

int EglTreeMeter::rewardCountAt(int wonLevels) const
{
    // The leading 0 is skipped, as it is the start of the first section and not a reward. With 0,
    // 10, 25, 50, a player with 25 levels gets 2, because reaching a level exactly counts.
    return static_cast<int>(std::count_if(_rewardLevels.begin() + 1, _rewardLevels.end(),
                                          [wonLevels](int level) { return level <= wonLevels; }));
}

/// The meter rises by the same amount with each level between two rewards.
int EglTreeMeter::meterFrame(int wonLevels) const
{
    const auto state = static_cast<size_t>(rewardCountAt(wonLevels));
    if (state == MAX_STATE)
        return METER_FRAMES.back();
    const int from = METER_FRAMES[state], to = METER_FRAMES[state + 1];
    // The lower bound of 1 keeps the division below valid even if two neighbouring levels are
    // equal.
    const int way = std::max(1, _rewardLevels[state + 1] - _rewardLevels[state]);
    // With rewards at 10, 25 and 50 and 4 levels won, the section runs from frame 5 to 50 and the
    // result is 5 + 45 * 4 / 10 = 23. Multiplying before dividing matters, since these are
    // integers.
    return std::min(to, from + (to - from) * (wonLevels - _rewardLevels[state]) / way);
}

void EglTreeMeter::update()
{
    const int state = currentState();
    _tree->setCurrentFrame(TREE_FRAMES[static_cast<size_t>(state)]);
    _meter->setCurrentFrame(meterFrame(_currentLevel));
    for (int i = 0; i < MAX_STATE; ++i)
        _gifts[static_cast<size_t>(i)]->setVisible(i >= state);
}

void EglTreeMeter::playAnimations(std::function<void(ClipFrameAnimator* gift)> callBack)
{
    constexpr double DELAY = 0.3, METER_ANIMATION_TIME = 0.9;
    // The level is counted before anything moves, so a later update() shows the same state in
    // which this animation ends.
    const int state = rewardCountAt(++_currentLevel), treeFrame = TREE_FRAMES[static_cast<size_t>(state)];
    const bool isGrowing = treeFrame > _tree->currentFrame();
    double delay = DELAY;
    if (isGrowing) {
        later(DELAY, [] { play("plantGrow"); });
        if (state == MAX_STATE)
            later(DELAY + 1, [] { play("apples"); });
        // The meter follows the growing tree with an overlap of two seconds, but not before the
        // first delay is over. If playToFrame() returns 3, this gives 0.3 + 3 - 2 = 1.3; if it
        // returns 1, the maximum keeps 0.3.
        delay = std::max(DELAY, DELAY + _tree->playToFrame(treeFrame, DELAY, Ease::linear) - 2);
    } else {
        later(DELAY, [] { play("plantNotGrow"); });
        _tree->playReverseTo(LAST_SHAKE_FRAME, DELAY);
    }
    _meter->playEaseBack(meterFrame(_currentLevel), METER_ANIMATION_TIME, delay + 0.2);
    // Gifts are stored from 0 while states count from 1 for the first reward, so state 1 yields
    // gift 0.
    ClipFrameAnimator* gift = isGrowing ? _gifts[static_cast<size_t>(state - 1)].get() : nullptr;
    // Waits until the meter has finished, plus a pause. Without growth that is 0.3 + 0.2 + 0.9 +
    // 0.3 = 1.7 seconds.
    later(delay + 0.2 + METER_ANIMATION_TIME + DELAY, [callBack, gift] { callBack(gift); });
}

void EglTreeMeter::showTooltip(int giftNo)
{
    const auto place = static_cast<size_t>(giftNo - 1);
    const std::vector<Value>& rewards = EndGameLoopModel::current().rewards();
    // The model can hold fewer rewards than there are gifts on the tree; a touch on such a gift
    // does nothing.
    if (place >= rewards.size())
        return;
    if (_toolTip)
        DisplayUtil::fade(*_toolTip, 0.1);
    _toolTip = addChild(make<EglToolTip>(RewardVO::read(rewards[place])));
    const DisplayObject& gift = *_gifts[place];
    _toolTip->setPosition(gift.x() - 5 - _toolTip->width(), gift.y());
    _toolTip->pointAt(gift.bounds().center());
    _toolTip->showFor(2);
}
