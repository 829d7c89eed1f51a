#include "view/map/MapLevelsHighlighting.h"

#include "controller/Context.h"
#include "managers/LangManager.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "view/components/TutorialMessage.h"
#include "view/components/TutorialScreen.h"

namespace {

constexpr double FADE = 0.3, DARKNESS = 0.5;
constexpr int TAPS = 2;
constexpr double TALLER = 10, HIGHER = 2;

} // namespace

MapLevelsHighlighting::MapLevelsHighlighting(const std::vector<IMapControl*>& mapControls,
                                             std::function<void()> removeCall)
{
    const Value config = Context::config(), alpha = config["LOOK_FOR_ITEM_HIGHLIGHT_ALPHA"],
                taps = config["LOOK_FOR_ITEM_HIGHLIGHT_CLICKS_CLOSE"];
    _tapsLeft = taps ? static_cast<int>(taps.whole()) : TAPS;
    const Ref<TutorialScreen> screen = addChild(make<TutorialScreen>(alpha ? alpha.number() : DARKNESS));
    std::optional<Rect> all;
    for (IMapControl* node : mapControls) {
        _mapControls.emplace_back(node);
        node->setHighlighting(true);
        for (BubbleVO bubble : node->asTutorialBubble()) {
            bubble.place.y -= HIGHER;
            bubble.place.height += TALLER;
            screen->cutOut(bubble);
            screen->bubbles.push_back(bubble);
            all = all ? unite(*all, bubble.place) : bubble.place;
        }
    }
    const char* text = mapControls.front()->isPoi() ? "panel_lookfor_items_poi" : "panel_lookfor_items_level";
    const Ref<TutorialMessage> message = addChild(make<TutorialMessage>(LangManager::current().getLang(text)));
    message->setTouchable(false);
    AlignUtil::placeAround(all.value_or(AlignUtil::stageRect()), message.get(), {10, 10});
    tweenFrom(*this, FADE, {.alpha = 0});
    DisplayUtil::addTouchAction(*screen, {.onPress = [this, removeCall = std::move(removeCall)](Point) {
        if (--_tapsLeft <= 0)
            removeCall();
    }});
}

void MapLevelsHighlighting::dispose()
{
    for (const Weak<IMapControl>& node : _mapControls)
        if (node)
            node->setHighlighting(false);
    Container::dispose();
}
