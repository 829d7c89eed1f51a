/*
 * Darkens the screen, lights the areas of the given nodes and lays a message beside them. The
 * constructor first collects the areas, then places the message, and only then decides which nodes
 * stay lit, because that depends on where the message ended up. Presses on the dark screen count
 * down to the callback that closes it, and disposal takes the highlighting flag back from the
 * nodes that received it.
 */
#include "view/map/MapLevelsHighlighting.h"

#include "managers/LangManager.h"
#include "services/Context.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "view/components/TutorialMessage.h"
#include "view/components/TutorialScreen.h"

#include <algorithm>
#include <limits>
#include <numeric>

namespace {

constexpr double OVERLAY_FADE_TIME = 0.3, OVERLAY_ALPHA = 0.5;
constexpr int TAPS_TO_CLOSE = 2;
constexpr double HIGHLIGHT_EXTRA_HEIGHT = 10, HIGHLIGHT_TOP_MARGIN = 2;

/// Puts the message beside all lit areas together. If it would cover a part of them there, it goes beside a single area
/// or into a corner of the display stage.
void placeMessageBeside(const std::vector<Rect>& lit, DisplayObject& message)
{
    constexpr Point MESSAGE_GAP{10, 10};
    const Rect stage = AlignUtil::stageRect();
    std::vector<Rect> seen;
    std::ranges::copy_if(lit, std::back_inserter(seen),
                         [&stage](const Rect& place) { return !intersect(place, stage).isEmpty(); });
    // With no lit area on the stage, the stage itself stands in, so there is still a place to
    // start from.
    std::vector<Rect> beside{std::accumulate(seen.begin(), seen.end(), seen.empty() ? stage : seen.front(), unite)};
    beside.insert(beside.end(), seen.begin(), seen.end());
    for (const double x : {0.0, stage.width})
        for (const double y : {0.0, stage.height})
            beside.push_back({x, y, 0, 0});
    Point best;
    double least = std::numeric_limits<double>::max();
    for (const Rect& place : beside) {
        AlignUtil::placeAround(place, &message, MESSAGE_GAP);
        double hidden = 0;
        for (const Rect& light : seen)
            hidden += intersect(message.bounds(), light).area();
        // Among equals the earliest candidate stays: if the union of all areas and a corner both
        // hide 0, the message goes beside the union.
        if (hidden < least) {
            least = hidden;
            best = message.position();
        }
    }
    message.setPosition(best);
}

/// Whether the message covers too much of a node's lit areas. Such a node stays dark.
bool coversTooMuchOfHighlights(const DisplayObject& message, const std::vector<BubbleVO>& lights)
{
    // One area is enough to rule a node out: if it measures 100 by 80, the node goes dark once
    // more than 800 of its 8000 are covered.
    constexpr double MAX_COVERED_HIGHLIGHT_SHARE = 0.1;
    return std::ranges::any_of(lights, [area = message.bounds()](const BubbleVO& light) {
        return intersect(light.bounds, area).area() > MAX_COVERED_HIGHLIGHT_SHARE * light.bounds.area();
    });
}

} // namespace

MapLevelsHighlighting::MapLevelsHighlighting(const std::vector<IMapControl*>& mapControls,
                                             std::function<void()> removeCall)
{
    const Value config = Context::config(), alpha = config["LOOK_FOR_ITEM_HIGHLIGHT_ALPHA"],
                taps = config["LOOK_FOR_ITEM_HIGHLIGHT_CLICKS_CLOSE"];
    _tapsUntilClose = taps ? static_cast<int>(taps.integer()) : TAPS_TO_CLOSE;
    const Ref<TutorialScreen> screen = addChild(make<TutorialScreen>(alpha.isNone() ? OVERLAY_ALPHA : alpha.number()));
    std::vector<std::vector<BubbleVO>> lights;
    std::vector<Rect> lit;
    // Each node gets an entry, even an empty one, so that `lights[i]` belongs to `mapControls[i]`
    // below. Asking for the bubbles can change the map, as a gate or house may open its slots for
    // it.
    for (IMapControl* node : mapControls)
        for (BubbleVO& bubble : lights.emplace_back(node->asTutorialBubble())) {
            // An area from 100 to 150 becomes one from 98 to 158: 2 more above and 8 more below.
            bubble.bounds.y -= HIGHLIGHT_TOP_MARGIN;
            bubble.bounds.height += HIGHLIGHT_EXTRA_HEIGHT;
            lit.push_back(bubble.bounds);
        }
    // The list must not be empty, as its first node is read here.
    const char* text = mapControls.front()->isPoi() ? "panel_lookfor_items_poi" : "panel_lookfor_items_level";
    const Ref<TutorialMessage> message = addChild(make<TutorialMessage>(LangManager::current().getLang(text)));
    message->setTouchable(false);
    placeMessageBeside(lit, *message);
    // The first node is lit even if the message covers it, so the screen is never dark all over
    // for lack of room.
    for (size_t i = 0; i < mapControls.size(); ++i)
        if (i == 0 || !coversTooMuchOfHighlights(*message, lights[i])) {
            _mapControls.emplace_back(mapControls[i]);
            mapControls[i]->setHighlighting(true);
            for (const BubbleVO& bubble : lights[i]) {
                screen->addHighlight(bubble);
                screen->bubbles.push_back(bubble);
            }
        }
    tweenFrom(*this, OVERLAY_FADE_TIME, {.alpha = 0});
    DisplayUtil::addTouchAction(*screen, {.onPress = [this, removeCall = std::move(removeCall)](Point) {
        if (--_tapsUntilClose <= 0)
            removeCall();
    }});
}

void MapLevelsHighlighting::dispose()
{
    // Nodes are held weakly because they may be gone before the highlight is.
    for (const Weak<IMapControl>& node : _mapControls)
        if (node)
            node->setHighlighting(false);
    Container::dispose();
}
