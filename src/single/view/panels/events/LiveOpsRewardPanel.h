#pragma once

#include "clip/Clip.h"
#include "display/Quad.h"
#include "events/OpenPanelEvent.h"
#include "ui/Group.h"
#include "ui/Panel.h"

/// Opens the chest of a level that was won in a live event. The chest flies from the event's map to the middle of the
/// screen and opens at a tap. Then the player claims its contents.
class LiveOpsRewardPanel : public Panel {
public:
    using Init = LiveOpRewardInit;

    LiveOpsRewardPanel();

    void createChildren() override;
    void onResize() override;

    /// Opens the chest, as a tap does.
    void openChest();

private:
    enum State { WAITING, OPENING, OPEN, CLAIMED };

    LiveOpRewardInit _init;
    State _state = WAITING;
    Ref<Quad> _touchArea;
    Ref<Container> _content;
    Ref<Clip> _chest;
    Ref<Image> _banner;
    Ref<Group> _rewards;
    Ref<TextField> _txtInfo;
    Ref<Button> _claimButton;

    void createViews();
    void createRewards(const std::string& layout);
    void animateChestFromMap();
    void onOpenTransitionStart();
    void onChestOpened();
    void slideIn(DisplayObject& object, double delay, double fromY);
    void onClaim();
    void resetToClosedChest();
};
