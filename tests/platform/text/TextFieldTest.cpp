/*
 * Checks the layout and the drawing of text fields. The tests add fields with addTextField; those
 * about layout ask the field for its size, while those about drawing call show() and read the
 * pixels in `shown` through inkBounds() or colorAt(). The result of show() tells whether something
 * was drawn, so some tests also use it to find out when drawing has come to rest.
 */
#include "base/Missing.h"
#include "base/Static.h"
#include "display/Container.h"
#include "platform/text/TextTest.h"

namespace {

TEST_F(TextTest, aligns_the_text_within_its_box)
{
    const Ref<TextField> field = addTextField(64, 64, "H", 20);
    EXPECT_TRUE(show());
    const Rect middle = inkBounds();
    EXPECT_NEAR(middle.center().x, 32, 1);
    EXPECT_NEAR(middle.center().y, 32, 1) << "capitals must be centred, although other letters extend below the line";
    // The letter is expected to be 0.705 of the font size high, here 14.1 units; the tolerance
    // leaves room for whole pixel rows.
    EXPECT_NEAR(middle.height, 20 * 0.705, 2);

    field->setAlign(TextField::Align::LEFT);
    field->setVerticalAlign(TextField::VerticalAlign::BOTTOM);
    show();
    EXPECT_LT(inkBounds().x, 4);
    EXPECT_GT(inkBounds().y, middle.y + 10);
}

TEST_F(TextTest, shrinks_a_text_until_it_fits)
{
    struct Case {
        const char* text;
        double width, height;
        bool wraps;
        size_t lines;
    };
    // The same sentence appears with and without wrapping: it takes three lines in the first case
    // and must shrink until it fits in one in the other.
    for (const Case& c :
         {Case{"Short", 200, 40, true, 1}, Case{"Quite a few words for one line", 120, 60, true, 3},
          Case{"Donaudampfschifffahrtsgesellschaft ahoi", 150, 100, true, 2},
          Case{"Quite a few words for one line", 120, 60, false, 1}, Case{"a\nb\nc", 100, 50, true, 3}}) {
        const Ref<TextField> field = addTextField(c.width, c.height, c.text, 30);
        field->setWrapsLines(c.wraps);
        const Rect text = field->textBounds();
        EXPECT_LE(text.width, c.width + 0.01) << c.text;
        // The text may be higher than the box by a fifth of its font size, so a fitted size of 20
        // allows 4 units.
        EXPECT_LE(text.height, c.height + 0.2 * field->fittedFontSize() + 0.01) << c.text;
        // The height divided by the height of one line gives the number of lines, so this checks
        // where the text was wrapped.
        EXPECT_NEAR(text.height, c.lines * TextLayout::LINE_HEIGHT * field->fittedFontSize(), 0.01) << c.text;
        // Without a lower limit, a text that was shrunk to almost nothing could pass the checks of
        // its bounds.
        EXPECT_GT(field->fittedFontSize(), 5) << c.text;
    }
    EXPECT_EQ(addTextField(200, 40, "Short", 30)->fittedFontSize(), 30);
}

TEST_F(TextTest, avoids_a_last_line_with_a_single_short_word)
{
    const Ref<TextField> line = addTextField(1000, 40, "You can update now or later. It's", 20);
    // The box has room for the words up to "It's" and one unit more, so "free." would stand alone
    // on the second line if the first were filled as far as possible.
    const double width = line->textBounds().width + 1;
    const Ref<TextField> field = addTextField(width, 60, "You can update now or later. It's free.", 20);
    // More words than "free." must have moved down, which leaves both lines clearly shorter than
    // the box, but there must still be two lines.
    EXPECT_LT(field->textBounds().width, 0.7 * width);
    EXPECT_NEAR(field->textBounds().height, 2 * 20 * TextLayout::LINE_HEIGHT, 0.01);

    field->setText("You can update now or later. It's\nfree.");
    EXPECT_GT(field->textBounds().width, 0.9 * width) << "a line break within the text must stay where it is";
}

TEST_F(TextTest, reports_a_text_in_a_box_without_a_size)
{
    const ProgramRun run;
    addTextField(90, 40, "", 20)->setText("120");
    const Ref<TextField> growing = addTextField(0, 0, "", 20);
    // A box that grows with its text needs no size of its own, so 0 by 0 is not reported here.
    growing->setAutoSize(TextField::AutoSize::BOTH);
    growing->setText("120");
    EXPECT_TRUE(Missing::all().empty());
    // This box keeps its height of 0, so the text has no room and is reported, with the text
    // itself in the entry.
    addTextField(90, 0, "", 20)->setText("+120");
    EXPECT_EQ(Missing::all(), std::set<std::string>{"room for the text +120"});
}

TEST_F(TextTest, autoSize_fits_the_box_to_the_text)
{
    const Ref<TextField> field = addTextField(100, 5, "several words that need lines", 20);
    field->setAutoSize(TextField::AutoSize::HEIGHT);
    EXPECT_EQ(field->width(), 100);
    EXPECT_EQ(field->height(), field->textBounds().height);
    // Dividing by the height of a line at size 20 gives the number of lines, which also shows that
    // the text was wrapped and not shrunk.
    const double lines = field->height() / (20 * TextLayout::LINE_HEIGHT);
    EXPECT_GE(lines, 3);

    field->setAutoSize(TextField::AutoSize::BOTH);
    // With both sizes free, nothing forces a line break, so the text returns to a single line.
    EXPECT_NEAR(field->height(), 20 * TextLayout::LINE_HEIGHT, 1e-4);
    const double width = field->width();
    EXPECT_GT(width, 200);
    field->setText("several words that need lines, and more");
    EXPECT_GT(field->width(), width);
}

TEST_F(TextTest, setWidth_changes_the_box_and_not_the_scale)
{
    const Ref<TextField> field = addTextField(100, 40, "text", 20);
    field->setScaleX(-2);
    EXPECT_EQ(field->width(), 200);
    // The scale of -2 stays, so the box itself must become 150 units wide to appear 300 wide.
    field->setWidth(300);
    EXPECT_EQ(field->width(), 300);
    EXPECT_EQ(field->scaleX(), -2) << "a mirrored text must stay mirrored";
    EXPECT_EQ(field->height(), 40);
    // A width that is not a number must be ignored, so that the last valid one remains.
    field->setWidth(std::nan(""));
    EXPECT_EQ(field->width(), 300);
}

TEST_F(TextTest, kerning_reduces_the_distance_between_letters)
{
    const Ref<TextField> field = addTextField(0, 0, "AVAVAV", 40);
    // The width of the box now follows the text, which makes it a measure for the distances
    // between the letters.
    field->setAutoSize(TextField::AutoSize::BOTH);
    const double kerned = field->width();
    field->setKerning(false);
    // Six letters form five pairs, so each pair must come closer by more than 1.6 units on
    // average.
    EXPECT_GT(field->width(), kerned + 8);
}

TEST_F(TextTest, draws_effects_below_the_letters)
{
    const Ref<TextField> field = addTextField(64, 64, "I", 40);
    show();
    // Measured before the effects are added, since the outline and the shadow would count as ink
    // too.
    const Rect letter = inkBounds();
    field->setEffects({TextEffect::outline(0xff0000, 4), TextEffect::shadow(10, 0, 0x0000ff, 1, 0)});
    show();
    const int y = static_cast<int>(letter.center().y), x = static_cast<int>(letter.center().x);
    EXPECT_EQ(colorAt(x, y), 0x000000u);
    // 2 pixels outside the letter lie within the outline of 4.
    EXPECT_EQ(colorAt(static_cast<int>(letter.x) - 2, y), 0xff0000u);
    // 6 pixels to the right are beyond the outline, but still within the shadow, which is moved by
    // 10.
    EXPECT_EQ(colorAt(static_cast<int>(letter.right()) + 6, y), 0x0000ffu);
    // On the left, the same distance shows the stage, because the shadow moves away from this
    // side.
    EXPECT_EQ(colorAt(static_cast<int>(letter.x) - 6, y), 0xffffffu);
}

TEST_F(TextTest, a_scaled_text_is_sharp_again_after_the_animation)
{
    const Ref<Container> panel = stage->addChild(make<Container>());
    const Ref<TextField> field = addTextField(40, 30, "ab", 20);
    panel->addChild(field);
    show();
    const Pixels still = shown;
    for (int frame = 1; frame <= 60; ++frame) {
        clock.advance(1 / 60.0);
        stage->send(FrameEvent::FRAME);
        // The scale rises from 1.01 to 1.3 at frame 30 and is exactly 1 again at frame 60, so the
        // last picture can be compared with the first.
        panel->setScale(1 + 0.01 * (30 - std::abs(30 - frame)));
        show();
    }
    // Some frames without a change give the text time to be drawn sharply again.
    for (int frame = 0; frame < 10; ++frame) {
        clock.advance(1 / 60.0);
        stage->send(FrameEvent::FRAME);
        show();
    }
    EXPECT_EQ(shown.rgba, still.rgba);
    EXPECT_FALSE(show()) << "an unchanged text must not be drawn again";
}

/// Otherwise the first frame of a new panel would take too long.
TEST_F(TextTest, draws_many_new_letters_over_several_frames)
{
    const Ref<TextField> seen = addTextField(64, 64, "I", 40);
    show();
    const auto writeMuch = [this](double size) {
        // Each line has another font size, so none can use the letters of the line before. The x
        // of 64 keeps them off the pixel that is checked below.
        for (int line = 0; line < 10; ++line)
            addTextField(600, 60, "ABCDEFGHIJKLM", size + line)->setX(64);
    };
    writeMuch(40);
    // The visible letter needs a new size just when many others are waiting to be drawn.
    seen->setSize(50);
    int frames = 0;
    // The limit of 100 ends the loop if drawing never comes to rest.
    for (; show() && frames < 100; ++frames)
        EXPECT_EQ(colorAt(32, 32), 0x000000u) << "text that was visible before must stay visible";
    EXPECT_GT(frames, 3);
    EXPECT_LT(frames, 30);

    writeMuch(60);
    painter.forceRedraw();
    show();
    EXPECT_FALSE(show()) << "`forceRedraw` must draw all letters at once";
}

TEST_F(TextTest, texts_are_correct_after_the_glyph_atlas_was_full)
{
    const Ref<TextField> field = addTextField(64, 64, "ag", 30);
    show();
    const Pixels before = shown;
    const Ref<TextField> other = addTextField(64, 64, "", 30);
    // Otherwise the alphabet would be shrunk to fit the small box, and the growing sizes would not
    // fill the atlas.
    other->setShrinksToFit(false);
    // 70 sizes of 26 letters are 1820 different glyphs.
    for (int size = 60; size < 200; size += 2) {
        other->setSize(size);
        other->setText("ABCDEFGHIJKLMNOPQRSTUVWXYZ");
        show();
    }
    EXPECT_LE(fonts.atlas().pageCount(), GlyphAtlas::MAX_PAGES);
    other->removeFromParent();
    show();
    EXPECT_EQ(shown.rgba, before.rgba);
    ASSERT_TRUE(window->renewContext());
    painter.forceRedraw();
    show();
    EXPECT_EQ(shown.rgba, before.rgba) << "after the graphics context was lost";
    // Removing the letters and setting them again makes the field ask for its glyphs anew.
    field->setText("");
    show();
    field->setText("ag");
    show();
    EXPECT_EQ(shown.rgba, before.rgba) << "after the letters were drawn on another page of the glyph atlas";
}

} // namespace
