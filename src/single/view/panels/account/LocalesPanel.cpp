/*
 * Shows a row for each supported language and stores the chosen one in the user model when the
 * player confirms. The rows' buttons share a radio group, whose callback shows the title and the
 * button label in the selected language before anything is stored. Opened from the start screen,
 * the panel also hides its close button, darkens the background and runs the caller's callback
 * after the choice.
 */
#include "view/panels/account/LocalesPanel.h"

#include "controller/SetupMap.h"
#include "managers/LangManager.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "services/FunnelController.h"
#include "services/StatsController.h"
#include "ui/LayoutParts.h"

#include <sstream>

static const EventsMap::Route<LocalesPanel> route{OpenPanelEvent::LOCALES_PANEL,
                                                  {{"settings"}, {"start", {.fromStartScreen = true}}}};

static constexpr double START_SCREEN_BACKGROUND_ALPHA = 0.85; // hides everything else before the first level

void LocalesPanel::createChildren()
{
    const LangManager& texts = LangManager::current();
    createCommonChildren("LocalesPanel", texts.getLang("panel_locales_title"));
    const LayoutParts parts(*this, "LocalesPanel");
    parts.frame("imagesSupport");
    createLocaleItems();
    _selectButton =
        parts.button("selectButton", "panels/okButton", texts.getLang("button_select"), [this] { onSelect(); });
    announceContentReady();
    if (!initObj.as<LocalesInit>().fromStartScreen)
        return;
    closeButton->setVisible(false); // the player has to choose a language
    PopUpManager::current().setBackgroundScreenAlpha(START_SCREEN_BACKGROUND_ALPHA);
}

// The translated names come as one comma-separated text and are matched to the codes by position
// alone: the third name belongs to "de". A new language needs its code and its name at the same
// place. If there are fewer names than codes, the last rows get an empty name.
void LocalesPanel::createLocaleItems()
{
    const Ref<Group> group = LayoutParts(*this, "LocalesPanel").grid("localesGroup");
    const LangManager& texts = LangManager::current();
    std::istringstream names(texts.getLang("panel_locales"));
    for (size_t i = 0; i < SUPPORTED_LOCALES->size(); ++i) {
        const std::string& locale = (*SUPPORTED_LOCALES)[i];
        std::string name;
        std::getline(names, name, ',');
        _localeItems.push_back(group->addChild(make<LocaleItem>(locale, name)));
        // Row and button are added in the same step, so an index in the radio group is also an
        // index in `_localeItems`.
        _localesRadio.addButton(_localeItems.back()->selectedButton());
        if (locale == texts.locale())
            _localesRadio.setSelectedIndex(static_cast<int>(i));
    }
}

/// Shows the panel's texts in the chosen language.
void LocalesPanel::updateTexts()
{
    const int chosen = _localesRadio.selectedIndex();
    // The current language is selected while the rows are created, which is before the select
    // button exists. A callback at that time has nothing to update yet.
    if (!_selectButton || chosen < 0)
        return;
    const std::string& locale = _localeItems[static_cast<size_t>(chosen)]->locale();
    const LangManager& texts = LangManager::current();
    txtTitle->setText(texts.getTextForLocale(locale, "panel_locales_title"));
    _selectButton->setLabel(texts.getTextForLocale(locale, "button_select"));
}

void LocalesPanel::onSelect()
{
    close();
    if (const int chosen = _localesRadio.selectedIndex(); chosen >= 0)
        UserModel::current().setLocale(_localeItems[static_cast<size_t>(chosen)]->locale());
    const auto init = initObj.as<LocalesInit>();
    if (!init.fromStartScreen)
        return;
    // Runs after the locale has been set, so the callback can already rely on the new language.
    if (init.callback)
        init.callback();
    if (!SetupMap::FIRST_RUN || !Context::isRegisteredGuest())
        return;
    FunnelController::funnel(FunnelController::FUNNEL_SELECTED_LOCALE);
    const UserModel& user = UserModel::current();
    StatsController::current().newUserStat(user.coins(), user.cash());
}

void LocalesPanel::dispose()
{
    // The group's callback uses this panel, so the group goes first.
    _localesRadio.dispose();
    Panel::dispose();
}
