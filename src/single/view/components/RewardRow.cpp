/*
 * Turns a reward into a row of cards, one for each kind of content, from left to right in the
 * order of the calls in the constructor. The group places the cards side by side; add() builds a
 * single card from a support, a picture and a text, and later parts lie above earlier ones.
 */
#include "view/components/RewardRow.h"

#include "managers/AssetsManager.h"
#include "model/LivesModel.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"

namespace {

constexpr double REWARD_GAP = 6;
constexpr double REWARD_ICON_SIZE = 94, MAX_ICON_SCALE = 1.2;
constexpr Point REWARD_ICON_OFFSET{-3, -16};

} // namespace

RewardRow::RewardRow(const RewardVO& reward) : Group(HORIZONTAL_LAYOUT, REWARD_GAP)
{
    setTouchable(false);
    // Lives, unlimited lives and coins without an amount get no card, whereas each entry in
    // `helpers` gets one, whatever its amount.
    if (reward.lives > 0)
        add("icons/livesIcon", "+" + std::to_string(reward.lives));
    if (reward.unlimitedLives > 0)
        add("icons/lives2", LivesModel::getTimeForLives(reward.unlimitedLives));
    if (reward.coins > 0)
        add("icons/coins3", StringUtil::addDigitSeparators(int64_t{reward.coins}));
    for (const auto& [name, amount] : reward.helpers)
        add("helpers/" + name + "SmallIcon", std::to_string(amount));
}

void RewardRow::add(const std::string& icon, const std::string& amount)
{
    const AssetsManager& assets = AssetsManager::current();
    const Ref<Container> card = make<Container>();
    const Ref<Image> support = card->addChild(make<Image>(assets.getTexture("panels/itemsSupport")));
    LayoutManager::apply(support.get(), "EglBar.rewardSupport");
    const Ref<Image> picture = card->addChild(make<Image>(assets.getTexture(icon)));
    const Point center = support->bounds().center() + REWARD_ICON_OFFSET;
    // The picture is centred in a square of 94 around the shifted middle of the support, which is
    // why the support gets its layout first. Small pictures may grow, but by 1.2 at most: one of
    // 50 by 50 becomes 60, not 94.
    AlignUtil::fit(
        Rect{center.x - REWARD_ICON_SIZE / 2, center.y - REWARD_ICON_SIZE / 2, REWARD_ICON_SIZE, REWARD_ICON_SIZE},
        picture.get(), {.shrinkOnly = false, .maxScale = MAX_ICON_SCALE});
    const Ref<TextField> text =
        card->addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("EglBar.txtReward")));
    text->setText(amount);
    addChild(card);
}
