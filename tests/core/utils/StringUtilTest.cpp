/*
 * Checks how texts are formatted and parsed: times, numbers, prices, versions and markup, and how
 * loosely typed values are converted. Tables of inputs and expected results cover the boundaries,
 * and the failing input is printed with the message. The price table runs four functions on each
 * text, because they must agree on which characters are currency, separators and digits.
 */
#include "utils/StringUtil.h"

#include "utils/ObjectUtil.h"

#include <gtest/gtest.h>

namespace {

TEST(StringUtil, formats_times)
{
    // Fractions are cut off and hours are not split into days. Negative times are rounded down to
    // a whole hour: -1 is -1 hour plus 59:59.
    const std::pair<double, const char*> cases[] = {{0, "0:00"},         {59.9, "0:59"},    {60, "1:00"},
                                                    {3599, "59:59"},     {3661, "1:01:01"}, {36000, "10:00:00"},
                                                    {90061, "25:01:01"}, {-1, "-1:59:59"}};
    for (const auto& [seconds, text] : cases)
        EXPECT_EQ(StringUtil::formatTime(seconds), text) << seconds;
}

TEST(StringUtil, formats_numbers)
{
    EXPECT_EQ(StringUtil::addDigitSeparators(999), "999");
    EXPECT_EQ(StringUtil::addDigitSeparators(1000), "1,000");
    EXPECT_EQ(StringUtil::addDigitSeparators(-100), "-100");
    EXPECT_EQ(StringUtil::addDigitSeparators(1234567, "."), "1.234.567");
    // The limits themselves stay in the smaller unit: 1000 is unchanged and 1000000 is "1000k".
    // Decimals are cut, not rounded, so 999999 never shows as 1000k.
    const std::pair<double, const char*> cases[] = {{1000, "1000"},     {1001, "1k"},       {1550, "1.5k"},
                                                    {999999, "999.9k"}, {1000000, "1000k"}, {1000001, "1M"},
                                                    {2500000, "2.5M"}};
    for (const auto& [number, text] : cases)
        EXPECT_EQ(StringUtil::compressNumber(number), text) << number;
}

TEST(StringUtil, parses_prices_in_all_formats)
{
    // A single separator followed by three digits groups thousands, so both "1,234" and "1.234"
    // are 1234, but "12,5" is 12.5. With two kinds of separator, the last one is the decimal
    // point. Dots that belong to the currency, as in "Rs." and "kr.", must not count as either.
    const struct {
        const char* price;
        double amount;
        const char* currency;
        char decimalPoint;
        // Also true if the price has no currency, as in "12,5".
        bool isBefore;
    } cases[] = {{"$0.99", 0.99, "$", '.', true},      {"0,99 €", 0.99, "€", ',', false},
                 {"1,234.56", 1234.56, "", '.', true}, {"1.234,56 kr.", 1234.56, "kr", ',', false},
                 {"12,00 kr.", 12, "kr", ',', false},  {"Rs.99.00", 99, "Rs", '.', true},
                 {"12,5", 12.5, "", ',', true},        {"1,234", 1234, "", '.', true},
                 {"1.234", 1234, "", '.', true},       {"¥120", 120, "¥", '.', true},
                 {"US$ 1.99", 1.99, "US$", '.', true}, {"free", 0, "free", '.', true}};
    for (const auto& [price, amount, currency, decimalPoint, isBefore] : cases) {
        EXPECT_DOUBLE_EQ(StringUtil::extractAmount(price), amount) << price;
        EXPECT_EQ(StringUtil::extractCurrency(price), currency) << price;
        EXPECT_EQ(StringUtil::getDecimalPoint(price), decimalPoint) << price;
        EXPECT_EQ(StringUtil::isCurrencyBeforeAmount(price), isBefore) << price;
    }
    EXPECT_EQ(StringUtil::getCurrencyCode("€"), "EUR");
    // A currency without a known code is returned unchanged.
    EXPECT_EQ(StringUtil::getCurrencyCode("US$"), "US$");
}

TEST(StringUtil, writeLikePrice_formats_another_amount_like_the_price)
{
    // The separator, the missing decimals and the position of the currency are taken from the
    // sample price.
    EXPECT_EQ(StringUtil::formatLikePrice(5000, "25.000 ₫"), "5.000 ₫");
    // Samples without an amount, or with far more digits than an integer type holds, give an empty
    // text.
    for (const std::string& price : {std::string("free"), std::string(), "$" + std::string(40, '9') + ".99"})
        EXPECT_EQ(StringUtil::formatLikePrice(5, price), "") << price;
}

TEST(StringUtil, compares_versions)
{
    // Each part takes three decimal digits: 15 * 1000000 + 0 * 1000 + 22. Missing parts count as
    // 0.
    EXPECT_EQ(StringUtil::getVersionNumber("v15.0.22"), 15000022);
    EXPECT_EQ(StringUtil::getVersionNumber("ver 15.1"), 15001000);
    EXPECT_EQ(StringUtil::getVersionNumber("v2"), 2000000);
    // A comparison of the texts would put "22" before "9".
    EXPECT_GT(StringUtil::getVersionNumber("15.0.22"), StringUtil::getVersionNumber("15.0.9"));
    EXPECT_EQ(StringUtil::getMajorVersion("v15.0.22"), "v15.0");
}

TEST(StringUtil, trims_replaces_and_escapes_texts)
{
    EXPECT_EQ(StringUtil::trim(" \t "), "");
    EXPECT_EQ(StringUtil::trim("\u00a0a "), "\u00a0a") << "no-break spaces must not be removed";
    EXPECT_EQ(StringUtil::replace("a.b.c", ".", ""), "abc");
    // The ampersands of the new entities must not be escaped again, otherwise "&lt;" would turn
    // into "&amp;lt;".
    EXPECT_EQ(StringUtil::escapeHTMLText("<a & 'b'>"), "&lt;a &amp; &apos;b&apos;&gt;");
    // A "<" that does not open a tag is kept.
    EXPECT_EQ(StringUtil::stripHtml("a<b>c</b> 1 < 2"), "ac 1 < 2");
}

TEST(ObjectUtil, converts_texts_numbers_and_booleans)
{
    EXPECT_TRUE(ObjectUtil::toBoolean("TRUE"));
    EXPECT_TRUE(ObjectUtil::toBoolean("yes", true));
    EXPECT_FALSE(ObjectUtil::toBoolean(2));
    EXPECT_EQ(ObjectUtil::toNumber("12.5px"), 12.5);
    EXPECT_EQ(ObjectUtil::toNumber("abc", 7), 7);
    // The text begins with "nan", which `strtod` would accept as a number.
    EXPECT_EQ(ObjectUtil::toNumber("nancy", 7), 7);
    EXPECT_EQ(ObjectUtil::toInt("0x1F"), 31);
    EXPECT_EQ(ObjectUtil::toInt({}, 7), 7);
    EXPECT_EQ(ObjectUtil::toArray("a,b").size(), 2u);
    EXPECT_EQ(ObjectUtil::toArray("", {3}).size(), 1u);
}

} // namespace
