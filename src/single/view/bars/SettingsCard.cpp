#include "view/bars/SettingsCard.h"

#include "managers/LangManager.h"
#include "model/LevelsModel.h"
#include "ui/Parts.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"

#include <algorithm>

SettingsCard::SettingsCard()
{
    Parts(*this, "SettingsCardMap")
        .frame("support", "panels/panelBack", LayoutManager::askRectangle("SettingsCard.support.grid"))
        ->setTouchable(false);
}

SettingsCard::SettingsCard(Button::Action resume)
{
    const Parts parts(*this, "SettingsCard");
    _island = parts.image("island", "pauseIsland");
    parts.frame("support", "panels/panelBack", LayoutManager::askRectangle("SettingsCard.support.grid"));
    parts.frame("imagesSupport");
    parts.mascot("guide", "mascotSleep", LevelsModel::SELECTED_MAP);
    for (const Ref<DisplayObject>& picture : children())
        picture->setTouchable(false);
    _txtPaused = parts.text("txtPaused", "");
    _resumeButton = parts.button("resumeButton", "panels/resumeButton", " ", std::move(resume));
}

std::string SettingsCard::layout() const
{
    return _island ? LayoutManager::held("SettingsCard") : "SettingsCardMap";
}

void SettingsCard::showTexts()
{
    if (!_island)
        return;
    const LangManager& texts = LangManager::current();
    _txtPaused->setText(texts.getLang("alert_paused_title"));
    _resumeButton->setLabel(texts.getLang("button_resume"));
}

void SettingsCard::layOut(const Rect& stage)
{
    LayoutManager::arrange(*this, layout());
    if (_island)
        _island->setVisible(AlignUtil::isLandscape());
    const Rect size = LayoutManager::askRectangle(layout() + ".whole");
    const double scale = std::min({1.0, stage.width / size.width, stage.height / size.height});
    setScale(scale);
    setPosition(stage.x + (stage.width - size.width * scale) / 2, stage.y + (stage.height - size.height * scale) / 2);
}

Point SettingsCard::buttonsCenter() const
{
    return matrix() * LayoutManager::askPoint(layout() + ".buttons");
}
