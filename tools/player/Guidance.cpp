/*
 * Works out where the player is told to tap, and whether the game is idle enough to expect a move.
 * A shown tutorial comes first, then the main button if a panel is open or the start screen is
 * shown, then glowing tiles in a level or an arrow elsewhere. If the chosen source has nothing to
 * show, later ones are not tried, and the result has no positions.
 */
#include "Guidance.h"

#include "MapPlayer.h"
#include "RandomPlayer.h"
#include "controller/AutoPopController.h"
#include "display/Image.h"
#include "display/Stage.h"
#include "managers/AssetsManager.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"
#include "services/Context.h"
#include "services/ScreensMap.h"
#include "ui/Button.h"
#include "utils/AlignUtil.h"
#include "view/game/Board.h"
#include "view/map/Map.h"
#include "view/panels/tutorial/TutorialPanel.h"
#include "view/screens/GameScreen.h"
#include "view/screens/MapScreen.h"

#include <algorithm>

namespace {

Point centerOf(const DisplayObject& view)
{
    return view.transformedBounds(view.matrixTo(nullptr)).center();
}

Guidance guidanceFromTutorial(const TutorialPanel& hint)
{
    const auto step = hint.initObj.as<TutorialInit>().step;
    Guidance guidance{.source = step.id};
    // A simple click goes to the message itself. Otherwise the first bubble is taken whatever its
    // type, and later ones only if they mark tiles: a bubble of another type followed by two tiles
    // gives three positions, but a tile, another type and a tile give two.
    if (step.type == TutorialVO::Type::SIMPLE_CLICK)
        guidance.tapPositions = {centerOf(*hint.childByName("tutorialMessage"))};
    else
        for (const BubbleVO& bubble : step.bubbles)
            if (guidance.tapPositions.empty() || bubble.type == BubbleVO::Type::TILE)
                guidance.tapPositions.push_back(bubble.bounds.center());
    return guidance;
}

/// Returns the topmost visible image with this texture, or null.
const Image* findArrow(const Container& container, const Texture& look)
{
    // Runs backwards because later children are drawn on top. A hidden group is skipped with all
    // its contents.
    for (size_t i = container.childCount(); i-- > 0;) {
        const DisplayObject* child = container.childAt(i);
        if (!child->isVisible() || child->alpha() == 0)
            continue;
        if (const auto* image = dynamic_cast<const Image*>(child); image && image->texture().get() == &look)
            return image;
        if (const auto* group = dynamic_cast<const Container*>(child))
            if (const Image* arrow = findArrow(*group, look))
                return arrow;
    }
    return nullptr;
}

/// Returns the position that the tip of the arrow points at, if that is on the screen.
Guidance guidanceFromArrow()
{
    constexpr double DISTANCE_FROM_ARROW_TIP = 45;
    const Ref<Texture> look = AssetsManager::current().getTexture("panels/tutorialArrow");
    const Image* arrow = look ? findArrow(Context::stage(), *look) : nullptr;
    if (!arrow)
        return {};
    // The point is given in the arrow's own coordinates, halfway across and 45 units below its
    // lower edge, so it follows the arrow when that is rotated or scaled.
    const Point target = arrow->toGlobal({look->width() / 2, look->height() + DISTANCE_FROM_ARROW_TIP});
    return AlignUtil::stageRect().contains(target) ? Guidance{"an arrow", {target}} : Guidance();
}

Guidance fromButton()
{
    const Button* button = MapPlayer::mainButton();
    return button
               ? Guidance{"the button " + (button->name.empty() ? button->label() : button->name), {centerOf(*button)}}
               : Guidance();
}

Guidance guidanceFromGlowingTiles()
{
    // Takes at most the first two hinted tiles, enough for one pair. Outside a level there is no
    // board and the result stays empty.
    const Board* board = LevelPlayer::board();
    Guidance guidance;
    if (board)
        for (const Ref<Tile>& tile : board->allTiles())
            if (tile->isHinted() && guidance.tapPositions.size() < 2)
                guidance.tapPositions.push_back(tile->parent()->toGlobal(tile->center()));
    guidance.source = guidance.tapPositions.empty() ? "" : "tiles that glow";
    return guidance;
}

/// Returns whether a tutorial highlights many tiles. In that case a pair of them glows after some time.
bool hasManyHighlights(const TutorialPanel& hint)
{
    constexpr size_t MANY_HIGHLIGHTS = 5;
    return hint.initObj.as<TutorialInit>().step.bubbles.size() > MANY_HIGHLIGHTS;
}

} // namespace

Guidance Guidance::find()
{
    if (const TutorialPanel* hint = MapPlayer::shownTutorial()) {
        // Until a pair glows, the tutorial's own bubbles serve as the guidance.
        const Guidance pair = hasManyHighlights(*hint) ? guidanceFromGlowingTiles() : Guidance();
        return pair.tapPositions.empty() ? guidanceFromTutorial(*hint) : pair;
    }
    if (PopUpManager::current().panelsNo() > 0 ||
        ScreensManager::current().currentScreenName() == ScreensMap::START_SCREEN)
        return fromButton();
    const bool isInLevel = ScreensManager::current().currentScreenName() == ScreensMap::GAME_SCREEN;
    return isInLevel ? guidanceFromGlowingTiles() : guidanceFromArrow();
}

bool Guidance::isWaitingForPlayer()
{
    if (PopUpManager::current().panelsNo() > 0)
        return false; // an open panel has a button to press, or is loading
    if (ScreensManager::current().currentScreenName() == ScreensMap::GAME_SCREEN) {
        const GameModel& game = GameModel::current();
        // A level whose task is done is only waiting for its ending, so it expects no move.
        return game.playing && !game.checkTaskDone() && LevelPlayer::gameScreen().playground().isTouchable();
    }
    const Map* map = MapScreen::shownMap();
    // the loading curtain could cover the map
    const DisplayObject* hit = Context::stage().hitTest(AlignUtil::screenCenter());
    // The map must exist before its sheet is used. What lies at the screen's center has to belong
    // to the sheet's parent; anything else there is in the way of the player's taps.
    return map && hit && hit->isDescendantOf(*map->sheet().parent()) && map->isTouchable() &&
           !AutoPopController::current().hasEvents();
}
