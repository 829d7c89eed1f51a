/*
 * Turns numbers into texts for players, reads and imitates the prices of stores, and offers
 * general text helpers. A price is analysed in two ways: `parseAmount` reduces it to a number that
 * `strtod` can read, while `PriceFormat` records what stands around and between its digits.
 * `formatLikePrice` combines both and compares their results before it writes a new amount. The
 * shared `DIGIT_SEPARATOR` is read at each call that needs it, so a change of language affects
 * later results only.
 */
#include "utils/StringUtil.h"

#include "codec/Value.h"
#include "text/Utf8.h"
#include "utils/MathUtil.h"

#include <algorithm>
#include <clocale>
#include <cmath>
#include <cwctype>
#include <random>

namespace {

constexpr std::string_view LETTERS_AND_DIGITS = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";
constexpr std::string_view DIGITS = "0123456789";

bool isBlank(char character)
{
    // Without the cast, bytes of UTF-8 letters would be negative where `char` is signed, and would
    // count as blank.
    return static_cast<unsigned char>(character) <= ' ';
}

std::string toUpper(std::string_view text)
{
    std::string result(text);
    std::ranges::transform(result, result.begin(), [](unsigned char c) { return static_cast<char>(std::toupper(c)); });
    return result;
}

// Returns 0 if the text doesn't begin with a number, which includes the empty text of an `Amount`
// without digits.
double leadingNumber(const std::string& text)
{
    return std::strtod(text.c_str(), nullptr);
}

struct Amount {
    std::string text; // without thousands separators and with a decimal point: "1234.56"
    char decimalPoint = '.';
};

/// Reads the amount of a price in any format. A separator with one or two digits behind it is the decimal point; all
/// others separate thousands. Points that belong to the currency are ignored, as in "12,00 kr." or "Rs.99".
Amount parseAmount(std::string_view price)
{
    std::string digits;
    std::ranges::copy_if(price, std::back_inserter(digits),
                         [](char c) { return DIGITS.find(c) != DIGITS.npos || c == '-' || c == '.' || c == ','; });
    // Cutting at the first and last digit drops the points of the currency: "12,00 kr." has become
    // "12,00." and is now "12,00". A minus counts only if it stands before the first digit.
    const size_t first = digits.find_first_of(DIGITS), last = digits.find_last_of(DIGITS);
    if (first == digits.npos)
        return {};
    const std::string sign = digits.substr(0, first).find('-') != digits.npos ? "-" : "";
    digits = sign + digits.substr(first, last - first + 1);

    const auto length = static_cast<ptrdiff_t>(digits.size());
    // Signed numbers are needed here: `npos` becomes -1, and `length - 3` may be negative for
    // short amounts. In "1.234,56" the length is 8, so the comma at 5 passes, but the point at 1
    // is too far from the end.
    const auto isDecimalPoint = [&](char separator) {
        const auto place = static_cast<ptrdiff_t>(digits.find(separator));
        return place >= 0 && place >= length - 3 && place < length - 1;
    };
    if (isDecimalPoint('.'))
        return {StringUtil::remove(digits, ","), '.'};
    if (isDecimalPoint(','))
        return {StringUtil::replace(StringUtil::remove(digits, "."), ",", "."), ','};
    // No separator qualified, so all of them separate thousands: "25.000" gives "25000".
    return {StringUtil::remove(StringUtil::remove(digits, "."), ","), '.'};
}

/// The format of a store's prices, found in one of them, so that other amounts can be written in the same way.
struct PriceFormat {
    std::string before, behind; // what stands before and behind the digits, such as the currency
    std::string separator, decimalPoint;

    // Walks through the digits and remembers the last two kinds of separator. "1.234,56 kr." first
    // puts "." into `decimalPoint`; at the comma it moves to `separator` and "," takes its place.
    // Two digits follow, so this stays, and `behind` is " kr.".
    explicit PriceFormat(std::string_view price)
    {
        const size_t first = std::min(price.find_first_of(DIGITS), price.size());
        // Without a digit, `npos + 1` wraps to 0. The loop is then skipped and the whole price
        // ends up in `before`.
        const size_t end = price.find_last_of(DIGITS) + 1;
        before = price.substr(0, first);
        behind = price.substr(std::max(first, end));
        size_t digits = 0; // number of digits since the last separator
        for (size_t at = first; at < end;) {
            const size_t next = std::min(price.find_first_of(DIGITS, at), end);
            if (next > at) {
                // Only the first separator is kept, so a price with several groups still ends with
                // the thousands separator here and the decimal point below.
                separator = separator.empty() ? decimalPoint : separator;
                decimalPoint = price.substr(at, next - at);
                digits = 0;
            }
            ++digits;
            at = next + 1;
        }
        constexpr size_t CENT_DIGITS = 2, DIGITS_PER_GROUP = 3;
        // The last group is not cents, so what was taken for a decimal point separates thousands:
        // "25.000" has three digits behind the point. Amounts are then written without decimals.
        if (digits != CENT_DIGITS)
            separator = std::exchange(decimalPoint, "");
        const bool isShort =
            end - first <= DIGITS_PER_GROUP + (decimalPoint.empty() ? 0 : decimalPoint.size() + CENT_DIGITS);
        // The separator of the language is borrowed unless it equals the decimal point, since
        // "1.234.56" could not be read.
        if (isShort && *StringUtil::DIGIT_SEPARATOR != decimalPoint) // the price is too small to have a separator
            separator = *StringUtil::DIGIT_SEPARATOR;
    }
    std::string write(double amount) const
    {
        char digits[32];
        std::snprintf(digits, sizeof digits, "%.*f", decimalPoint.empty() ? 0 : 2, amount);
        const std::string_view all = digits, whole = all.substr(0, all.find('.'));
        const std::string cents = decimalPoint.empty() ? "" : decimalPoint + std::string(all.substr(whole.size() + 1));
        return before + StringUtil::addDigitSeparators(whole, separator) + cents + behind;
    }
};

} // namespace

// Fractions of a second are cut off: 59.9 gives "0:59". Minutes get a leading zero only if hours
// stand before them.
std::string StringUtil::formatTime(double seconds)
{
    const auto whole = static_cast<int64_t>(seconds);
    const auto hours = static_cast<int64_t>(std::floor(static_cast<double>(whole) / 3600));
    const int64_t minutes = (whole - hours * 3600) / 60, rest = (whole - hours * 3600) % 60;
    const std::string start = hours == 0 ? "" : std::to_string(hours) + (minutes < 10 ? ":0" : ":");
    return start + std::to_string(minutes) + (rest < 10 ? ":0" : ":") + std::to_string(rest);
}

std::string StringUtil::addDigitSeparators(std::string_view number, std::string_view separator)
{
    std::string text(number);
    // Inserting from the end keeps the remaining positions valid. For "1234567" the places are 4
    // and then 1; the loop stops there, so no separator is put in front.
    for (size_t place = text.size(); place > 3;)
        text.insert(place -= 3, separator);
    return text;
}

std::string StringUtil::addDigitSeparators(int64_t number, std::string_view separator)
{
    // The minus is taken off the text, as it would count as a digit: -123456 would become
    // "-,123,456". Negating the number instead would overflow for the lowest `int64_t`.
    const std::string text = std::to_string(number);
    return number < 0 ? "-" + addDigitSeparators(text.substr(1), separator) : addDigitSeparators(text, separator);
}

std::string StringUtil::compressNumber(double number)
{
    if (number > 1'000'000)
        return Value(MathUtil::roundNumber(number / 1'000'000, 1)).text() + "M";
    if (number > 1000)
        return Value(MathUtil::roundNumber(number / 1000, 1)).text() + "k";
    return Value(number).text();
}

std::string StringUtil::addLeadingZero(int n)
{
    return (n >= 0 && n < 10 ? "0" : "") + std::to_string(n);
}

/// The server recognises repeated calls by such texts, so they must never repeat. `Random` can't be used, since it may
/// be seeded.
std::string StringUtil::getRandomString(size_t length)
{
    std::random_device chance;
    // Both bounds are inclusive, hence the - 1.
    std::uniform_int_distribution<size_t> place(0, LETTERS_AND_DIGITS.size() - 1);
    std::string text;
    while (text.size() < length)
        text += LETTERS_AND_DIGITS[place(chance)];
    return text;
}

std::vector<std::string> StringUtil::split(std::string_view text, char separator)
{
    std::vector<std::string> parts;
    while (!text.empty()) {
        const size_t end = std::min(text.find(separator), text.size());
        if (end > 0)
            parts.emplace_back(text.substr(0, end));
        // If no separator is left, `end + 1` lies behind the end of the text, and `remove_prefix`
        // must not go that far.
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return parts;
}

std::string StringUtil::ltrim(std::string_view text)
{
    return {std::ranges::find_if_not(text, isBlank), text.end()};
}

std::string StringUtil::rtrim(std::string_view text)
{
    while (!text.empty() && isBlank(text.back()))
        text.remove_suffix(1);
    return std::string(text);
}

std::string StringUtil::replace(std::string_view text, std::string_view find, std::string_view replaceWith)
{
    // An empty text is found at position 0 without using up anything, so the loop below would
    // never end.
    if (find.empty())
        return std::string(text);
    std::string result;
    // The search goes on behind the match in the original text. Inserted text is not searched
    // again, so replacing "a" with "aa" ends as well.
    for (size_t place; (place = text.find(find)) != text.npos; text.remove_prefix(place + find.size())) {
        result += text.substr(0, place);
        result += replaceWith;
    }
    return result += text;
}

// Each character of the original is looked at once, so the "&" of an inserted entity is not
// escaped again.
std::string StringUtil::escapeHTMLText(std::string_view text)
{
    std::string result;
    for (const char character : text)
        switch (character) {
        case '&':
            result += "&amp;";
            break;
        case '<':
            result += "&lt;";
            break;
        case '>':
            result += "&gt;";
            break;
        case '\'':
            result += "&apos;";
            break;
        case '"':
            result += "&quot;";
            break;
        default:
            result += character;
        }
    return result;
}

std::string StringUtil::stripHtml(std::string_view text)
{
    std::string result;
    while (!text.empty()) {
        // A "<" opens a tag only if a ">" follows on the same line. Otherwise it is copied like
        // any character, so "3 < 5" stays as it is.
        const size_t end = text.front() == '<' ? text.find_first_of(">\n") : text.npos;
        if (end != text.npos && text[end] == '>') {
            text.remove_prefix(end + 1);
        } else {
            result += text.front();
            text.remove_prefix(1);
        }
    }
    return result;
}

std::string StringUtil::toLower(std::string_view text)
{
    // Created at the first call and kept for the whole run. If the system doesn't have this
    // locale, the pointer is null and the letters are returned unchanged.
    static const locale_t UTF8_LOCALE = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    std::u32string letters;
    decodeUtf8(text, letters);
    if (UTF8_LOCALE)
        for (char32_t& letter : letters)
            letter = static_cast<char32_t>(towlower_l(static_cast<wint_t>(letter), UTF8_LOCALE));
    return encodeUtf8(letters);
}

std::string StringUtil::capitalize(std::string_view text)
{
    // The `min` is for an empty text, where `substr(1)` would throw.
    return toUpper(text.substr(0, 1)) + std::string(text.substr(std::min<size_t>(1, text.size())));
}

bool StringUtil::stringsAreEqual(std::string_view a, std::string_view b, bool caseSensitive)
{
    return caseSensitive ? a == b : toUpper(a) == toUpper(b);
}

std::string StringUtil::extractCurrency(std::string_view price)
{
    std::string currency;
    std::ranges::copy_if(price, std::back_inserter(currency), [](char c) {
        return DIGITS.find(c) == DIGITS.npos && c != '-' && c != '.' && c != ',' && c != ' ';
    });
    return trim(currency);
}

std::string StringUtil::getCurrencyCode(std::string_view symbol)
{
    constexpr std::pair<std::string_view, const char*> CODES[] = {
        {"$", "USD"}, {"€", "EUR"}, {"£", "GBP"}, {"¥", "JPY"}};
    const auto code = std::ranges::find(CODES, symbol, &std::pair<std::string_view, const char*>::first);
    return code == std::end(CODES) ? std::string(symbol) : code->second;
}

double StringUtil::extractAmount(std::string_view price)
{
    return leadingNumber(parseAmount(price).text);
}

char StringUtil::getDecimalPoint(std::string_view price)
{
    return parseAmount(price).decimalPoint;
}

bool StringUtil::isCurrencyBeforeAmount(std::string_view price)
{
    // A price without a currency also gives true, since every text starts with the empty one.
    return trim(price).starts_with(extractCurrency(price));
}

std::string StringUtil::formatLikePrice(double amount, std::string_view price)
{
    constexpr double MAX_AMOUNT = 1e15; // no real price is higher; keeps the text short enough for the buffer
    const PriceFormat form(price);
    const double known = extractAmount(price);
    // Writing the known amount must reproduce the price exactly, otherwise the format was misread
    // and "" is returned. This also catches a price without digits: its amount is 0, and the
    // written text has a "0" that the price lacks.
    return std::max(amount, known) < MAX_AMOUNT && form.write(known) == price ? form.write(amount) : "";
}

int64_t StringUtil::getVersionNumber(std::string_view version)
{
    std::string text(version);
    // "ver" has to be removed before "v", or "er" would be left in front of the number.
    for (const std::string_view word : {"ver", "v"})
        if (const size_t place = text.find(word); place != text.npos)
            text.erase(place, word.size());
    text = trim(text);
    int64_t number = 0;
    // Parts that are not there count as 0, so "2.1" gives 2001000, and parts behind the third are
    // ignored. Comparisons hold only while the second and third part are below 1000: "1.1000" and
    // "2.0" both give 2000000.
    for (const int64_t worth : {1'000'000, 1'000, 1}) {
        number += worth * static_cast<int64_t>(std::strtol(text.c_str(), nullptr, 10));
        const size_t point = text.find('.');
        if (point == text.npos)
            break;
        text.erase(0, point + 1);
    }
    return number;
}

std::string StringUtil::getMajorVersion(std::string_view version)
{
    // Without a point `rfind` returns `npos`, and the version is returned whole.
    return std::string(version.substr(0, version.rfind('.')));
}
