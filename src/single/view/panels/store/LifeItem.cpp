/*
 * Builds a row that sells lives for coins. The price is a separate text beside a coin, both placed
 * inside the buy button, and `setPriceText` directs the price there. `update` asks `LivesModel`
 * whether the package would help now, and switches the button and its tooltip accordingly.
 */
#include "view/panels/store/LifeItem.h"

#include "managers/LangManager.h"
#include "managers/ToolTipManager.h"
#include "model/LivesModel.h"
#include "utils/StringUtil.h"

LifeItem::LifeItem(int no, const ProductVO& product) : StoreItem("LifeItem", product.id)
{
    _layoutParts.image("iconSupport", "panels/iconSupport");
    _layoutParts.fittedImage("icon", "icons/lives" + std::to_string(no));
    _layoutParts.text("txtDescription", LangManager::current().getLang(product.locale));
    // The label stays empty, since `_txtCost` shows the price.
    createBuyButton("", ProductEvent::REQUEST_PRODUCT_BUY_LIVES);
    const Ref<Image> coin = _layoutParts.image("coinSymbol", "bars/coinSmall");
    _txtCost = _layoutParts.text("txtCost", "");
    // As children of the button, the coin and the price follow whatever happens to it. Their place
    // on the screen stays the same.
    _buyButton->container().addChildKeepingPosition(*coin);
    _buyButton->container().addChildKeepingPosition(*_txtCost);
    updatePrice(StringUtil::addDigitSeparators(product.priceDisplay));
    update();
}

TextField* LifeItem::setPriceText(const std::string& price)
{
    _txtCost->setText(price);
    return _txtCost.get();
}

void LifeItem::update()
{
    const bool isUseful = LivesModel::current().isPackageUseful(productId());
    setProductAvailable(isUseful);
    // Whether a package is useful can change in both directions, so an earlier tooltip has to be
    // removed again.
    if (isUseful)
        ToolTipManager::current().clearToolTip(*_buyButton);
    else
        ToolTipManager::current().assignToolTip(LangManager::current().getLang("helper_no_need"), *_buyButton, {},
                                                {.offset = Point{0, 80}});
}
