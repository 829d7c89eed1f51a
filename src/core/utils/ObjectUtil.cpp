/*
 * Converts loosely typed values to a wanted type and falls back to the caller's default if nothing
 * usable is found. The conversions to text, truth values and numbers start from the value's text,
 * so "1" and 1 can be treated alike.
 */
#include "utils/ObjectUtil.h"

#include "time/Clock.h"
#include "time/Random.h"

#include <algorithm>
#include <cstdlib>

std::string ObjectUtil::toString(const Value& value, const std::string& defaultValue)
{
    const std::string text = value.text();
    return text.empty() ? defaultValue : text;
}

bool ObjectUtil::toBoolean(const Value& value, bool defaultValue)
{
    std::string text = value.text();
    // `tolower` is undefined for negative characters, hence the `unsigned char`. Other words, such
    // as "yes", give the default.
    std::ranges::transform(text, text.begin(), [](unsigned char c) { return static_cast<char>(std::tolower(c)); });
    return text == "true" || text == "1" ? true : text == "false" || text == "0" ? false : defaultValue;
}

double ObjectUtil::toNumber(const Value& value, double defaultValue)
{
    std::string text = value.text();
    // Cuts off all that can't belong to a number: `strtod` would read "nancy" as NaN.
    text.resize(std::min(text.find_first_not_of(" \t\n+-.0123456789eE"), text.size()));
    char* end = nullptr;
    // "12px" gives 12. "0x10" is cut to "0" and gives 0, whereas `toInt` reads it as 16.
    const double number = std::strtod(text.c_str(), &end);
    return end == text.c_str() ? defaultValue : number;
}

int64_t ObjectUtil::toInt(const Value& value, int64_t defaultValue, int radix)
{
    const std::string text = value.text();
    const bool isHex = text.starts_with("0x") || text.starts_with("0X");
    char* end = nullptr;
    // Without a radix, "010" is 10, as a leading zero does not mean octal. Numbers that are too
    // large end at the limits of the type.
    const int64_t number = std::strtoll(text.c_str(), &end, radix != 0 ? radix : isHex ? 16 : 10);
    return end == text.c_str() ? defaultValue : number;
}

std::vector<Value> ObjectUtil::toArray(const Value& value, std::vector<Value> defaultValue)
{
    if (value.isList())
        return {value.items().begin(), value.items().end()};
    if (!value.isText() || value.view().empty())
        return defaultValue;
    std::vector<Value> pieces;
    // Empty pieces are kept: "a,,b" gives three and "a," gives two. The return comes before the
    // step, which needs a comma to be found.
    for (std::string_view rest = value.view();; rest.remove_prefix(rest.find(',') + 1)) {
        pieces.emplace_back(rest.substr(0, rest.find(',')));
        if (rest.find(',') == rest.npos)
            return pieces;
    }
}

std::string ObjectUtil::getGUID()
{
    // Tells apart identifiers made at the same time; it is not padded, so the length varies.
    const auto number = static_cast<int64_t>(Random::current().next() * 99999999);
    return std::to_string(Clock::current().unixTime()) + "-" + std::to_string(number);
}
