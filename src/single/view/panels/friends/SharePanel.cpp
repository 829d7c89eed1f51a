/*
 * Shows an achievement with a button to share it. The init data supplies the text keys, the
 * picture and the share type; the type decides whether an opened gate is shown and which call
 * `onShare` makes. The panel closes after that call without looking at a result.
 */
#include "view/panels/friends/SharePanel.h"

#include "managers/LangManager.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"

static const EventsMap::Route<SharePanel> route{OpenPanelEvent::SHARE_PANEL,
                                                {{"",
                                                  {.title = "panel_levelComplete_status_completed",
                                                   .subtitle = "panel_unlock_subtitle_done",
                                                   .picture = "panels/levelCompletedPicture1",
                                                   .shareType = SharePanel::SHARE_ZONE_UNLOCKED,
                                                   .zone = 1}}}};

void SharePanel::createChildren()
{
    const auto init = initObj.as<ShareInit>();
    const LangManager& texts = LangManager::current();
    // An empty key gives an empty text instead of a lookup, so a caller can leave out the title,
    // subtitle or footer.
    const auto getText = [&texts](const std::string& key, const Value& parameter) {
        return key.empty() ? "" : texts.getLang(key, parameter);
    };
    createCommonChildren("SharePanel", getText(init.title, {}));
    const LayoutParts parts(*this, "SharePanel");
    parts.text("txtSubtitle", getText(init.subtitle, init.subtitleParam));
    constexpr Rect SAND_STRETCH_AREA{0, 456, 996, 216}; // in pixels of the beach's picture
    parts.frame("holder", "chestPanelBg", SAND_STRETCH_AREA);
    const bool hasGate = init.shareType == SHARE_ZONE_UNLOCKED;
    // The zone's number is part of the image's name: zone 1 uses "lock1Opened".
    if (hasGate)
        parts.image("gate", "lock" + std::to_string(init.zone) + "Opened");
    if (!init.picture.empty())
        parts.fittedImage(hasGate ? "pictureBesideGate" : "picture", init.picture);
    parts.text("txtFooter", getText(init.footer, init.footerParam));
    parts.button("shareButton", "panels/shareButtonFb", texts.getLang("button_share"), [this] { onShare(); })
        ->addShadow();
    announceContentReady();
}

void SharePanel::onShare()
{
    const auto init = initObj.as<ShareInit>();
    CallsMap& calls = CallsMap::current();
    // Each type reads only its own field of the init data: the level, the helper or the zone. A
    // type without a branch here shares nothing, and the panel just closes.
    if (init.shareType == SHARE_BOSS_BEATEN)
        calls.shareBeatABoss(init.level);
    else if (init.shareType == SHARE_BOOSTER_UNLOCKED)
        calls.shareUnlockBooster(init.helperId);
    else if (init.shareType == SHARE_ZONE_UNLOCKED)
        calls.shareUnlockZone(init.zone);
    close();
}
