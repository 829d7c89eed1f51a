/*
 * Fills one page with text fields that differ in font effects, language, size, alignment and fit,
 * and adds a field to type in. write() creates and places the plain fields, and box() builds on it
 * with a fixed font and a border. Both return the field, so that callers can add effects or
 * alignment to it.
 */
#include "Sample.h"
#include "display/Quad.h"
#include "text/TextInput.h"

namespace {

constexpr Color DARK_TEXT = 0x4B2147, LIGHT_TEXT = 0xFFF8E6;

/// Shows text styles, alignments, texts that are scaled to fit a box, and an input field.
struct Texts : Sample {
    Texts()
    {
        write({20, 10, 440, 70}, "Play", "Kelmara Display", 60, LIGHT_TEXT)
            ->setEffects({TextEffect::outline(0x1D6433, 5)});
        write({20, 80, 440, 60}, "Level 24", "Kelmara Display", 50, LIGHT_TEXT)
            ->setEffects({TextEffect::outline(0x86222F, 4), TextEffect::shadow(4, 0.8, 0x241442, 0.5, 4)});
        write({20, 145, 440, 50}, "1,280", "Kelmara Display", 40, DARK_TEXT)
            ->setEffects({TextEffect::glow(0xFFE07A, 1, 8, 2)});
        const char* languages[] = {"Find the golden pair",     "Finde das goldene Paar", "Βρες το χρυσό ζευγάρι",
                                   "Altın çifti bul: ğüşıİöç", "Encontra o par dourado", "Hitta det gyllene paret"};
        // 205.0 has to be a double: inside the braces of a Rect, a computed int would be a
        // narrowing conversion, which does not compile. The sizes below convert y for the same
        // reason.
        for (int i = 0; i < 6; ++i)
            write({20, 205.0 + i * 34, 440, 34}, languages[i], "Kelmara Text", 26, DARK_TEXT);

        const char* story = "Kel the kingfisher has flown off his tile and leads you from island to island.";
        box({490, 20, 210, 130}, story)->setAlign(TextField::Align::LEFT);
        box({720, 20, 210, 130}, story)->setAlign(TextField::Align::RIGHT);
        // The same story as above in a box less than half as high, so it fits only when shrunk.
        box({490, 170, 210, 60}, story);
        // A single long word that may not wrap has to shrink to the width of its box.
        box({720, 170, 210, 60}, "Geschwindigkeitsbegrenzung")->setWrapsLines(false);
        label("shrunk to fit their boxes", 710, 235);
        const Ref<TextField> top = box({490, 280, 210, 110}, "top, underlined");
        top->setVerticalAlign(TextField::VerticalAlign::TOP);
        top->setUnderlined(true);
        const Ref<TextField> bottom = box({720, 280, 210, 110}, "bottom, slanted");
        bottom->setVerticalAlign(TextField::VerticalAlign::BOTTOM);
        bottom->setItalic(true);

        // y grows by the old size before the size changes, so each line leaves room for itself:
        // sizes 12, 19, 26, 33 and 40 stand at y = 430, 450, 477, 511 and 552. Swapping the two
        // steps would change the spacing.
        for (int size = 12, y = 430; size <= 40; y += size + 8, size += 7)
            write({20, double(y), 440, size * 1.3}, "AV Wave, size " + std::to_string(size), "Kelmara Text", size,
                  DARK_TEXT);

        // Added before the input so that it lies behind it. It is 20 wider, which leaves a margin
        // of 10 on both sides of the text.
        addChild(make<Quad>(440, 56, 0xFFFFFF))->setPosition(490, 430);
        const Ref<TextInput> input = addChild(make<TextInput>(420, 56));
        input->setPosition(500, 430);
        input->setFont("Kelmara Text");
        input->setSize(26);
        input->setColor(DARK_TEXT);
        input->placeholder().setText("Write here");
        label("a line to write in", 710, 495);
    }

private:
    Ref<TextField> write(const Rect& place, std::string text, const char* font, double size, Color color)
    {
        const Ref<TextField> field = addChild(make<TextField>(place.width, place.height, std::move(text)));
        field->setPosition(place.x, place.y);
        field->setFont(font);
        field->setSize(size);
        field->setColor(color);
        return field;
    }
    // The border makes the limits of the box visible, so that alignment and shrinking can be
    // judged.
    Ref<TextField> box(const Rect& place, std::string text)
    {
        const Ref<TextField> field = write(place, std::move(text), "Kelmara Text", 24, DARK_TEXT);
        field->setBorder(true);
        return field;
    }
};

const Sample::Page page("texts", "Texts", make<Texts>);

} // namespace
