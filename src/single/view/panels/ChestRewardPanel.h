#pragma once

#include "clip/Clip.h"
#include "ui/Group.h"
#include "ui/Panel.h"

#include <string>
#include <vector>

/// A chest comes from its place on the map into the light, opens at a tap and shows what is in it. Base of the panels
/// that hand one out.
class ChestRewardPanel : public Panel {
public:
    void createChildren() override;
    void onResize() override;
    /// As a tap does.
    void open();
    void dispose() override;

protected:
    struct Reward {
        std::string icon;
        std::string amount;
    };

    /// Closed on its first frame; it tells when it has "opened".
    virtual Ref<Clip> makeChest() const = 0;
    virtual std::vector<Reward> rewards() const = 0;
    /// The one that comes from there, if the map is still shown.
    virtual DisplayObject* chestOnMap() const = 0;
    /// The player takes what he has seen.
    virtual void claim() = 0;

private:
    Weak<DisplayObject> _origin; // hidden on the map meanwhile
    Ref<DisplayObject> _tapArea;
    Ref<Container> _content;
    Ref<Image> _rays, _banner;
    Ref<Clip> _chest;
    Ref<Group> _rewards;
    Ref<TextField> _txtHint;
    Ref<Button> _claimButton;

    void build();
    void createRewards();
    void flyIn();
    void waitForTap();
    void onChestOpened();
    void onClaim();
    void startOver();
};
