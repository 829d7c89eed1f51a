/*
 * Builds one of two variants of the card and fits it to the stage. `_islandPicture` exists only in
 * the level's variant and serves as the mark by which the other methods tell the two apart. The
 * layout has to be updated before `buttonsCenter` is asked, because that result depends on the
 * card's position and scale.
 */
#include "view/bars/SettingsCard.h"

#include "managers/LangManager.h"
#include "model/LevelsModel.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"

#include <algorithm>

SettingsCard::SettingsCard()
{
    LayoutParts(*this, "SettingsCardMap")
        .frame("support", "panels/panelBack", LayoutManager::askRectangle("SettingsCard.support.grid"))
        ->setTouchable(false);
}

SettingsCard::SettingsCard(Button::Action resume)
{
    const LayoutParts parts(*this, "SettingsCard");
    _islandPicture = parts.image("island", "pauseIsland");
    parts.frame("support", "panels/panelBack", LayoutManager::askRectangle("SettingsCard.support.grid"));
    parts.frame("imagesSupport");
    parts.mascot("guide", "mascotSleep", LevelsModel::SELECTED_MAP);
    // Runs before the text and the button are added, so that the resume button still receives
    // touches.
    for (const Ref<DisplayObject>& picture : children())
        picture->setTouchable(false);
    _txtPaused = parts.text("txtPaused", "");
    _resumeButton = parts.button("resumeButton", "panels/resumeButton", " ", std::move(resume));
}

std::string SettingsCard::layoutKey() const
{
    return _islandPicture ? LayoutManager::keyForOrientation("SettingsCard") : "SettingsCardMap";
}

void SettingsCard::updateTexts()
{
    if (!_islandPicture)
        return;
    const LangManager& texts = LangManager::current();
    _txtPaused->setText(texts.getLang("alert_paused_title"));
    _resumeButton->setLabel(texts.getLang("button_resume"));
}

void SettingsCard::updateLayout(const Rect& stage)
{
    constexpr double CORNERS_HEIGHT = 104; // left free for the buttons and links in the lower corners of the stage
    LayoutManager::positionChildren(*this, layoutKey());
    if (_islandPicture)
        _islandPicture->setVisible(AlignUtil::isLandscape());
    const Rect size = LayoutManager::askRectangle(layoutKey() + ".whole");
    const double freeHeight = stage.height - CORNERS_HEIGHT;
    // Never enlarges the card. With a stage height of 768, 664 are free, so a card of 700 shrinks
    // to about 0.95, if the width allows it.
    const double scale = std::min({1.0, stage.width / size.width, freeHeight / size.height});
    const double width = size.width * scale, height = size.height * scale;
    setScale(scale);
    // The smaller y wins. At a stage height of 768, a card 400 high is centered at 184, below the
    // limit of 264, but one 664 high moves from 52 up to 0.
    setPosition(stage.x + (stage.width - width) / 2,
                stage.y + std::min((stage.height - height) / 2, freeHeight - height));
}

Point SettingsCard::buttonsCenter() const
{
    return matrix() * LayoutManager::askPoint(layoutKey() + ".buttons");
}
