#include "view/map/MoreLevels.h"

#include "controller/Context.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "ui/Parts.h"

MoreLevels::MoreLevels()
{
    name = "moreLevels";
    setTouchable(false);
    const Parts parts(*this, "MoreLevels");
    parts.image("bg", "moreLevelsBg");
    _label = parts.text("label", "");
    const Ref<TextField> date = parts.text("date", Context::config()["LEVELS_BATCHING"]["releaseDate"].text());
    if (date->text().empty())
        _label->setHeight(date->bounds().bottom() - _label->y());
    showLabel();
    listen(Context::dispatcher(), UserEvent::LOCALE_CHANGE, &MoreLevels::showLabel);
}

void MoreLevels::showLabel()
{
    _label->setText(LangManager::current().getLang("more_level_coming_soon"));
}
