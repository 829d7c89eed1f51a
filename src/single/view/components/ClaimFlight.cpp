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
#include "view/components/Landing.h"

#include <algorithm>

namespace {

constexpr int MOST_COINS = 6;

/// The picture with one of these textures.
const Image* find(const Container& view, std::initializer_list<const char*> textures)
{
    for (const Ref<DisplayObject>& child : view.children()) {
        const auto* image = dynamic_cast<const Image*>(child.get());
        if (image && std::ranges::any_of(textures, [image](const char* texture) {
                return image->texture() == AssetsManager::current().getTexture(texture);
            }))
            return image;
        const auto* group = dynamic_cast<const Container*>(child.get());
        if (const Image* found = group ? find(*group, textures) : nullptr)
            return found;
    }
    return nullptr;
}

/// They come out of the picture, and are as large as the bar's own when they land.
double fly(const Image& from, const char* texture, int count, Point (*place)(), std::function<void(int i)> onLanded)
{
    constexpr double PART = 0.7; // of the picture
    const Ref<Landing> landing = PopUpManager::current().displayRoot().addChild(make<Landing>(place));
    const Ref<Image> icon = from.parent()->addChild(make<Image>(AssetsManager::current().getTexture(texture)));
    AlignUtil::fit(&from, icon.get(), {.shrinkOnly = false, .differencePercentage = PART});
    const double seconds = landing->fly(*icon, count, 1 / icon->matrixTo(landing.get()).a, "useBombHelper", onLanded);
    icon->dispose();
    return seconds;
}

} // namespace

double ClaimFlight::begin(const Container& shown)
{
    const int coins = UserModel::current().coinsToLand(), icons = std::min(coins, MOST_COINS);
    const Image *money = find(shown, {"icons/coins3", "bars/coin"}),
                *hearts = find(shown, {"icons/livesIcon", "icons/lives2", "icons/livesIconUnlim"});
    double seconds = 0;
    if (!CoinsBar::isShown())
        UserModel::current().landAllCoins();
    else if (money && icons > 0)
        seconds = fly(*money, "bars/coin", icons, &CoinsBar::place,
                      [=](int i) { UserModel::current().landCoins(MathUtil::share(coins, icons, i)); });
    if (!LivesBar::isShown())
        LivesModel::current().landAllLives();
    else if (hearts && LivesModel::current().areLivesUnderWay())
        seconds = std::max(
            seconds, fly(*hearts, "bars/life", 1, &LivesBar::place, [](int) { LivesModel::current().landAllLives(); }));
    AutoPopController::current().holdLast(seconds);
    return seconds;
}
