/*
 * Fills a sign that ignores touches with a translated announcement and a release date, and writes
 * both texts again when the language changes.
 */
#include "view/map/MoreLevels.h"

#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "services/Context.h"
#include "ui/LayoutParts.h"

MoreLevels::MoreLevels()
{
    name = "moreLevels";
    setTouchable(false);
    const LayoutParts parts(*this, "MoreLevels");
    parts.image("bg", "moreLevelsBg");
    _txtMoreLevels = parts.text("label", "");
    _txtReleaseDate = parts.text("date", "");
    showTexts();
    listen(Context::dispatcher(), UserEvent::LOCALE_CHANGE, &MoreLevels::showTexts);
}

void MoreLevels::showTexts()
{
    const LangManager& texts = LangManager::current();
    _txtMoreLevels->setText(texts.getLang("more_level_coming_soon"));
    // The configured date is shown exactly as written; only the replacement for an empty one is
    // translated.
    const std::string date = Context::config()["LEVELS_BATCHING"]["releaseDate"].text();
    _txtReleaseDate->setText(date.empty() ? texts.getLang("more_level_soon") : date);
}
