#pragma once

#include "base/Static.h"

#include <string>
#include <string_view>
#include <vector>

/// Texts that players read: times, counts, prices. Also versions and random ids.
struct StringUtil {
    /// 65 gives "1:05", 3661 gives "1:01:01".
    static std::string formatTime(double seconds);
    /// What the present language writes between thousands.
    inline static Static<std::string> DIGIT_SEPARATOR{","};
    /// 1234567 gives "1,234,567".
    static std::string addDigitSeparators(std::string_view number, std::string_view separator = *DIGIT_SEPARATOR);
    static std::string addDigitSeparators(int64_t number, std::string_view separator = *DIGIT_SEPARATOR);
    /// 1550 gives "1.5k", 2500000 gives "2.5M".
    static std::string compressNumber(double number);
    /// 5 gives "05".
    static std::string addLeadingZero(int n);
    static std::string getRandomString(size_t length);

    /// Without empty parts.
    static std::vector<std::string> split(std::string_view text, char separator);
    static std::string trim(std::string_view text) { return ltrim(rtrim(text)); }
    static std::string ltrim(std::string_view text);
    static std::string rtrim(std::string_view text);
    static std::string replace(std::string_view text, std::string_view find, std::string_view replaceWith);
    static std::string remove(std::string_view text, std::string_view part) { return replace(text, part, ""); }
    static std::string escapeHTMLText(std::string_view text);
    /// Without all tags.
    static std::string stripHtml(std::string_view text);
    /// Of all alphabets.
    static std::string toLower(std::string_view text);
    static std::string capitalize(std::string_view text);
    static bool stringsAreEqual(std::string_view a, std::string_view b, bool caseSensitive);

    // Prices as stores write them: "$0.99", "1,99 €", "1.234,56 kr."

    static std::string extractCurrency(std::string_view price);
    /// "€" gives "EUR"; what is no known sign stays as it is.
    static std::string getCurrencyCode(std::string_view symbol);
    static double extractAmount(std::string_view price);
    static char getDecimalPoint(std::string_view price);
    static bool isCurrencyBeforeAmount(std::string_view price);
    /// Another amount as the store writes this price: 5000 like "25.000 ₫" gives "5.000 ₫". Nothing when the way in
    /// which it is written is not understood.
    static std::string writeLikePrice(double amount, std::string_view price);

    /// To compare versions by: "v15.0.22" gives 15000022.
    static int64_t getVersionNumber(std::string_view version);
    /// "v15.0.22" gives "v15.0".
    static std::string getMajorVersion(std::string_view version);
};
