/*
 * Writes the same four texts in two columns, English on the left and a chosen language on the
 * right. A tap on a locale's name runs show(), which empties the right-hand container and has
 * write() fill it again through line(). The left column is written once and stays, because its
 * fields belong to the page itself.
 */
#include "GameSample.h"
#include "display/Quad.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

namespace {

// The right column begins one margin after the left one: 30 + 435 + 30 = 495.
constexpr double LEFT_COLUMN_X = 30, RIGHT_X = 495, COLUMN_WIDTH = 435;

/// Shows the game's texts in English and in a second language, which can be selected by a tap.
struct Languages : GameSample {
    void showContent() override
    {
        for (const double x : {LEFT_COLUMN_X, RIGHT_X})
            addChild(make<Quad>(COLUMN_WIDTH, 540, 0xFFFBF0))->setPosition(x, 20);
        write("en", LEFT_COLUMN_X);
        addChild(_other);
        const char* locales[] = {"el", "es", "de", "fr", "nl", "it", "pt", "tr", "sv", "nb"};
        for (int i = 0; i < 10; ++i) {
            const Ref<TextField> name = label(locales[i], 75 + i * 90, 580);
            // The locale is stored in the callback, as the loop's variables are gone when the tap
            // comes.
            DisplayUtil::addTouchAction(*name, {.onRelease = [this, locale = name->text()](Point) { show(locale); }});
        }
        show("el");
    }

private:
    Ref<Container> _other = make<Container>();

    void show(const std::string& locale)
    {
        // The loop ends only because dispose() takes the child out of its container.
        while (_other->childCount() > 0)
            _other->childAt(0)->dispose();
        write(locale, RIGHT_X);
    }
    void write(const std::string& locale, double x)
    {
        // This switches the shared texts and is not undone, so it must come before the lookups
        // below.
        texts.setLocale(locale);
        line("Styles.title", texts.getLang("panel_levelComplete_level", 24), x, 30, 80);
        line("Styles.sentence", texts.getLang("alert_awardCoin_body", 500), x, 125, 110);
        line("Styles.sentence", texts.getLang("helper_bomb_descr"), x, 250, 110);
        line("Styles.sentence", texts.getLang("alert_serverError_service"), x, 375, 170);
    }
    void line(const char* style, const std::string& text, double x, double y, double height)
    {
        // x also selects the parent. The exact comparison holds because the constant arrives here
        // unchanged.
        const Ref<TextField> field = (x == LEFT_COLUMN_X ? *this : *_other).addChild(make<TextField>(1, 1, text));
        LayoutManager::askStyle(style, Value::record({{"width", COLUMN_WIDTH - 40}, {"height", height}}))
            .applyTo(*field);
        field->setPosition(x + 20, y);
    }
};

const Sample::Page page("languages", "The game's texts in two languages", make<Languages>);

} // namespace
