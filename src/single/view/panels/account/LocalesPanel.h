#pragma once

#include "base/Static.h"
#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"
#include "ui/RadioGroup.h"
#include "view/panels/account/LocaleItem.h"

#include <string>
#include <vector>

/// Lets the player choose a language, from the settings or before the first level.
class LocalesPanel : public Panel {
public:
    using Init = LocalesInit;

    /// The codes of the languages, in the order in which the panel shows them.
    inline static Static<std::vector<std::string>> SUPPORTED_LOCALES{
        {"en", "es", "de", "fr", "nl", "it", "pt", "tr", "el", "sv", "nb"}};

    void createChildren() override;
    void dispose() override;

private:
    std::vector<Ref<LocaleItem>> _localeItems;
    RadioGroup _localesRadio{{}, [this] { updateTexts(); }};
    Ref<Button> _selectButton;

    void createLocaleItems();
    void updateTexts();
    void onSelect();
};
