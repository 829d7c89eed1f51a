/*
 * Gives each character a level for its reading direction by sorting characters into kinds and then
 * settling the doubtful ones. Signs and ellipses first take the kind of what they touch, then
 * numbers after left-to-right letters join those letters. Spaces and punctuation come last,
 * because they look at settled neighbours. Each step reads the kinds that the one before has
 * written, so their order matters.
 */
#include "text/Direction.h"

#include <algorithm>

namespace {

enum class CharacterKind { LEFT, RIGHT, NUMBER, NEUTRAL };

bool isIn(char32_t c, char32_t first, char32_t last)
{
    return first <= c && c <= last;
}

bool isArabicNumber(char32_t c)
{
    return isIn(c, 0x660, 0x66c) || isIn(c, 0x6f0, 0x6f9);
}

CharacterKind findCharacterKind(char32_t c)
{
    constexpr char32_t LEFT_TO_RIGHT_MARK = 0x200e, RIGHT_TO_LEFT_MARK = 0x200f;
    if (Direction::isRightToLeft(c) || c == RIGHT_TO_LEFT_MARK)
        return CharacterKind::RIGHT;
    // Must come before the test for signs, because the digits 0 to 9 also lie below 'A' and would
    // become neutral.
    if (isIn(c, '0', '9') || isArabicNumber(c))
        return CharacterKind::NUMBER;
    const bool isSign = c < 'A' || isIn(c, '[', '`') || isIn(c, '{', 0xbf) || isIn(c, 0x2000, 0x2bff) ||
                        isIn(c, 0x3000, 0x303f) || isIn(c, 0xfe00, 0xfe0f) || isIn(c, 0x1f000, 0x1faff);
    return isSign && c != LEFT_TO_RIGHT_MARK ? CharacterKind::NEUTRAL : CharacterKind::LEFT;
}

/// Separators and currency signs belong to the number beside them: "1.234,56", "$5".
void joinSignsToNumbers(const std::u32string& text, std::vector<CharacterKind>& kinds)
{
    constexpr std::u32string_view NUMBER_SEPARATORS = U".,:/\u00a0\u202f", SIGNS = U"$€£¥₪₹%";
    // For the first character, i - 1 wraps around to a huge index, which the size check rejects.
    // Kinds change during the loop, so in "5%%" the second sign joins through the first.
    const auto isNumber = [&kinds](size_t at) { return at < kinds.size() && kinds[at] == CharacterKind::NUMBER; };
    for (size_t i = 0; i < text.size(); ++i)
        if ((NUMBER_SEPARATORS.find(text[i]) != NUMBER_SEPARATORS.npos && isNumber(i - 1) && isNumber(i + 1)) ||
            (SIGNS.find(text[i]) != SIGNS.npos && (isNumber(i - 1) || isNumber(i + 1))))
            kinds[i] = CharacterKind::NUMBER;
}

/// Neutral characters, such as spaces, get the direction of their neighbours if both have the same, otherwise the
/// direction of the whole text.
void resolveNeutralCharacters(std::vector<CharacterKind>& kinds, CharacterKind whole)
{
    // Positions outside the text, including first - 1 at its start, count as the whole text's
    // direction. Numbers count as right to left, since those after left-to-right letters are
    // already LEFT.
    const auto directionAt = [&](size_t at) {
        return at >= kinds.size()                 ? whole
               : kinds[at] == CharacterKind::LEFT ? CharacterKind::LEFT
                                                  : CharacterKind::RIGHT;
    };
    for (size_t first = 0, end; first < kinds.size(); first = end + 1) {
        for (end = first; end < kinds.size() && kinds[end] == CharacterKind::NEUTRAL;)
            ++end;
        const CharacterKind before = directionAt(first - 1), after = directionAt(end);
        std::fill(kinds.begin() + static_cast<ptrdiff_t>(first), kinds.begin() + static_cast<ptrdiff_t>(end),
                  before == after ? before : whole);
    }
}

void mirrorBracket(char32_t& character)
{
    // Partners stand side by side at an even and an odd index, so flipping the lowest bit swaps
    // them: "[" at 2 becomes "]" at 3.
    constexpr std::u32string_view BRACKETS = U"()[]{}<>«»";
    if (const size_t at = BRACKETS.find(character); at != BRACKETS.npos)
        character = BRACKETS[at ^ 1];
}

} // namespace

bool Direction::isRightToLeft(char32_t c)
{
    return (isIn(c, 0x590, 0x8ff) && !isArabicNumber(c)) || isIn(c, 0xfb1d, 0xfdff) || isIn(c, 0xfe70, 0xfefc);
}

std::vector<uint8_t> Direction::findDirectionLevels(std::u32string& text)
{
    if (std::ranges::none_of(text, isRightToLeft))
        return {};
    std::vector<CharacterKind> kinds(text.size());
    std::ranges::transform(text, kinds.begin(), findCharacterKind);
    // A single left-to-right letter is enough to make the whole text left to right.
    const CharacterKind whole =
        std::ranges::find(kinds, CharacterKind::LEFT) == kinds.end() ? CharacterKind::RIGHT : CharacterKind::LEFT;
    joinSignsToNumbers(text, kinds);
    // Otherwise an ellipsis after a Hebrew name that ends a left-to-right text would stand between
    // two directions and get level 0.
    for (size_t i = 1; i < text.size(); ++i)
        if (text[i] == U'…') // an ellipsis belongs to the word that it shortens
            kinds[i] = kinds[i - 1];
    CharacterKind last = whole;
    for (CharacterKind& kind : kinds)
        if (kind == CharacterKind::LEFT || kind == CharacterKind::RIGHT)
            last = kind;
        else if (kind == CharacterKind::NUMBER && last == CharacterKind::LEFT)
            kind = CharacterKind::LEFT;
    resolveNeutralCharacters(kinds, whole);

    // For example, two Hebrew letters, a space and "12" get the levels 1, 1, 1, 2, 2.
    std::vector<uint8_t> depths(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        depths[i] = kinds[i] == CharacterKind::RIGHT                                     ? 1
                    : kinds[i] == CharacterKind::NUMBER || whole == CharacterKind::RIGHT ? 2
                                                                                         : 0;
        if (depths[i] % 2 != 0)
            mirrorBracket(text[i]);
    }
    return depths;
}
