#pragma once

#include "base/Static.h"
#include "view/map/PoiToolTip.h"
#include "view/map/SlotNode.h"

struct LevelVO;

/// A house of the map: a point of interest. It opens once the player has brought the items that it asks for, which fly
/// to it from the levels.
class MapLevelPoi : public SlotNode {
public:
    enum class State { NONE, LOCKED, EMPTY, AVAILABLE }; // an empty one was won

    /// The next tutorial that asks where the house is, gets it without its slots.
    inline static Static<bool> WITHOUT_TOOLTIP{false};

    explicit MapLevelPoi(const LevelVO& firstStage);

    /// As the player's record has it; the gate is the next one to be opened on this world, 0 when there is none. A sign
    /// that calls the player to a house that is ready comes only when it may.
    void update(int currentLock, bool mayCall = true);
    State state() const { return _state; }
    void clearPrompts(bool fadeOut = true) { removeSign(fadeOut ? 0.3 : 0); }
    /// The house and its slots take touches again.
    void hideItemTargets();
    /// Its slots go, unless somebody is just told about them.
    void removeItemTargets();

    void press() override { onTap(); }
    int levelNo() const override { return _levelNo; }
    int zone() const override { return _zone; }
    bool isPoi() const override { return true; }
    Point pos() const override { return position() + offset("center"); }
    Point characterPos() const override { return pos() + _character; }
    int characterDir() const override { return _characterDir; }
    Point prizePos() const override { return _prize + Point{30, -60}; }
    Point flyingItemDestination(double height) const override;
    void startItemsFlying(const Ref<DisplayObject>& item, const std::string& id, int lastAmount, double delay,
                          const OnLanded& onLanded) override;
    Rect slots() const override { return _itemTargets ? _itemTargets->bounds() : SlotNode::slots(); }
    double finishItemsFlying() override;
    void setHighlighting(bool isHighlighting) override { _isHighlighting = isHighlighting; }
    std::vector<BubbleVO> asTutorialBubble() override;
    std::optional<Point> asTutorialArrow() const override;

private:
    const int _levelNo, _poiNo, _zone, _maxLevel;
    const Point _character, _prize;
    const int _characterDir;
    State _state = State::NONE;
    bool _isHighlighting = false;
    bool _isBreaking = false; // the padlock goes with the last item that flies in
    Ref<PoiToolTip> _itemTargets;

    State stateFor(int currentLock) const;
    void setState(State state);
    void showText();
    std::string whyLocked() const;
    void showItemTargets();
    void onTargetsTap();
    void onTap();
    void openPanel();
};
