#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

/// Numbers as texts, in the one form that game data, server and players know: 2, 0.1, 1e-7, 1e+21.
class NumberText {
public:
    /// The shortest text that reads as the same number; "NaN", "Infinity" and "-Infinity" for what is none.
    static std::string write(double number);

    /// The number that is the whole text, blanks around it left out; "0x1F" is 31. Nothing if it is no number.
    static std::optional<double> read(std::string_view text);

    /// The decimal number that the text begins with, as 12.5 in "12.5px", and how many characters it takes.
    /// Nothing if it begins with none.
    struct Leading {
        double number;
        size_t length;
    };
    static std::optional<Leading> readLeading(std::string_view text);
};
