#include "view/map/MoreLevels.h"

#include "controller/Context.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "ui/Parts.h"

MoreLevels::MoreLevels()
{
    setTouchable(false);
    const Parts parts(*this, "MoreLevels");
    parts.image("bg", "moreLevelsBg");
    _label = parts.text("label", "");
    parts.text("date", Context::config()["LEVELS_BATCHING"]["releaseDate"].text());
    showLabel();
    listen(Context::dispatcher(), UserEvent::LOCALE_CHANGE, &MoreLevels::showLabel);
}

void MoreLevels::showLabel()
{
    _label->setText(LangManager::current().getLang("more_level_coming_soon"));
}
