/*
 * Draws a row of the store and switches its buy button between enabled, greyed out and paying. A
 * tap only sends the request event with the row's product id; whoever listens starts the payment
 * and reports back through `setPurchaseAllowed()` and `showPaymentProgress()`. Subclasses must
 * call `createBuyButton()` before any of the other methods, which dereference the button.
 */
#include "view/panels/store/StoreItem.h"

#include "display/Quad.h"
#include "services/Context.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

StoreItem::StoreItem(const std::string& layout, std::string productId)
    : _layoutParts(*this, LayoutManager::keyForOrientation(layout)), _productId(std::move(productId))
{
    // on a wide stage the rows have no frames, since they lie in a panel that has one
    _background =
        _layoutParts.frame("support", AlignUtil::isLandscape() ? "panels/giftSupport" : "panels/panelShopBack",
                           LayoutManager::askRectangle(_layoutParts.key("support.grid")));
}

void StoreItem::createBuyButton(const std::string& price, EventType<ProductEvent> request)
{
    _price = price;
    _buyButton = _layoutParts.button("buyButton", "panels/specialBuyButton", price, [this, request] {
        Context::dispatcher().send(request, {.productId = _productId});
    });
    _buyButton->setPrice(price);
    _buyButton->name = "buy" + _productId;
    ButtonEffects effects = Button::DEFAULT_EFFECT;
    effects.disabled.reset(); // disabled rows are grey, not pale
    _buyButton->setEffects(effects);
    // An invisible quad as large as the background makes the whole row tappable. It joins the row
    // first, so that it keeps that position inside the button, and then goes to index 0, behind
    // the label.
    const Ref<Quad> touchArea = addChild(make<Quad>(_background->width(), _background->height(), 0));
    touchArea->setAlpha(0);
    _buyButton->container().addChildKeepingPosition(*touchArea);
    _buyButton->container().moveChild(*touchArea, 0);
}

void StoreItem::updatePrice(const std::string& price)
{
    _price = price;
    _buyButton->setPrice(price);
    // While the dots run, the new price is only stored; `setPurchaseAllowed(true)` writes it when
    // they stop.
    if (!_paymentDotsTimer.isRunning())
        setPriceText(price);
}

TextField* StoreItem::setPriceText(const std::string& price)
{
    _buyButton->setLabel(price);
    return _buyButton->labelField();
}

void StoreItem::setProductAvailable(bool isAvailable)
{
    setButtonEnabled(isAvailable && !_isPaying);
}

void StoreItem::setButtonEnabled(bool isEnabled)
{
    _buyButton->setEnabled(isEnabled);
    if (isEnabled)
        DisplayUtil::clearFilter(*_buyButton);
    else
        DisplayUtil::greyOut(*_buyButton);
}

void StoreItem::setPurchaseAllowed(bool isEnabled)
{
    _isPaying = !isEnabled;
    if (isEnabled && _paymentDotsTimer.isRunning()) {
        _paymentDotsTimer.stop();
        setPriceText(_price);
    }
    // Ignores availability, so a row that can't be bought stays enabled until
    // `setProductAvailable(false)` is called again.
    setButtonEnabled(isEnabled);
}

void StoreItem::showPaymentProgress()
{
    // Call this after `setPurchaseAllowed(false)`, which greys out the row; the paying one then
    // stands out but remains disabled.
    DisplayUtil::clearFilter(*_buyButton);
    if (TextField* field = setPriceText(""))
        _paymentDotsTimer = DisplayUtil::loadingPoints(*field);
}
