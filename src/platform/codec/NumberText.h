#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

/// Converts numbers to text and back, in the format of JavaScript: 2, 0.1, 1e-7, 1e+21.
class NumberText {
public:
    /// Returns the shortest text that gives the same number again, or "NaN", "Infinity" or "-Infinity".
    static std::string write(double number);

    /// Reads a text that consists of one number, which may be hexadecimal ("0x1F"). Ignores surrounding spaces. Returns
    /// nothing if the text contains anything else.
    static std::optional<double> read(std::string_view text);

    /// A decimal number at the beginning of a text, such as 12.5 in "12.5px", and the number of its characters.
    struct LeadingNumber {
        double number;
        size_t length;
    };
    /// Returns nothing if the text does not start with a number.
    static std::optional<LeadingNumber> readLeading(std::string_view text);
};
