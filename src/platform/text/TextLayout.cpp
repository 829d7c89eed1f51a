/*
 * Turns a text into letters and into lines, which are index ranges of these letters. `setText`
 * asks the font for the letters and notes where paragraphs end; `wrap` must follow to build the
 * lines, and can be repeated for other widths without the font. `fit` and `balanceLines` use this
 * to try out sizes and widths by binary search. Line breaks are found in reading order, so texts
 * with parts from right to left keep a copy in that order, while `_letters` is rearranged for
 * display.
 */
#include "text/TextLayout.h"

#include "text/Direction.h"
#include "text/Utf8.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double LENGTH_TOLERANCE = 1e-4;
constexpr double FONT_SIZE_STEP = 0.5;  // in stage units; avoids drawing glyphs of a new size whenever a text changes
constexpr float LINE_WIDTH_STEP = 0.1f; // relative to the font size; much less than a letter

bool isSpace(char32_t c)
{
    // U+2007 is left out because Unicode forbids a break at it. The no-break space U+00A0 is
    // missing for the same reason.
    return c == ' ' || c == 0x3000 || (c >= 0x2000 && c <= 0x200a && c != 0x2007);
}

/// Chinese and Japanese characters. Lines can break between any of them, except at punctuation.
bool isIdeograph(char32_t c)
{
    return (c >= 0x2e80 && c <= 0x9fff) || (c >= 0xf900 && c <= 0xfaff) || (c >= 0xff00 && c <= 0xff60) || c >= 0x20000;
}

bool canBreakBetween(char32_t left, char32_t right)
{
    if (isSpace(left))
        return true;
    const bool isHyphen = left == '-' || (left >= 0x2010 && left <= 0x2014);
    if (!isHyphen && !isIdeograph(left) && !isIdeograph(right))
        return false;
    constexpr std::u32string_view CLOSING_CHARACTERS =
        U" !,.:;?)]}%»”’、。，．・：；？！）」』】〉》ー々ぁぃぅぇぉっゃゅょァィゥェォッャュョ";
    constexpr std::u32string_view OPENING_CHARACTERS = U"([{«“‘（「『【〈《";
    // Keeps "-5" and "10-20" together, while "well-known" can break behind its hyphen.
    const bool isNumber = isHyphen && right >= '0' && right <= '9';
    return !isNumber && CLOSING_CHARACTERS.find(right) == CLOSING_CHARACTERS.npos &&
           OPENING_CHARACTERS.find(left) == OPENING_CHARACTERS.npos;
}

} // namespace

void TextLayout::setText(Font& font, std::string_view text, bool hasKerning)
{
    thread_local std::u32string characters;
    decodeUtf8(text, characters);
    std::replace(characters.begin(), characters.end(), U'\t', U' ');
    _letters.clear();
    _paragraphEnds.clear();
    _lettersInReadingOrder.clear();
    // The `<=` gives an empty text one empty paragraph, and "a\n" a second, empty one.
    for (size_t at = 0; at <= characters.size();) {
        const size_t end = std::min(characters.find_first_of(U"\n\r\u2028\u2029", at), characters.size());
        const size_t first = _letters.size();
        thread_local std::u32string paragraph;
        paragraph.assign(characters, at, end - at);
        const std::vector<uint8_t> depths = Direction::findDirectionLevels(paragraph);
        font.appendLetters(paragraph, hasKerning, _letters);
        for (size_t i = first; i < _letters.size(); ++i) {
            Letter& letter = _letters[i];
            if (!depths.empty())
                letter.directionLevel = depths[letter.textIndex];
            // The font counts from the start of the paragraph. The level has to be looked up
            // before the index is moved to the whole text.
            letter.textIndex += static_cast<uint32_t>(at);
        }
        _paragraphEnds.push_back(_letters.size());
        // "\r\n" is one line break; otherwise it would add an empty paragraph.
        const bool isPair = end + 1 < characters.size() && characters[end] == '\r' && characters[end + 1] == '\n';
        at = end + (isPair ? 2 : 1);
    }
    if (std::ranges::any_of(_letters, [](const Letter& letter) { return letter.directionLevel > 0; }))
        _lettersInReadingOrder = _letters;
}

void TextLayout::wrap(float width, bool breaksWords)
{
    _lines.clear();
    // An earlier call has reversed parts of its own lines, which would be wrong for new line
    // breaks.
    if (!_lettersInReadingOrder.empty())
        _letters = _lettersInReadingOrder;
    size_t first = 0;
    for (const size_t end : _paragraphEnds) {
        wrapParagraph(first, end, width, breaksWords);
        first = end;
    }
    if (!_lettersInReadingOrder.empty())
        for (const Line& line : _lines)
            toVisualOrder(line);
}

/// Reverses the order of all parts that are written from right to left, beginning with the innermost ones.
void TextLayout::toVisualOrder(const Line& line)
{
    const auto begin = _letters.begin() + static_cast<ptrdiff_t>(line.first);
    const auto end = _letters.begin() + static_cast<ptrdiff_t>(line.end);
    // Deeper parts are reversed twice and so keep their order: A B 1 2 with the levels 1 1 2 2
    // becomes A B 2 1, then 1 2 B A.
    for (const int depth : {2, 1}) {
        const auto isInside = [depth](const Letter& letter) { return letter.directionLevel >= depth; };
        for (auto first = std::find_if(begin, end, isInside); first != end;) {
            const auto last = std::find_if_not(first, end, isInside);
            std::reverse(first, last);
            first = std::find_if(last, end, isInside);
        }
    }
}

void TextLayout::wrapParagraph(size_t first, size_t end, float width, bool breaksWords)
{
    width += LENGTH_TOLERANCE;
    size_t lastBreak = first;
    float x = 0;
    for (size_t i = first; i < end; ++i) {
        const Letter& letter = _letters[i];
        if (i > first && canBreakBetween(_letters[i - 1].character, letter.character))
            lastBreak = i;
        // Spaces may stick out, since `addLine` cuts them off. `i > first` puts at least one
        // letter in each line, so the loop advances even if the width is tiny.
        const bool isTooLong = x + letter.advanceWidth > width && i > first && !isSpace(letter.character);
        if (isTooLong && (lastBreak > first || breaksWords)) {
            const size_t next = lastBreak > first ? lastBreak : i;
            addLine(first, next, false);
            // Goes back to the start of the new line, so the letters behind the break are measured
            // again. For "aa bbb" with advances of 1 and a width of 5, the last "b" is too long,
            // and `i` returns to 3.
            first = lastBreak = i = next;
            x = 0;
        }
        x += _letters[i].advanceWidth;
    }
    // Even an empty paragraph gets a line. `balanceLines` relies on this: equal counts mean that
    // no paragraph was broken.
    addLine(first, end, true);
}

/// Finds the smallest width that does not need more lines, by binary search.
void TextLayout::balanceLines()
{
    // Text with reversed parts is left alone, because restoring `best` would not restore the order
    // of the letters that belongs to it.
    if (_lines.size() == _paragraphEnds.size() || !_lettersInReadingOrder.empty())
        return;
    std::vector<Line> best = _lines;
    float fitting = width(), tooNarrow = fitting / 2;
    while (fitting - tooNarrow > LINE_WIDTH_STEP) {
        const float middle = (fitting + tooNarrow) / 2;
        wrap(middle, false);
        // The number of lines is not enough: a word longer than `middle` sticks out without adding
        // a line.
        const bool fits = _lines.size() == best.size() && width() <= middle + 2 * LENGTH_TOLERANCE;
        (fits ? fitting : tooNarrow) = middle;
        if (fits)
            best = _lines;
    }
    // The last width tried may have been too narrow, so its lines are replaced.
    _lines = std::move(best);
}

/// Adds a line without the spaces at its end. Only the last line of a paragraph keeps them.
void TextLayout::addLine(size_t first, size_t end, bool isLast)
{
    while (!isLast && end > first && isSpace(_letters[end - 1].character))
        --end;
    float width = 0;
    for (size_t i = first; i < end; ++i)
        width += _letters[i].advanceWidth;
    _lines.push_back({first, end, width});
}

float TextLayout::width() const
{
    float width = 0;
    for (const Line& line : _lines)
        width = std::max(width, line.width);
    return width;
}

bool TextLayout::fits(double size, double width, double height, bool wraps, double margin)
{
    // Converts to lengths relative to the font size: a width of 200 at size 20 with a margin of
    // 0.5 leaves 9.
    const double room = width / size - 2 * margin + LENGTH_TOLERANCE;
    wrap(wraps ? static_cast<float>(room) : UNLIMITED_WIDTH, false);
    // A single line needs no margin at the top and bottom, since a line is higher than its letters.
    const double needed = _lines.size() == 1 ? 1 : this->height() + 2 * margin;
    return this->width() <= room + LENGTH_TOLERANCE && needed <= height / size + LENGTH_TOLERANCE;
}

double TextLayout::fit(double size, double width, double height, bool wraps, double margin)
{
    if (fits(size, width, height, wraps, margin))
        return size;
    // Searches in whole steps of the size. A `size` of 20 has just failed, so step 40 is the upper
    // end. Step 1, a size of 0.5, is never tested and is returned even if the text does not fit.
    int fitting = 1, tooLarge = std::max(2, static_cast<int>(std::ceil(size / FONT_SIZE_STEP)));
    while (tooLarge - fitting > 1) {
        const int middle = (fitting + tooLarge) / 2;
        (fits(middle * FONT_SIZE_STEP, width, height, wraps, margin) ? fitting : tooLarge) = middle;
    }
    // Wraps once more, as the lines may come from a larger size that was tried last.
    fits(fitting * FONT_SIZE_STEP, width, height, wraps, margin);
    return fitting * FONT_SIZE_STEP;
}
