#pragma once

#include "text/Font.h"

#include <limits>
#include <string>

/// Calculates the positions of a text's letters and its line breaks. Lengths are relative to the font size, so that the
/// positions are valid for every size.
class TextLayout {
public:
    static constexpr float LINE_HEIGHT = 1.2f;
    static constexpr float UNLIMITED_WIDTH = std::numeric_limits<float>::infinity();

    struct Line {
        size_t first, end; // indices of `letters()`; `end` is behind the last one
        float width;
    };

    void setText(Font& font, std::string_view text, bool hasKerning);

    /// Breaks the text into lines of at most this width. A longer word exceeds the line, unless `breaksWords` is true.
    void wrap(float width, bool breaksWords);
    /// Wraps the text and returns the largest font size, up to `size`, at which it fits into the rectangle. `margin` is
    /// kept free on all sides, relative to the font size.
    double fit(double size, double width, double height, bool wraps, double margin = 0);
    /// Makes the lines of a wrapped text about equally long, which avoids a single word in the last line.
    void balanceLines();

    const std::vector<Letter>& letters() const { return _letters; }
    const std::vector<Line>& lines() const { return _lines; }
    float width() const;
    float height() const { return static_cast<float>(_lines.size()) * LINE_HEIGHT; }

private:
    std::vector<Letter> _letters;               // from left to right within each line
    std::vector<Letter> _lettersInReadingOrder; // empty if the whole text is read from left to right
    std::vector<size_t> _paragraphEnds;         // index behind the last letter of each paragraph
    std::vector<Line> _lines;

    void wrapParagraph(size_t first, size_t end, float width, bool breaksWords);
    void toVisualOrder(const Line& line);
    void addLine(size_t first, size_t end, bool isLast);
    bool fits(double size, double width, double height, bool wraps, double margin);
};
