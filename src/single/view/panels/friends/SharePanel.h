#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

/// Offers the player to tell his friends about a success, by a post on the social network.
class SharePanel : public Panel {
public:
    using Init = ShareInit;

    static constexpr const char *SHARE_BOSS_BEATEN = "shareBossBeaten",
                                *SHARE_BOOSTER_UNLOCKED = "shareBoosterUnlocked",
                                *SHARE_ZONE_UNLOCKED = "shareZoneUnlocked";

    void createChildren() override;

private:
    void onShare();
};
