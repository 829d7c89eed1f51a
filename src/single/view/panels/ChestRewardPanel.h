#pragma once

#include "clip/Clip.h"
#include "ui/Group.h"
#include "ui/Panel.h"

#include <string>
#include <vector>

/// Base of the panels that open a chest. The chest flies from the map to the middle of the screen, opens at a tap and
/// shows its rewards.
class ChestRewardPanel : public Panel {
public:
    void createChildren() override;
    void onResize() override;
    /// Opens the chest, as a tap does.
    void open();
    void dispose() override;

protected:
    struct Reward {
        std::string icon;
        std::string amount;
    };

    /// Creates the chest's clip, stopped at its first frame, which shows the chest closed. The clip may send "opened"
    /// when the rewards can appear.
    virtual Ref<Clip> createChest() const = 0;
    virtual std::vector<Reward> rewards() const = 0;
    /// The chest's view on the map, from which the chest flies here. Null if the map is not shown.
    virtual DisplayObject* chestOnMap() const = 0;
    virtual void claimReward() = 0;

private:
    Weak<DisplayObject> _hiddenMapChest; // the chest on the map, hidden while this panel shows it
    Ref<DisplayObject> _tapArea;
    Ref<Container> _content;
    Ref<Image> _rays, _banner;
    Ref<Clip> _chest;
    Ref<Group> _rewards;
    Ref<TextField> _txtHint;
    Ref<Button> _claimButton;

    void createViews();
    void createRewards();
    void animateChestFromMap();
    void waitForTap();
    void onChestOpened();
    void onClaim();
    void resetToClosedChest();
};
