#pragma once

#include "base/Static.h"
#include "view/map/PoiToolTip.h"
#include "view/map/SlotNode.h"

struct LevelVO;

/// A house on the map. It can be played once the player has won the items that it needs, which fly to it from the
/// levels.
class MapLevelPoi : public SlotNode {
public:
    enum class State { NONE, LOCKED, EMPTY, AVAILABLE }; // EMPTY: the house was won, or all gates of the map are open

    /// Makes the next call of `asTutorialBubble` return the house without its slots for items. Resets itself.
    inline static Static<bool> WITHOUT_TOOLTIP{false};

    explicit MapLevelPoi(const LevelVO& firstStage);

    /// Updates the house from the player record. `currentLock` is the next gate to open on this map, or 0. If `mayCall`
    /// is false, no sign appears above a house that is ready to be played.
    void update(int currentLock, bool mayCall = true);
    State state() const { return _state; }
    void clearPrompts(bool fadeOut = true) { removeSign(fadeOut ? 0.3 : 0); }
    /// Makes the house and its slots touchable again after items have landed. Despite its name it hides nothing.
    void hideItemTargets();
    /// Removes the slots for items, unless a tutorial or a highlight shows them.
    void removeItemTargets();

    void simulateTap() override { onTap(); }
    int levelNo() const override { return _levelNo; }
    int zone() const override { return _zone; }
    bool isPoi() const override { return true; }
    Point pos() const override { return position() + offset("center"); }
    Point characterPos() const override { return pos() + _characterOffset; }
    int characterDir() const override { return _characterDir; }
    Point prizePos() const override { return _prizeOffset + Point{30, -60}; }
    Point flyingItemDestination(double height) const override;
    void startItemsFlying(const Ref<DisplayObject>& item, const std::string& id, int lastAmount, double delay,
                          const OnLanded& onLanded) override;
    Rect itemSlotsBounds() const override
    {
        return _itemTargets ? _itemTargets->bounds() : SlotNode::itemSlotsBounds();
    }
    double finishItemsFlying() override;
    void setHighlighting(bool isHighlighting) override { _isHighlighting = isHighlighting; }
    std::vector<BubbleVO> asTutorialBubble() override;
    std::optional<Point> asTutorialArrow() const override;

private:
    const int _levelNo, _poiNo, _zone, _maxLevel;
    const Point _characterOffset, _prizeOffset;
    const int _characterDir;
    State _state = State::NONE;
    bool _isHighlighting = false;
    bool _shouldBreakLock = false; // the padlock breaks when the last missing item has landed
    Ref<PoiToolTip> _itemTargets;

    State findState(int currentLock) const;
    void setState(State state);
    void updateTextToolTip();
    std::string lockedToolTipText() const;
    void showItemTargets();
    void onItemTargetsTap();
    void onTap();
    void openPanel();
};
