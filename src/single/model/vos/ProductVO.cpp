/*
 * Builds a store product from a server package and derives its price fields from one price text.
 * fromPackage fills in defaults, runs setPrice once and keeps that result as the original price. A
 * later setPrice changes the shown price only, so oldPriceDisplay can use the ratio of the two to
 * restate defaultPrice in the shown currency.
 */
#include "model/vos/ProductVO.h"

#include "utils/MathUtil.h"
#include "utils/StringUtil.h"

ProductVO ProductVO::fromPackage(const Value& package, const std::string& type)
{
    auto product = fromValue<ProductVO>(package);
    product.type = type;
    if (product.locale.empty())
        product.locale = "product_" + product.id;
    if (product.defaultPrice.empty())
        product.defaultPrice = "0";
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
    // The 100. keeps the fraction: in whole numbers a cut of 30 would divide to 0.
    cutOffPrice = price * (1 + priceCut / 100.);
    const double cents = MathUtil::roundNumber(cutOffPrice, 2, MathUtil::Rounding::ROUND);
    const std::string amount =
        StringUtil::replace(Value(cents).text(), ".", std::string(1, StringUtil::getDecimalPoint(text)));
    cutOffPriceDisplay = isCurrencyBeforePrice ? currency + amount : amount + currency;
}

std::string ProductVO::oldPriceDisplay() const
{
    const double oldPrice = StringUtil::extractAmount(defaultPrice);
    if (oldPrice == 0 || originalPrice == 0 || currency == originalCurrency)
        return defaultPrice;
    constexpr const char* DIGITS = "0123456789";
    const size_t first = priceDisplay.find_first_of(DIGITS), end = priceDisplay.find_last_of(DIGITS) + 1;
    // In "1,99 €" this finds the comma; in "1.200" it finds a 2, so no cents are written.
    const char point = end >= first + 4 ? priceDisplay[end - 3] : '0'; // or a digit, where prices have no cents
    const bool hasCents = point < '0' || point > '9';
    char digits[32];
    // An old price of 4, an original of 2 and a present 1.99 give 3.98.
    std::snprintf(digits, sizeof digits, "%.*f", hasCents ? 2 : 0, oldPrice / originalPrice * price);
    return priceDisplay.substr(0, first) + StringUtil::replace(digits, ".", std::string(1, point)) +
           priceDisplay.substr(end);
}
