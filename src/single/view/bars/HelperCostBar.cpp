/*
 * Switches one plate between a coin price, an ad icon and an infinity sign. setCost() makes the
 * choice, and the visibility of the ad icon then serves as the state that hasAdsBtn() and price()
 * read.
 */
#include "view/bars/HelperCostBar.h"

#include "managers/AssetsManager.h"
#include "model/AdMediationModel.h"
#include "ui/Button.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"

// C++ initialises members in the order of their declaration in the header, so that order also
// decides in which order the children are added.
HelperCostBar::HelperCostBar(std::string helper)
    : _helper(std::move(helper)),
      _costBackground(addPicture("bars/helperCostSupport", "costBg")),
      _coinIcon(addPicture("bars/helperCostCoin", "coinIcon")),
      _lampInfinitySign(addPicture("bars/lampInfinitySign", "lampInfinitySign")),
      _adIcon(addPicture("ads2Button", "adsBtn")),
      _txtCost(addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("HelperCostBar.txtCost"))))
{
    setTouchable(false);
}

Ref<Image> HelperCostBar::addPicture(const char* texture, const char* name)
{
    const Ref<Image> picture = addChild(make<Image>(AssetsManager::current().getTexture(texture)));
    LayoutManager::apply(picture.get(), std::string("HelperCostBar.") + name);
    return picture;
}

void HelperCostBar::setCost(int cost)
{
    _cost = cost;
    const AdMediationModel& ads = AdMediationModel::current();
    const bool isUnlimited = cost == UNLIMITED_USE_COST;
    // Unlimited use comes before an ad, so a subscriber doesn't see the ad icon even if an ad is
    // ready.
    const bool isForAd = !isUnlimited && ads.isReady(_helper);
    _adIcon->setVisible(isForAd);
    _costBackground->setVisible(!isForAd);
    _lampInfinitySign->setVisible(isUnlimited);
    _coinIcon->setVisible(!isUnlimited && !isForAd);
    _txtCost->setVisible(!isUnlimited && !isForAd);
    _txtCost->setText(StringUtil::addDigitSeparators(int64_t{_cost}));
}

std::string HelperCostBar::price() const
{
    // For a cost of 50 this is "50", or `Button::AD_PRICE` while the ad icon is visible.
    return hasAdsBtn() ? Button::AD_PRICE : _cost == UNLIMITED_USE_COST ? "" : std::to_string(_cost);
}
