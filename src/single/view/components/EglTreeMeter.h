#pragma once

#include "tween/Tween.h"
#include "ui/ClipFrameAnimator.h"
#include "view/components/EglToolTip.h"

#include <array>
#include <functional>
#include <vector>

/// Shows the player's progress in a set of endless levels: a tree that grows with each reward, a meter that fills up
/// towards the next one, and the rewards that can still be won.
class EglTreeMeter : public Container {
public:
    static constexpr int MAX_STATE = 3;

    /// `currentLevel` is the number of levels that have been won in the set. With `hasToolTips`, a touch on a reward
    /// shows its contents.
    explicit EglTreeMeter(int currentLevel, bool hasToolTips = false);

    void update();
    /// Animates the victory in one more level. At the end, `callBack` receives the reward that was won with it, or
    /// null.
    void playAnimations(std::function<void(ClipFrameAnimator* gift)> callBack);
    /// The number of rewards that have been won.
    int currentState() const { return rewardCountAt(_currentLevel); }
    /// `giftNo` is the number of the reward, from 1.
    void showTooltip(int giftNo);

private:
    int _currentLevel;
    std::vector<int> _rewardLevels; // 0, followed by the levels that bring a reward
    Ref<ClipFrameAnimator> _tree, _meter;
    std::array<Ref<ClipFrameAnimator>, MAX_STATE> _gifts;
    Ref<EglToolTip> _toolTip;

    int rewardCountAt(int wonLevels) const;
    int meterFrame(int wonLevels) const;
    Ref<ClipFrameAnimator> addClip(const std::string& name, const std::string& timeline, int frame = 1);
};
