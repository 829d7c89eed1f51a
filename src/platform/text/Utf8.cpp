/*
 * Converts between UTF-8 and UTF-32 without ever reporting an error: in both directions, whatever
 * is not a valid character becomes U+FFFD.
 */
#include "text/Utf8.h"

#include <cstddef>

namespace {

constexpr char32_t REPLACEMENT_CHARACTER = 0xfffd;

bool isCharacter(char32_t c)
{
    return c <= 0x10ffff && (c < 0xd800 || c > 0xdfff);
}

/// Reads a character of two to four bytes at the index `at` and moves `at` behind it.
char32_t decodeMultibyte(std::string_view text, size_t& at)
{
    const auto first = static_cast<unsigned char>(text[at++]);
    const int more = first >= 0xf0 && first < 0xf8 ? 3 : first >= 0xe0 ? 2 : 1;
    if (first < 0xc2 || first >= 0xf8)
        return REPLACEMENT_CHARACTER;
    char32_t character = first & (0x3f >> more);
    for (int i = 0; i < more; ++i) {
        // The unexpected byte is not consumed, since it may start the next character: 0xe2
        // followed by "A" gives U+FFFD and "A".
        if (at == text.size() || (text[at] & 0xc0) != 0x80)
            return REPLACEMENT_CHARACTER;
        character = character << 6 | (text[at++] & 0x3f);
    }
    constexpr char32_t MIN_CHARACTER_BY_LENGTH[] = {0, 0x80, 0x800, 0x10000};
    // Refuses characters written with more bytes than needed, such as 0xe0 0x80 0x80 for 0, and
    // surrogates.
    return character >= MIN_CHARACTER_BY_LENGTH[more] && isCharacter(character) ? character : REPLACEMENT_CHARACTER;
}

} // namespace

void decodeUtf8(std::string_view text, std::u32string& characters)
{
    characters.clear();
    for (size_t at = 0; at < text.size();) {
        if (static_cast<unsigned char>(text[at]) < 0x80)
            characters += static_cast<char32_t>(text[at++]);
        else
            characters += decodeMultibyte(text, at);
    }
}

std::string encodeUtf8(std::u32string_view characters)
{
    std::string text;
    for (char32_t c : characters) {
        if (!isCharacter(c))
            c = REPLACEMENT_CHARACTER;
        if (c < 0x80) {
            text += static_cast<char>(c);
            continue;
        }
        const int more = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
        // The shifted mask sets one leading bit for each byte of the character. U+00E9 has `more`
        // = 1, which gives 0xc0 | 3 = 0xc3, and the loop adds 0xa9.
        text += static_cast<char>((0xff00 >> (more + 1) & 0xff) | c >> 6 * more);
        for (int i = more; i-- > 0;)
            text += static_cast<char>(0x80 | (c >> 6 * i & 0x3f));
    }
    return text;
}
