#pragma once

#include "view/map/GateToolTip.h"
#include "view/map/SlotNode.h"

struct LockVO;

/// The gate at the end of a zone. Its keys are won in the zone's houses and fly into it.
class MapLock : public SlotNode {
public:
    enum class State { NONE, OPENED, CURRENT, CLOSED };
    static constexpr double DOOR_FADE_DELAY = 0.3,
                            DOOR_FADE_TIME = 0.5; // seconds before and during the fading of the door

    explicit MapLock(const LockVO& lock);

    /// Updates the gate from the player record. It stays closed while its last keys are still flying.
    void update(bool hasKeysUnderWay = false);
    State state() const { return _state; }
    bool isOpened() const { return _state == State::OPENED; }

    int levelNo() const override { return _lockNo; }
    int zone() const override { return _lockNo; }
    bool isLock() const override { return true; }
    Point pos() const override { return position() + offset("center"); }
    void startItemsFlying(const Ref<DisplayObject>& item, const std::string& id, int lastAmount, double delay,
                          const OnLanded& onLanded) override;
    Rect itemSlotsBounds() const override
    {
        return _itemTargets ? _itemTargets->bounds() : SlotNode::itemSlotsBounds();
    }
    double finishItemsFlying() override;
    std::vector<BubbleVO> asTutorialBubble() override;

private:
    const int _lockNo;
    State _state = State::NONE;
    Ref<GateToolTip> _itemTargets; // the slots into which keys fly

    void setState(State state);
    void showGate();
    void openDoor();
    void updateToolTip();
    void showItemTargets();
    void onItemTargetsTap(Point place);
    void removeItemTargets();
    void onTap();
};
