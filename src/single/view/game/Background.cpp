/*
 * Picks the picture behind the board when an attempt starts, and fits it to the stage then and
 * after a resize. The mode decides first, then a live event with a picture of its own, then the
 * table of levels. Until the first start there is no picture, and resizing or `setLikeBg` does
 * nothing.
 */
#include "view/game/Background.h"

#include "events/ScreenEvent.h"
#include "managers/AssetsManager.h"
#include "model/LiveOpsModel.h"
#include "model/vos/LevelVO.h"
#include "services/DataReaders.h"
#include "utils/AlignUtil.h"
#include "utils/Fields.h"

#include <algorithm>

static const DataReaders::TuningReader tuningReader{Background::readTuning};

void Background::readTuning(const Value& data)
{
    BACKGROUNDS = fromValue<std::vector<int>>(data["BACKGROUNDS"]);
}

Background::Background(EventSender& dispatcher)
{
    listen(dispatcher, GameEvent::START_GAME, &Background::onStartGame);
    listen(dispatcher, ScreenEvent::RESIZE, &Background::onResize);
}

std::string Background::getBackgroundForLevel(int level, const std::string& mode)
{
    if (mode == LevelVO::POI_LEVEL)
        return "backPoi";
    if (const LiveOpVO* event = LiveOpsModel::current().currentOpVO())
        if (const std::string picture = LiveOpsPictures::boardBackground(*event); !picture.empty())
            return picture;
    // The table has to be in ascending order for this search. With {10, 20, 30}, level 10 gives
    // "back1" and level 11 "back2"; level 31 is beyond the table and gets "back1" again.
    const auto last = std::ranges::lower_bound(*BACKGROUNDS, level);
    return "back" + std::to_string(last == BACKGROUNDS->end() ? 1 : last - BACKGROUNDS->begin() + 1);
}

void Background::onStartGame(const GameEvent::AttemptStart& event)
{
    const Ref<Texture> texture = AssetsManager::current().getTexture(getBackgroundForLevel(event.level, event.mode));
    if (_picture)
        _picture->setTexture(texture);
    else
        _picture = addChild(make<Image>(texture));
    onResize();
}

void Background::onResize()
{
    if (_picture)
        AlignUtil::fit(AlignUtil::stageRect(), _picture.get(), {.shrinkOnly = false, .invertFit = true});
}

void Background::setLikeBg(DisplayObject& view) const
{
    if (!_picture)
        return;
    view.setPosition(_picture->position());
    view.setScale(_picture->scaleX());
}
