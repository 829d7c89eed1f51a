#pragma once

#include "text/Font.h"

#include <limits>
#include <string>

/// Places the letters of a text and breaks it into lines. All lengths are parts of the font size, so that one placing
/// serves every size.
class TextLayout {
public:
    static constexpr float LINE_HEIGHT = 1.2f;
    static constexpr float ENDLESS = std::numeric_limits<float>::infinity();

    struct Line {
        size_t first, end; // letters
        float width;
    };

    void setText(Font& font, std::string_view text, bool hasKerning);

    /// A word that is longer than a line sticks out of it, or is broken where the line ends.
    void wrap(float width, bool breaksWords);
    /// Wraps the text at the largest size, up to the given one, at which it fits with a margin all round, and tells
    /// that size.
    double fit(double size, double width, double height, bool wraps, double margin = 0);
    /// Makes the lines of a wrapped text about equally long, so that the last one does not hold a single word.
    void even();

    const std::vector<Letter>& letters() const { return _letters; }
    const std::vector<Line>& lines() const { return _lines; }
    float width() const;
    float height() const { return static_cast<float>(_lines.size()) * LINE_HEIGHT; }

private:
    std::vector<Letter> _letters;    // in each line in the order in which they are seen
    std::vector<Letter> _asRead;     // the same, where that differs
    std::vector<size_t> _paragraphs; // where each one ends
    std::vector<Line> _lines;

    void wrapParagraph(size_t first, size_t end, float width, bool breaksWords);
    void orderAsSeen(const Line& line);
    void addLine(size_t first, size_t end, bool isLast);
    bool fits(double size, double width, double height, bool wraps, double margin);
};
