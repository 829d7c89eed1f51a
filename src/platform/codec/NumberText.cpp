/*
 * Converts between doubles and text. For reading, `numberLength` first finds where the number ends
 * and `parseDecimal` converts just that part; `read` additionally demands that nothing is left
 * over. For writing, `to_chars` supplies the shortest digits and the code places the decimal point
 * or exponent itself.
 */
#include "codec/NumberText.h"

#include <charconv>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <limits>

namespace {

constexpr double MAX_EXACT_INTEGER = 9007199254740992; // 2^53; a double can't hold every larger integer

bool isDigit(char character)
{
    return character >= '0' && character <= '9';
}

bool isBlank(char character)
{
    return character == ' ' || (character >= '\t' && character <= '\r');
}

size_t skipDigits(std::string_view text, size_t place)
{
    while (place < text.size() && isDigit(text[place]))
        ++place;
    return place;
}

/// Returns the length of the number at the beginning of the text (sign, digits, fraction, exponent), or 0 if there is
/// none.
size_t numberLength(std::string_view text)
{
    const size_t digits = !text.empty() && (text[0] == '-' || text[0] == '+') ? 1 : 0;
    size_t end = skipDigits(text, digits);
    // Counts digits only, so that a sign or point alone, as in "-.", is not a number.
    size_t count = end - digits;
    if (end < text.size() && text[end] == '.') {
        const size_t fraction = end + 1;
        const size_t fractionEnd = skipDigits(text, fraction);
        count += fractionEnd - fraction;
        end = fractionEnd;
    }
    if (count == 0)
        return 0;
    if (end < text.size() && (text[end] == 'e' || text[end] == 'E')) {
        // The exponent belongs to the number only if it has digits: "2em" has length 1, and "2e5"
        // length 3.
        size_t exponent = end + 1;
        if (exponent < text.size() && (text[exponent] == '-' || text[exponent] == '+'))
            ++exponent;
        if (const size_t exponentEnd = skipDigits(text, exponent); exponentEnd > exponent)
            end = exponentEnd;
    }
    return end;
}

/// Uses `strtod`, which needs a copy of the text, where the standard library has no `from_chars` for `double`.
double parseDecimal(std::string_view text)
{
    // `from_chars` does not accept a plus sign. The text must not be empty here, which
    // `readLeading` ensures.
    if (text[0] == '+')
        text.remove_prefix(1);
#ifdef __cpp_lib_to_chars
    double number = 0;
    // Fails if the number is out of range. `strtod` then gives infinity for "1e999".
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec == std::errc())
        return number;
#endif
    return std::strtod(std::string(text).c_str(), nullptr);
}

std::optional<double> readHexadecimal(std::string_view digits)
{
    // A double can't overflow here as an integer would; many digits only lose precision. "1F"
    // gives 1 * 16 + 15 = 31.
    double number = 0;
    for (const char digit : digits) {
        int value = 0;
        if (std::from_chars(&digit, &digit + 1, value, 16).ec != std::errc())
            return std::nullopt;
        number = number * 16 + value;
    }
    return digits.empty() ? std::nullopt : std::optional(number);
}

} // namespace

std::string NumberText::write(double number)
{
    char buffer[32];
    // Below this limit the cast to `int64_t` is exact. Negative zero is written as "0", and NaN
    // fails the comparison.
    if (std::abs(number) < MAX_EXACT_INTEGER && number == std::trunc(number)) {
        const auto end = std::to_chars(buffer, buffer + sizeof buffer, static_cast<int64_t>(number)).ptr;
        return std::string(buffer, end);
    }
    if (std::isnan(number))
        return "NaN";
    if (std::isinf(number))
        return number > 0 ? "Infinity" : "-Infinity";

    // For 1234.5 this writes "1.2345e+03", which is split into the digits "12345" and the exponent
    // 3. The sign is left out, so that the point is always at index 1.
    const auto end = std::to_chars(buffer, buffer + sizeof buffer, std::abs(number), std::chars_format::scientific).ptr;
    const std::string_view written(buffer, end);
    const size_t mark = written.find('e');
    const int exponent = std::atoi(std::string(written.substr(mark + 1)).c_str());
    std::string digits(written.substr(0, mark));
    if (digits.size() > 1)
        digits.erase(1, 1); // removes the decimal point
    const int count = static_cast<int>(digits.size());

    std::string text = number < 0 ? "-" : "";
    if (exponent < -6 || exponent > 20) {
        if (count > 1)
            digits.insert(1, ".");
        return text + digits + (exponent < 0 ? "e-" : "e+") + std::to_string(std::abs(exponent));
    }
    // 0.00012 has the digits "12" and the exponent -4: three zeros follow the point.
    if (exponent < 0)
        return text + "0." + std::string(-exponent - 1, '0') + digits;
    // The digits end before the point, so zeros fill the gap: "12" with exponent 20 gets 19 of
    // them.
    if (exponent >= count - 1)
        return text + digits + std::string(exponent + 1 - count, '0');
    // 1234.5 gets its point at index 3 + 1 = 4.
    return text + digits.insert(exponent + 1, ".");
}

std::optional<double> NumberText::read(std::string_view text)
{
    while (!text.empty() && isBlank(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && isBlank(text.back()))
        text.remove_suffix(1);
    // Must come before `readLeading`, which would stop after the "0" of "0x1F".
    if (text.starts_with("0x") || text.starts_with("0X"))
        return readHexadecimal(text.substr(2));
    if (text == "Infinity" || text == "+Infinity")
        return std::numeric_limits<double>::infinity();
    if (text == "-Infinity")
        return -std::numeric_limits<double>::infinity();
    const auto leading = readLeading(text);
    return leading && leading->length == text.size() ? std::optional(leading->number) : std::nullopt;
}

std::optional<NumberText::LeadingNumber> NumberText::readLeading(std::string_view text)
{
    const size_t length = numberLength(text);
    if (length == 0)
        return std::nullopt;
    return LeadingNumber{parseDecimal(text.substr(0, length)), length};
}
