/*
 * Turns the game server's package record into a product and derives all price fields from one
 * price text. `createFromPackage` passes the server's text to `setPrice` and keeps the outcome as
 * the original price. A later `setPrice` changes the current price only, so `oldPriceDisplay` can
 * use the ratio of the two to convert `defaultPrice`.
 */
#include "records/ProductVO.h"

#include "utils/MathUtil.h"
#include "utils/StringUtil.h"

#include <cmath>

ProductVO ProductVO::createFromPackage(const Value& package, const std::string& type)
{
    auto product = fromValue<ProductVO>(package);
    product.type = type;
    if (product.locale.empty())
        product.locale = "product_" + product.id;
    if (product.defaultPrice.empty())
        product.defaultPrice = "0";
    // Must come after the fields are read, because `setPrice` uses `priceCut`, and before the two
    // copies below.
    product.setPrice(package["price"].text());
    product.originalPrice = product.price;
    product.originalCurrency = product.currency;
    return product;
}

void ProductVO::setPrice(const std::string& text)
{
    priceDisplay = text;
    price = StringUtil::extractAmount(text);
    currency = StringUtil::extractCurrency(text);
    currencyCode = StringUtil::getCurrencyCode(currency);
    isCurrencyBeforePrice = StringUtil::isCurrencyBeforeAmount(text);
    cutOffPrice = price * (1 + priceCut / 100.);
    const double cents = MathUtil::roundNumber(cutOffPrice, 2, MathUtil::Rounding::ROUND);
    const std::string amount =
        StringUtil::replace(Value(cents).text(), ".", std::string(1, StringUtil::getDecimalPoint(text)));
    cutOffPriceDisplay = isCurrencyBeforePrice ? currency + amount : amount + currency;
}

std::string ProductVO::oldPriceDisplay() const
{
    constexpr double PRICE_ROUNDING_STEP = 1000; // currencies with large amounts have such prices: 15,000 Rp
    const double oldPrice = StringUtil::extractAmount(defaultPrice);
    // Comparing the currencies is not enough, since "$" can be one of many dollars.
    const bool isSameCurrency = currency == originalCurrency && oldPrice > price;
    if (oldPrice == 0 || originalPrice == 0 || isSameCurrency)
        return defaultPrice;
    // For example, an old price of 10 with an original price of 5 and a current price of 4.5 gives
    // 9.
    const double old = oldPrice / originalPrice * price;
    const bool isRound = std::fmod(price, PRICE_ROUNDING_STEP) == 0;
    return StringUtil::formatLikePrice(isRound ? std::round(old / PRICE_ROUNDING_STEP) * PRICE_ROUNDING_STEP : old,
                                       priceDisplay);
}
