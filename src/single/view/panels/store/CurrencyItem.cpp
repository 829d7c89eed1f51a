/*
 * Builds a row that sells one package of coins or cash. The constructor fills the layout's slots
 * from the product and creates the buy button. Later the row keeps just the product's id: `update`
 * looks the product up again, so price and availability follow the model. `setTag` and
 * `showMascot` are extras that the owner of the row calls on demand.
 */
#include "view/panels/store/CurrencyItem.h"

#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "model/LevelsModel.h"
#include "model/ProductsModel.h"
#include "model/UserModel.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"

CurrencyItem::CurrencyItem(int no, const ProductVO& product, const std::string& currency)
    : StoreItem("CurrencyItem", product.id)
{
    const int amount = currency == UserModel::CASH_CURRENCY ? product.award.cash : product.award.coins;
    _layoutParts.image("decor", "lavri");
    _layoutParts.fittedImage("icon", "icons/" + currency + std::to_string(no));
    _txtCurrency = _layoutParts.text("txtCurrency", StringUtil::addDigitSeparators(int64_t{amount}));
    createBuyButton(product.priceDisplay, ProductEvent::REQUEST_PRODUCT_BUY_COINS);
    setProductAvailable(product.active);
}

void CurrencyItem::update()
{
    const ProductVO* product = ProductsModel::current().getProductById(productId());
    // A product that the model no longer knows leaves the row with its last price and state.
    if (!product)
        return;
    updatePrice(product->priceDisplay);
    setProductAvailable(product->active);
}

void CurrencyItem::setTag(const std::string& tagId)
{
    constexpr double BUTTON_SHADOW_HEIGHT = 3; // the button's picture begins with a shadow of this height
    const Ref<Container> tag = make<Container>();
    const Ref<Image> ribbon = tag->addChild(make<Image>(AssetsManager::current().getTexture(tagId)));
    const std::string tab = LayoutManager::keyForOrientation("AddCurrencyTab") + ".";
    tag->addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle(tab + tagId + ".label")))
        ->setText(LangManager::current().getLang("panel_addCoins_" + tagId));
    const Rect button = _buyButton->support()->bounds(*this);
    // Centers the ribbon on the button: with the button's center at 200 and a ribbon 60 wide, x is
    // 170.
    tag->setPosition(button.center().x - ribbon->width() / 2, button.y + BUTTON_SHADOW_HEIGHT);
    // Takes the index of the amount's text, so the ribbon lies behind that text. The text must be
    // a direct child of this row.
    addChildAt(tag, *indexOf(*_txtCurrency));
}

void CurrencyItem::showMascot()
{
    moveChild(*_layoutParts.mascot("mascot", "saleMascot", LevelsModel::SELECTED_MAP), 0);
}
