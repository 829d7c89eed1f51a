/*
 * Keeps the state of a tile and passes its changes on to the inner `TileView`. The work is split:
 * the tile itself is moved over the board, while shaking, spinning and fading act on `_view`, so
 * that they can run during a flight. A removal goes from `deactivate` through `playMatchAnimation`
 * to `playDestroyAnimation`, which ends in `dispose` and so in the function given to
 * `callWhenDestroyed`. Golden tiles take another way, with `playDiamondAnimation` and then
 * `playGoldenAnimation`.
 */
#include "view/game/elements/Tile.h"

#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "services/FunnelController.h"
#include "systems/board/BoardConfig.h"
#include "tween/Tweens.h"
#include "utils/MathUtil.h"
#include "view/game/elements/CometTail.h"

#include <array>

namespace {

// In seconds, after a removed tile has ended its flight.
constexpr double REMOVED_TILE_FADE_TIME = 0.3, REMOVED_TILE_FADE_DELAY = 0.05;
constexpr int LAST_LEVEL_WITH_REPORTED_GOLDEN_PAIRS = 3; // the animations of golden pairs are reported up to this level

/// The position in a shaking movement, from -1 to 1. `at` runs from 0 to 4.
double shakeOffset(double at)
{
    // At 1.25, the result lies a quarter of the way from 1 to -1, which is 0.5. The second 0 is
    // needed for `at` = 4, where the stop after the last one is read too.
    constexpr std::array<double, 6> SHAKE_POSITIONS{-1, 1, -1, 1, 0, 0};
    const auto stop = static_cast<size_t>(at);
    return SHAKE_POSITIONS[stop] + (SHAKE_POSITIONS[stop + 1] - SHAKE_POSITIONS[stop]) * (at - std::floor(at));
}

} // namespace

Tile::Tile(const TilePlace& place) : ITile(place)
{
    moveToPos();
}

void Tile::dispose()
{
    Container::dispose();
    // The function is taken out before the call, so it runs only once, even if the tile is
    // disposed again.
    const auto onDestroyed = std::exchange(_onDestroyed, nullptr);
    if (onDestroyed && !_onDestroyedOwner.hasEnded())
        onDestroyed();
}

Point Tile::crd() const
{
    return {place.posX * BoardConfig::CELL_WIDTH, place.posY * BoardConfig::CELL_HEIGHT};
}

Point Tile::center() const
{
    // The matrix includes the tile's own movement, scale and rotation, but not those of `_view`.
    return matrix() * Point{BoardConfig::CELL_WIDTH, BoardConfig::CELL_HEIGHT};
}

void Tile::moveToPos()
{
    setPosition(crd());
}

Tween Tile::moveToPos(double seconds, const Ease& ease)
{
    return tween(*this, seconds, {.x = crd().x, .y = crd().y}, ease);
}

void Tile::updateDisplay()
{
    // A removed tile keeps its last look while it flies away.
    if (!_isRemoved)
        _view->show({symbol(), task(), helper()});
}

void Tile::convertToTimeTile(bool isPlayed)
{
    // From now on `TileView::show` ignores new looks, so a later `updateDisplay` does not replace
    // the clock.
    _view->showClockSymbol(isPlayed);
    ITile::convertToTimeTile(isPlayed);
}

void Tile::setSelectable(bool isFree)
{
    _isSelectable = isFree;
    _view->disable(!isFree);
}

void Tile::setSelected(bool isSelected)
{
    // Repeated calls must not restart the fade of the frame and the click animation.
    if (std::exchange(_isSelected, isSelected) != isSelected)
        _view->select(isSelected);
}

void Tile::setHinted(bool isHinted)
{
    _isHinted = isHinted;
    _view->highlight(isHinted);
}

void Tile::deactivate()
{
    _isRemoved = true;
    // Has to be saved before `unhint` clears `_isHinted`; `isBombHelperHinted` needs it after the
    // removal.
    _wasHinted = _isHinted;
    setTouchable(false);
    Tweens::current().stop(*this);
    // Comes before the view is moved to 0, 0 below, because the end of a hint puts the view of a
    // selected tile back to its lifted position.
    unhint();
    clearTutorialMarks();
    _view->setPosition(0, 0); // the tile may have been shaking
}

void Tile::clearTutorialMarks()
{
    _view->showRedHint(false);
    _view->showTutorialDisabler(false);
}

// `duration` is the time of one swing: with 0.1, the tile shakes for 0.4 seconds. Only the view
// moves, so the tile's position on the board is unaffected.
void Tile::errorShake(double delay, double duration, double distance)
{
    constexpr int SWING_COUNT = 4;
    _shakeTween.stop();
    _shakeTween = tween([this, distance](double at) { _view->setX(shakeOffset(at) * distance); },
                        SWING_COUNT * duration, 0, SWING_COUNT, Ease::linear)
                      .after(delay);
}

void Tile::playMatchAnimation(double duration)
{
    constexpr double HALFWAY_ALPHA = 0.8; // the opacity in the middle of the flight
    if (isGolden())
        return;
    if (hasGem()) {
        // Pivot and position change by the same amount, so the picture stays in place but now
        // spins around its middle, three full turns per flight.
        constexpr Point MIDDLE{BoardConfig::TILE_WIDTH / 2, BoardConfig::TILE_HEIGHT / 2};
        _view->setPivot(MIDDLE.x, MIDDLE.y);
        _view->setPosition(MIDDLE);
        tween(*_view, duration, {.rotation = 3 * MathUtil::TWO_PI}, Ease::linear);
        return;
    }
    later(0.01, &Tile::startStarTrail);
    // The two fades take 90% of the flight: after 1 second of flight time, the tile has been
    // invisible for 0.1 seconds.
    tween(*_view, 0.45 * duration, {.alpha = HALFWAY_ALPHA}).then([this, duration] {
        tween(*_view, 0.45 * duration, {.alpha = 0});
    });
}

void Tile::startStarTrail()
{
    CometTail::current().makeTail(*this);
}

void Tile::callWhenDestroyed(const Owner& owner, std::function<void()> onDestroyed)
{
    // There is room for one function; another call replaces it.
    _onDestroyedOwner = owner.lifetime();
    _onDestroyed = std::move(onDestroyed);
}

void Tile::playDestroyAnimation(bool hasStars)
{
    // A very short flight can end before the trail has started. Without this, the trail would
    // begin after `makeHit` has removed it.
    cancelLater(&Tile::startStarTrail);
    CometTail::current().makeHit(*this, hasStars);
    if (hasGem()) {
        SoundsManager::current().playSound("collectFlower3");
        tween(*_view, REMOVED_TILE_FADE_TIME, {.scale = 0}).after(REMOVED_TILE_FADE_DELAY);
    }
    fadeAway();
    // Waits until the fade has ended, 0.35 seconds from now.
    later(REMOVED_TILE_FADE_DELAY + REMOVED_TILE_FADE_TIME, &Tile::dispose);
}

void Tile::fadeAway()
{
    tween(*_view, REMOVED_TILE_FADE_TIME, {.alpha = 0}).after(REMOVED_TILE_FADE_DELAY);
}

void Tile::playDiamondAnimation(const Owner& owner, std::function<void()> then)
{
    constexpr double DIAMOND_SCALE_ON_TILE = 0.5;
    _diamond = addChild(AssetsManager::current().createClipOrEmpty("Diamond", "GameBase"));
    _diamond->setPosition(1, 1);
    _diamond->setScale(DIAMOND_SCALE_ON_TILE);
    _diamond->setLooping(false);
    _diamond->addListener<ClipEvent>(ClipEvent::COMPLETE, owner, [then](const ClipEvent&) { then(); });
}

void Tile::playGoldenAnimation(int levelNo)
{
    if (levelNo <= LAST_LEVEL_WITH_REPORTED_GOLDEN_PAIRS)
        FunnelController::funnel(
            LangManager::current().setKeywords(FunnelController::FUNNEL_LEVEL_X_GOLD_ANIM_START, levelNo));
    // Only a tile that was given a diamond has one to play. As a child of the tile's parent, the
    // diamond no longer depends on the tile's scale or disposal.
    if (_diamond && parent()) {
        parent()->addChild(_diamond);
        _diamond->setPosition(position());
        _diamond->setScale(1);
        _diamond->playFrom(1);
    }
    // Unlike `playDestroyAnimation`, this does not dispose the tile.
    fadeAway();
    later(0.1, [] { SoundsManager::current().playSound("greenGemsAppear"); });
}
