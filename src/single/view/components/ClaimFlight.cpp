/*
 * Finds the pictures of coins and lives in a view and lets copies of them fly to the bars, whose
 * models count a part of the reward at each landing. If a bar is hidden, the same landing
 * callbacks run at once, so the rewards are counted either way. The returned time is that of the
 * longer flight, as coins and lives fly at the same time.
 */
#include "view/components/ClaimFlight.h"

#include "controller/AutoPopController.h"
#include "managers/AssetsManager.h"
#include "managers/PopUpManager.h"
#include "model/LivesModel.h"
#include "model/UserModel.h"
#include "utils/AlignUtil.h"
#include "utils/MathUtil.h"
#include "view/bars/CoinsBar.h"
#include "view/bars/LivesBar.h"
#include "view/components/FlightTarget.h"

#include <algorithm>

namespace {

constexpr int MAX_COIN_SPRITES = 6;

/// Finds a picture with one of these textures, also in nested views.
const Image* findImageWithTexture(const Container& view, std::initializer_list<const char*> textures)
{
    // Searches depth first in the order of the children, so the first match wins even if it lies
    // deep in a nested view.
    for (const Ref<DisplayObject>& child : view.children()) {
        const auto* image = dynamic_cast<const Image*>(child.get());
        if (image && std::ranges::any_of(textures, [image](const char* texture) {
                return image->texture() == AssetsManager::current().getTexture(texture);
            }))
            return image;
        const auto* group = dynamic_cast<const Container*>(child.get());
        if (const Image* found = group ? findImageWithTexture(*group, textures) : nullptr)
            return found;
    }
    return nullptr;
}

/// Pictures start within `from` and have the size of the bar's icon when they land. If the bar is not visible, they are
/// counted at once.
template <class Bar>
double animateIconsToBar(const DisplayObject& from, const char* texture, int count,
                         const std::function<void(int i)>& onLanded)
{
    constexpr double FLYING_ICON_SCALE = 0.7; // the size of the flying pictures compared with `from`
    if (!Bar::isShown()) {
        for (int i = 0; i < count; ++i)
            onLanded(i);
        return 0;
    }
    // The target sits in the root of the popups and takes on the scale of the bar's icon, which
    // the calculation of the final size below depends on.
    const Ref<FlightTarget> landing =
        PopUpManager::current().displayRoot().addChild(make<FlightTarget>(&Bar::iconPosition));
    landing->setScale(Bar::iconScale());
    const Ref<Image> icon = from.parent()->addChild(make<Image>(AssetsManager::current().getTexture(texture)));
    AlignUtil::fit(&from, icon.get(), {.shrinkOnly = false, .differencePercentage = FLYING_ICON_SCALE});
    // The factor turns the icon's size into that of the bar's icon: if the icon has half the scale
    // of the target, `a` is 0.5 and the copies grow by 1 / 0.5 = 2.
    const double seconds =
        landing->animateCopiesToTarget(*icon, count, 1 / icon->matrixTo(landing.get()).a, "useBombHelper", onLanded);
    // The icon was only the model for the copies.
    icon->dispose();
    // Holds back the idle queue of automatic popups for as long as the pictures fly.
    AutoPopController::current().delayIdleQueue(seconds);
    return seconds;
}

} // namespace

double ClaimFlight::animateCoinsAndLivesToBars(const Container& shown)
{
    const Image *coinsPicture = findImageWithTexture(shown, {"icons/coins3", "bars/coin"}),
                *livesPicture =
                    findImageWithTexture(shown, {"icons/livesIcon", "icons/lives2", "icons/livesIconUnlim"});
    double seconds = coinsPicture ? flyCoins(*coinsPicture) : 0;
    if (livesPicture && LivesModel::current().hasLivesToLand())
        seconds = std::max(seconds, animateIconsToBar<LivesBar>(*livesPicture, "bars/life", 1,
                                                                [](int) { LivesModel::current().landAllLives(); }));
    return seconds;
}

double ClaimFlight::flyCoins(const DisplayObject& from)
{
    // 4 coins fly as 4 pictures, but 50 coins as 6, each of which lands its share of the 50.
    const int coins = UserModel::current().coinsToLand(), icons = std::min(coins, MAX_COIN_SPRITES);
    if (icons == 0)
        return 0;
    return animateIconsToBar<CoinsBar>(from, "bars/coin", icons, [=](int i) {
        UserModel::current().landCoins(MathUtil::evenSplitPart(coins, icons, i));
    });
}

void ClaimFlight::animateLifeToBar(const DisplayObject& from)
{
    animateIconsToBar<LivesBar>(from, "bars/life", 1, [](int) { LivesModel::current().landLives(1); });
}
