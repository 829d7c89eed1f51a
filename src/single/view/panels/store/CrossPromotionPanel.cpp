/*
 * Shows the picture of a promoted game for one slot and lets the player move to other games or
 * open the shown one. createChildren reads the slot, builds the texts and a placeholder image, and
 * hands that image to CrossPromotionModel. The arrows and onPlay pass on only the slot and not a
 * game, so the model decides which game is meant, and _slot must stay the same while the panel is
 * open.
 */
#include "view/panels/store/CrossPromotionPanel.h"

#include "managers/LangManager.h"
#include "model/CrossPromotionModel.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

namespace {

constexpr Color PLACEHOLDER_COLOR = 0xF0DCB2; // shown until the picture is loaded

/// Example state for `./play --open`: games whose pictures need no network.
void loadExampleGames()
{
    CrossPromotionModel::current().readGames(R"({"out_of_lives": [
        {"game_name": "Kel", "weight": 1, "urls": [[{"url": "./assets/graphics/mobile/backgrounds/startBackground.jpg"}]]},
        {"game_name": "Bay", "urls": [[{"url": "./assets/graphics/mobile/backgrounds/startKel.png"}]]}]})");
}

// Constructed during static initialization, so nothing else here needs to refer to it. Only the
// "lives" state brings example games with it.
const EventsMap::Route<CrossPromotionPanel> route{
    OpenPanelEvent::CROSS_PROMOTION_PANEL,
    {{"lives", {CrossPromotionModel::OUT_OF_LIVES_SLOT}, loadExampleGames},
     {"none", {CrossPromotionModel::MORE_GAMES_SLOT}}}};

std::string textKey(const std::string& slot)
{
    // Slots other than the two named here share the startGame texts. The callers append the
    // ending, which gives keys such as panel_crosspromo_outOfLives_title.
    return std::string("panel_crosspromo_") + (slot == CrossPromotionModel::OUT_OF_LIVES_SLOT ? "outOfLives"
                                               : slot == CrossPromotionModel::MORE_GAMES_SLOT ? "moreGames"
                                                                                              : "startGame");
}

} // namespace

void CrossPromotionPanel::createChildren()
{
    // Has to be read first, since the texts, the arrows and the picture all depend on it.
    _slot = initObj.as<Init>().slot;
    CrossPromotionModel& games = CrossPromotionModel::current();
    const LangManager& texts = LangManager::current();
    createCommonChildren("CrossPromotionPanel", texts.getLang(textKey(_slot) + "_title"));
    const LayoutParts parts(*this, "CrossPromotionPanel");
    parts.text("txtSubtitle", texts.getLang(textKey(_slot) + "_subtitle"));
    parts.frame("imagesSupport");

    const Rect frame = LayoutManager::askRectangle(parts.key("picture"));
    // The placeholder has the size of the layout's frame, so the picture area is visible and can
    // be tapped before a game's picture has arrived.
    _picture = addChild(make<Image>(Texture::ofColor(frame.width, frame.height, PLACEHOLDER_COLOR)));
    _picture->name = "picture";
    _picture->setPosition(frame.x, frame.y);
    DisplayUtil::addTouchAction(*_picture, {.onRelease = [this](Point) { onPlay(); }});
    if (games.hasPromoGames(_slot, true)) {
        createArrow("leftArrow", -1);
        createArrow("rightArrow", 1);
    }
    if (ENABLE_PLAY_BUTTON)
        parts.button("playButton", "panels/startGameButton", texts.getLang("button_play"), [this] { onPlay(); });
    // Comes after the image is created, because the model works on that object directly, as it
    // does for the arrows.
    games.getPromoGame(_slot, *_picture);
    announceContentReady();
}

void CrossPromotionPanel::createArrow(const std::string& name, int direction)
{
    // The direction is -1 for the left arrow and 1 for the right one. It is captured by value,
    // since the tap comes long after this method has returned.
    LayoutParts(*this, "CrossPromotionPanel").button(name, "lobbyArrow", "", [this, direction] {
        CrossPromotionModel::current().getNextGame(_slot, *_picture, direction);
    });
}

void CrossPromotionPanel::onPlay()
{
    // The game is opened before the panel closes, while _slot certainly still exists.
    CrossPromotionModel::current().gotoPromoGame(_slot);
    close();
}
