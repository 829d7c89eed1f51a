#pragma once

#include "tween/Tween.h"
#include "ui/ClipFrameAnimator.h"
#include "view/components/EglToolTip.h"

#include <array>
#include <functional>
#include <vector>

/// How far a set of the endless loop has come: a tree that grows with each gift, a tube that fills towards them, and
/// the gifts that are still to be won.
class EglTreeMeter : public Container {
public:
    static constexpr int MAX_STATE = 3;

    /// Shows so many levels of the set as won. A pressed gift may tell what it holds.
    explicit EglTreeMeter(int currentLevel, bool hasToolTips = false);

    void update();
    /// One more level is won. The gift that it brings, or none, is handed over at the end.
    void playAnimations(std::function<void(ClipFrameAnimator* gift)> callBack);
    /// Gifts that were won.
    int currentState() const { return stateOf(_currentLevel); }
    /// Gifts count from 1.
    void showTooltip(int giftNo);

private:
    int _currentLevel;
    std::vector<int> _levels; // 0, and those that bring the gifts
    Ref<ClipFrameAnimator> _tree, _meter;
    std::array<Ref<ClipFrameAnimator>, MAX_STATE> _gifts;
    Ref<EglToolTip> _toolTip;

    int stateOf(int wonLevels) const;
    int meterFrame(int wonLevels) const;
    Ref<ClipFrameAnimator> addClip(const std::string& name, const std::string& timeline, int frame = 1);
};
