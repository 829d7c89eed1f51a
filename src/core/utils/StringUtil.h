#pragma once

#include "base/Static.h"

#include <string>
#include <string_view>
#include <vector>

/// Formats times, numbers and prices for players, and has other functions for texts.
struct StringUtil {
    /// 65 gives "1:05", 3661 gives "1:01:01".
    static std::string formatTime(double seconds);
    /// The thousands separator of the current language.
    inline static Static<std::string> DIGIT_SEPARATOR{","};
    /// 1234567 gives "1,234,567".
    static std::string addDigitSeparators(std::string_view number, std::string_view separator = *DIGIT_SEPARATOR);
    static std::string addDigitSeparators(int64_t number, std::string_view separator = *DIGIT_SEPARATOR);
    /// 1550 gives "1.5k", 2500000 gives "2.5M".
    static std::string compressNumber(double number);
    /// 5 gives "05".
    static std::string addLeadingZero(int n);
    static std::string getRandomString(size_t length);

    /// Leaves out empty parts.
    static std::vector<std::string> split(std::string_view text, char separator);
    static std::string trim(std::string_view text) { return ltrim(rtrim(text)); }
    static std::string ltrim(std::string_view text);
    static std::string rtrim(std::string_view text);
    static std::string replace(std::string_view text, std::string_view find, std::string_view replaceWith);
    static std::string remove(std::string_view text, std::string_view part) { return replace(text, part, ""); }
    static std::string escapeHTMLText(std::string_view text);
    /// Removes all tags: "<b>10</b> coins" gives "10 coins".
    static std::string stripHtml(std::string_view text);
    /// Also converts letters that are not ASCII, such as "É" or "Ж".
    static std::string toLower(std::string_view text);
    static std::string capitalize(std::string_view text);
    static bool stringsAreEqual(std::string_view a, std::string_view b, bool caseSensitive);

    // ---- prices as stores format them: "$0.99", "1,99 €", "1.234,56 kr."

    static std::string extractCurrency(std::string_view price);
    /// "€" gives "EUR". Unknown symbols are returned unchanged.
    static std::string getCurrencyCode(std::string_view symbol);
    static double extractAmount(std::string_view price);
    static char getDecimalPoint(std::string_view price);
    static bool isCurrencyBeforeAmount(std::string_view price);
    /// Formats an amount like a price of the store: 5000 and "25.000 ₫" give "5.000 ₫". Returns "" if the format of the
    /// price is not understood.
    static std::string formatLikePrice(double amount, std::string_view price);

    /// Returns a number for comparing versions: "v15.0.22" gives 15000022.
    static int64_t getVersionNumber(std::string_view version);
    /// "v15.0.22" gives "v15.0".
    static std::string getMajorVersion(std::string_view version);
};
