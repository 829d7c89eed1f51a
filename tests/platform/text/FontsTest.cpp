/*
 * Checks which font supplies a letter, in what order letters appear, how font tables and damaged
 * files are handled, and how a bitmap font is drawn. `shapeText` stops at the letters that a font
 * yields, while `visibleText` goes on through TextLayout and returns the wrapped lines as text.
 * Some tests write files below `build/` and remove them at the end, and the check of the game's
 * own texts needs the built content.
 */
#include "ShippedTables.h"
#include "base/Missing.h"
#include "base/Static.h"
#include "platform/text/TextTest.h"
#include "text/FontFace.h"
#include "text/TextLayout.h"
#include "text/Utf8.h"

#include <fstream>

namespace {

std::vector<Letter> shapeText(Fonts& fonts, const char* font, std::u32string_view text)
{
    std::vector<Letter> letters;
    fonts.find(font)->appendLetters(text, true, letters);
    return letters;
}

TEST_F(TextTest, uses_the_first_font_that_contains_the_character)
{
    const auto letters = shapeText(fonts, "Plain", U"aşЖ");
    ASSERT_EQ(letters.size(), 3u);
    EXPECT_NE(letters[0].face, letters[1].face);
    EXPECT_NE(letters[1].face, letters[2].face) << "the last letter must come from a font of the device";
    // Glyph 0 is what a font shows for a character it lacks.
    for (const Letter& letter : letters)
        EXPECT_GT(letter.glyph, 0u);
}

/// The visible characters from left to right, with a "|" after each line.
std::string visibleText(Fonts& fonts, const std::u32string& text, float width = TextLayout::UNLIMITED_WIDTH)
{
    TextLayout layout;
    layout.setText(*fonts.find("Plain"), encodeUtf8(text), true);
    layout.wrap(width, false);
    std::u32string all;
    for (const TextLayout::Line& line : layout.lines()) {
        for (size_t i = line.first; i < line.end; ++i)
            all += layout.letters()[i].character;
        all += '|';
    }
    return encodeUtf8(all);
}

TEST_F(TextTest, orders_hebrew_and_arabic_from_right_to_left)
{
    // The strings hold characters in memory order, which an editor may show differently. Numbers
    // keep their order and brackets are mirrored. A text with Latin letters runs from left to
    // right as a whole even if it starts with Hebrew, and only the Hebrew runs are reversed. With
    // a width of 1.5 each word gets its own line, and the lines stay in reading order.
    struct {
        const char32_t *text, *visibleText;
        float width = TextLayout::UNLIMITED_WIDTH;
    } const CASES[] = {
        {U"אב גד", U"דג בא|"},
        {U"אב-גד", U"דג-בא|"},
        {U"אב (גד)", U"(דג) בא|"},
        {U"אב גד הו", U"בא|דג|וה|", 1.5},
        {U"אב גד sent 5 gifts!", U"דג בא sent 5 gifts!|"},
        {U"To אב 25 גד:", U"To דג 25 בא:|"},
        {U"From אב…: Life", U"From …בא: Life|"},
        {U"אב ab גד", U"בא ab דג|"},
        {U"١٩٫٩٩", U"١٩٫٩٩|"},
        {U"۱۲۳٬۰۰۰", U"۱۲۳٬۰۰۰|"},
        {U"US$ ١٩٫٩٩", U"US$ ١٩٫٩٩|"},
        {U"19.90 ₪", U"19.90 ₪|"},
        {U"1,234.50 אב", U"בא 1,234.50|"},
    };
    for (const auto& [text, expected, width] : CASES)
        EXPECT_EQ(visibleText(fonts, text, width), encodeUtf8(expected));
}

TEST_F(TextTest, loads_font_families_from_a_table)
{
    const ProgramRun run;
    const std::string table = "build/fonts-test.json";
    const auto root = std::filesystem::absolute(FONTS_FOLDER + "baloo-2/files/baloo-2-latin-800-normal.woff").string();
    // The temporary stream is closed at the end of this statement, so `load` finds the whole
    // table.
    std::ofstream(table) << R"({"families": {"Display": [")" << root << R"("], "Broken": ["no.ttf"]},)"
                         << R"("names": {"Merge Pro Bold": "Display"}})";
    fonts.load(table);
    // Only the file that can't be opened is reported, not the family next to it.
    ASSERT_EQ(Missing::all().size(), 1u);
    EXPECT_NE(Missing::all().begin()->find("no.ttf"), std::string::npos);
    EXPECT_EQ(fonts.find("Merge Pro Bold"), fonts.find("Display"));
    // The line above would also hold if both names fell back to the same font, so the result must
    // differ from another family.
    EXPECT_NE(fonts.find("Merge Pro Bold"), fonts.find("Plain"));
    EXPECT_FALSE(shapeText(fonts, "unknown", U"a").empty())
        << "an unknown font must be replaced by a font of the device";
    fonts.load("build/missing.json");
    // The earlier entry stays, so the missing table raises the count from 1 to 2.
    EXPECT_EQ(Missing::all().size(), 2u);
    std::filesystem::remove(table);
}

/// The fonts of the device are only needed for names of players.
TEST_F(TextTest, the_fonts_of_the_game_contain_all_characters_of_its_texts)
{
    const std::string folder = "build/content/assets/fonts/";
    const Value families = readJson(folder + "fonts.json")["families"], locales = shippedTables()["LOCALES"];
    // With an empty list the loops below would check nothing and the test would pass.
    ASSERT_GT(families.size() * locales.size(), 0u) << "the content is not built";
    std::set<char32_t> characters;
    for (const Value& locale : locales.items())
        for (const auto& [key, text] : locale["keys"].members()) {
            std::u32string letters;
            decodeUtf8(text.view(), letters);
            characters.insert(letters.begin(), letters.end());
        }
    // Each family must cover the characters of all languages by itself, but any of its files may
    // supply a character.
    for (const auto& [name, files] : families.members()) {
        std::vector<std::unique_ptr<FontFace>> faces;
        for (const Value& file : files.items())
            faces.push_back(FontFace::open(folder + file.text()));
        // Control characters such as line breaks need no glyph.
        for (const char32_t character : characters)
            EXPECT_TRUE(character < ' ' ||
                        std::ranges::any_of(faces, [=](const auto& face) { return face->glyphIndex(character) > 0; }))
                << name << " lacks the character " << static_cast<uint32_t>(character);
    }
}

TEST_F(TextTest, reports_a_damaged_font_file)
{
    std::ifstream file(FONTS_FOLDER + "baloo-2/files/baloo-2-latin-800-normal.woff", std::ios::binary);
    const std::string whole((std::istreambuf_iterator<char>(file)), {});
    const std::string path = "build/damaged.woff";
    for (const size_t length : {0ul, 10ul, 100ul, whole.size() / 2}) {
        std::ofstream(path, std::ios::binary) << whole.substr(0, length);
        // The result is an error message, and an empty one means success.
        EXPECT_NE(fonts.addFamily("Damaged", {path}), "") << length;
    }
    std::filesystem::remove(path);
}

TEST_F(TextTest, draws_the_glyphs_of_a_bitmap_font)
{
    std::vector<uint8_t> green(16 * 16 * 4);
    // Bytes 1 and 3 of each pixel are green and alpha, so the picture is opaque green.
    for (size_t i = 0; i < green.size(); ++i)
        green[i] = i % 4 == 1 || i % 4 == 3 ? 255 : 0;
    const Ref<Texture> picture = Texture::fromPixels({16, 16, green});
    const char* description = R"(<font size="10" capHeight="10">
        <letter char="A" x="0" y="0" width="10" height="10" left="0" top="-10" advance="12"/>
        <letter char=" " advance="5"/><pair left="A" right="A" by="-2"/></font>)";
    EXPECT_EQ(fonts.addBitmapFont("Green", description, picture), "");
    const Ref<TextField> field = addTextField(64, 64, "AA", 20);
    field->setFont("Green");
    field->setColor(0xffffff);
    // Neither the white color nor the red outline may show: the pixel checked below stays green
    // and the ink gets no border.
    field->setEffects({TextEffect::outline(0xff0000, 4)});
    show();
    // Size 20 doubles the font's size of 10. The advances are 12 - 2 for the first letter, because
    // of the pair, and 12 for the second: 22 * 2 = 44.
    EXPECT_NEAR(field->textBounds().width, 44, 1e-4);
    EXPECT_EQ(colorAt(20, 32), 0x00ff00u);
    // Each letter is 20 pixels wide and the second starts 20 after the first, so the ink is 40
    // wide. The text is centered by its width of 44: (64 - 44) / 2 = 10, and (64 - 20) / 2 = 22
    // from the top.
    EXPECT_EQ(inkBounds(), (Rect{10, 22, 40, 20}));

    // The letter would reach from 9 to 19 in a picture that is 16 pixels wide.
    EXPECT_NE(
        fonts.addBitmapFont("Bad", R"(<font size="10"><letter char="A" x="9" width="10" height="1"/></font>)", picture),
        "");
    EXPECT_NE(fonts.addBitmapFont("Bad", "<font", picture), "");
    EXPECT_FALSE(fonts.hasBitmapFont("Bad"));
}

TEST(Utf8, decodes_all_characters_and_replaces_invalid_ones)
{
    // Reused for all calls: the empty text only passes if `decodeUtf8` replaces the earlier
    // content instead of appending to it.
    std::u32string characters;
    for (const std::u32string text : {U"aé€😀", U""}) {
        decodeUtf8(encodeUtf8(text), characters);
        EXPECT_EQ(characters, text);
    }
    // Covers a byte that UTF-8 never uses, incomplete sequences, an overlong form, a surrogate and
    // a value above U+10FFFF.
    for (const char* broken : {"\xff", "\xc3", "\xe2\x82", "\xc0\x80", "\xed\xa0\x80", "\xf4\x90\x80\x80"}) {
        // The "a" must survive, so an incomplete sequence may not swallow the character after it.
        // It is appended separately because a hex escape in the literal would take it as another
        // digit.
        decodeUtf8(std::string(broken) + "a", characters);
        EXPECT_EQ(characters.front(), U'\ufffd');
        EXPECT_EQ(characters.back(), U'a');
    }
}

} // namespace
