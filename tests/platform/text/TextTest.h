/*
 * Common base for tests that draw text: it loads a font family, makes the stage white and offers
 * helpers to add a field and to measure what was drawn. inkBounds() reads `shown`, so it needs a
 * call of show() first.
 */
#pragma once

#include "platform/display/Canvas.h"
#include "text/Fonts.h"
#include "text/TextField.h"
#include "time/Clock.h"

/// Draws texts on a white stage, with one of the game's fonts.
class TextTest : public Canvas {
protected:
    // The path is relative, so the tests must run in the folder that contains node_modules.
    static inline const std::string FONTS_FOLDER = "node_modules/@fontsource/";

    Clock clock{Clock::Kind::HELD};
    Fonts fonts;

    TextTest()
    {
        const std::string nunitoPath = FONTS_FOLDER + "nunito/files/nunito-";
        // addFamily() returns an empty text on success, and a failed check prints what it returned
        // instead.
        EXPECT_EQ(
            fonts.addFamily("Plain", {nunitoPath + "latin-800-normal.woff", nunitoPath + "latin-ext-800-normal.woff"}),
            "");
        stage->setColor(0xffffff);
    }

    Ref<TextField> addTextField(double width, double height, const char* text, double size)
    {
        const Ref<TextField> field = stage->addChild(make<TextField>(width, height, text));
        field->setFont("Plain");
        field->setSize(size);
        return field;
    }

    /// The bounds of all pixels that are not white.
    Rect inkBounds() const
    {
        // If all pixels are white, the start values remain and the size becomes negative, so
        // callers need some ink.
        int left = shown.width, top = shown.height, right = 0, bottom = 0;
        for (int y = 0; y < shown.height; ++y)
            for (int x = 0; x < shown.width; ++x)
                if (colorAt(x, y) != 0xffffff) {
                    // The right and bottom edges are exclusive: ink in column 5 alone gives 5 to
                    // 6, a width of 1.
                    left = std::min(left, x), right = std::max(right, x + 1);
                    top = std::min(top, y), bottom = std::max(bottom, y + 1);
                }
        return {double(left), double(top), double(right - left), double(bottom - top)};
    }
};
