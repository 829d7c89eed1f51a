#include "GameSample.h"
#include "ui/Group.h"
#include "ui/RadioGroup.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

namespace {

/// The same texts in two languages side by side; the buttons choose the second one.
struct Languages : GameSample {
    static constexpr const char* KEYS[] = {"Tap_key",
                                           "button_tryAgain",
                                           "button_look_for_items",
                                           "button_addLives",
                                           "alert_offline_title",
                                           "alert_offline_body",
                                           "alert_paused_title",
                                           "alert_updateApp_soft_body"};
    static constexpr const char* LOCALES[] = {"en", "es", "de", "fr", "nl", "it", "pt", "tr", "el", "sv", "nb"};

    void showContent() override
    {
        write("en", 40);
        _second = addChild(make<Container>());
        std::vector<Ref<Button>> buttons;
        const Ref<Group> row = addChild(make<Group>(Group::HORIZONTAL_LAYOUT, 8));
        for (const char* locale : LOCALES) {
            const Ref<Button> button =
                row->addChild(Button::createToggleButton(picture("panels/cancelButton"), picture("panels/okButton"), {},
                                                         locale, LayoutManager::askStyle("Styles.goButton")));
            button->setScale(0.24);
            buttons.push_back(button);
        }
        row->invalidate();
        row->setPosition(40, 570);
        _choice = std::make_unique<RadioGroup>(buttons, [this] { showSecond(); });
        _choice->setSelectedIndex(8);
    }

private:
    Ref<Container> _second;
    std::unique_ptr<RadioGroup> _choice;

    void showSecond()
    {
        _second->removeChildren();
        texts.setLocale(LOCALES[_choice->selectedIndex()]);
        for (const Ref<TextField>& field : write(texts.locale(), 500))
            _second->addChild(field);
    }
    std::vector<Ref<TextField>> write(const std::string& locale, double x)
    {
        texts.setLocale(locale);
        std::vector<Ref<TextField>> fields;
        TextStyle style = LayoutManager::askStyle("Styles.sentence");
        style.width = 420;
        style.height = 60;
        style.size = 24;
        for (const char* key : KEYS) {
            const Ref<TextField> field = addChild(DisplayUtil::createTextFieldFromStyle(style));
            field->setText(texts.getLang(key));
            field->setPosition(x, 20.0 + 66 * static_cast<double>(fields.size()));
            fields.push_back(field);
        }
        return fields;
    }
};

const Sample::Page page("languages", "The game's texts in two languages", make<Languages>, 1.2);

} // namespace
