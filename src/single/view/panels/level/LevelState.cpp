/*
 * Builds one difficulty card from its stage, its state and whether all the level's items are
 * found. The state picks the layout, the background and the height, while the stage picks the
 * header and the coins. A won card gets a mark in place of its reward; a locked one still shows
 * the reward, under a cover with a lock. Everything is settled in the constructor, so a change of
 * state needs a new card.
 */
#include "view/panels/level/LevelState.h"

#include "managers/LangManager.h"
#include "managers/ToolTipManager.h"
#include "model/SubscriptionModel.h"
#include "model/attempt/CoinAwards.h"
#include "ui/LayoutParts.h"
#include "utils/StringUtil.h"

namespace {

constexpr const char* COIN_ICONS[] = {"icons/coins2", "icons/coins3", "icons/coins5"}; // for easy, medium and hard
constexpr double PASSED_CARD_Y = 26, LOCKED_CARD_Y = 14; // the active card stands higher, at 0

} // namespace

// Any type other than easy and middle gets the label for hard.
std::string LevelState::localizedDifficultyName(const std::string& type)
{
    return LangManager::current().getLang(type == TYPE_EASY     ? "label_easy"
                                          : type == TYPE_MIDDLE ? "label_middle"
                                                                : "label_hard");
}

// The difficulty is an index into DIFFICULTY_TYPES and COIN_ICONS, so it must be 0, 1 or 2.
LevelState::LevelState(int difficulty, const std::string& state, bool isAllCollected)
{
    const LayoutParts parts(*this, "State" + state);
    name = std::string("card") + DIFFICULTY_TYPES[difficulty];
    parts.image("support", "panels/support" + state);
    addHeader(parts, DIFFICULTY_TYPES[difficulty], state);
    // An active card can be won as well, when the player returns to a level with all items found.
    // It keeps its active look and gets stars besides the mark.
    const bool isActivePassed = isAllCollected && state == STATE_ACTIVE;
    if (isActivePassed)
        parts.image("passedStars", "panels/passedStars");
    if (isActivePassed || state == STATE_PASSED) {
        parts.image("itemsSupport", "panels/itemsSupport");
        parts.image("itemMark", "panels/itemMark");
    } else {
        addReward(parts, difficulty);
    }
    if (state == STATE_LOCKED) {
        parts.image("lockedDisabler", "panels/lockedDisabler");
        parts.image("lock", "panels/lock");
        // Names the stage to be won first: the locked hard card, 2, names the middle one, 1. A
        // locked card therefore needs a difficulty of at least 1.
        ToolTipManager::current().assignToolTip(
            LangManager::current().getLang("tooltip_lockedStage",
                                           localizedDifficultyName(DIFFICULTY_TYPES[difficulty - 1])),
            *this, {}, {.showsOnTap = true});
    }
    setY(state == STATE_PASSED ? PASSED_CARD_Y : state == STATE_LOCKED ? LOCKED_CARD_Y : 0);
}

void LevelState::addHeader(const LayoutParts& parts, const std::string& type, const std::string& state)
{
    const bool isActive = state == STATE_ACTIVE;
    const Ref<Image> header = parts.image("header" + type, "panels/header" + type + (isActive ? "Active" : ""));
    const Ref<TextField> label = parts.text("header" + type + ".label", localizedDifficultyName(type));
    // The label's layout position is relative to the header. With the header at (40, 10) and the
    // label at (12, 5), it ends up at (52, 15).
    label->setPosition(label->position() + header->position());
}

void LevelState::addReward(const LayoutParts& parts, int difficulty)
{
    parts.text("txtReward", LangManager::current().getLang("label_reward"));
    parts.image("coinsSupport", "panels/itemsSupport");
    parts.fittedImage("coins", COIN_ICONS[difficulty]);
    parts.text("txtCoins", "+" + StringUtil::addDigitSeparators(CoinAwards::forChest(difficulty)));
    parts.image("keySupport", "panels/itemsSupport");
    parts.image("key", "panels/keyStartLevel");
    // A multiplier of 1 changes nothing, so it gets no badge.
    if (const double multiplier = SubscriptionModel::coinsMultiplier(); multiplier > 1) {
        parts.image("supportMultiplier", "panels/supportMultiplier");
        parts.text("txtMultiplier", "x" + Value(multiplier).text());
    }
}
