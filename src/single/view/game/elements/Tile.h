#pragma once

#include "clip/Clip.h"
#include "display/Container.h"
#include "systems/board/ITile.h"
#include "tween/Tween.h"
#include "view/game/elements/TileView.h"

#include <functional>

/// The view of a tile. The rules use it as an `ITile`. It shows each change of its state and animates its removal from
/// the board.
class Tile : public Container, public ITile {
public:
    explicit Tile(const TilePlace& place);
    void dispose() override;

    // ---- position; after a change of `place`, call `moveToPos`

    /// The tile's position in its layer.
    Point crd() const;
    /// The center of the tile's front, in the coordinates of its parent.
    Point center() const;
    void moveToPos();
    Tween moveToPos(double seconds, const Ease& ease = Ease::quadOut);

    /// Shows the symbol, the task and the booster that the tile has now.
    void updateDisplay();

    // ---- changes of the tile by the rules of the game; the view shows them at once

    void convertToTimeTile(bool isPlayed = true) override;

    // ---- state: free, selected, highlighted by a hint, removed

    /// From 0 to 1, including fades of the view inside.
    double opacity() const { return alpha() * _view->alpha(); }
    bool selectable() const { return _isSelectable; }
    void setSelectable(bool isFree);
    void hideSymbol(bool isHidden) { _view->hideSymbol(isHidden); }
    void lamp(bool isOn) { _view->lamp(isOn); }
    void select() { setSelected(!_isRemoved); }
    void deselect() { setSelected(false); }
    bool isSelected() const { return _isSelected; }
    void hint() { setHinted(!_isRemoved); }
    void unhint() { setHinted(false); }
    bool isHinted() const { return _isHinted; }
    /// Marks the tile as removed. Only its removal animation runs after this.
    void deactivate();
    bool removed() const { return _isRemoved; }
    /// The tile contained a bomb and was highlighted by a hint when the player took it.
    bool isBombHelperHinted() const { return helper() == INCIDENTAL_BOMB && _wasHinted; }

    // ---- marks and movements that explain something to the player

    void playBestMatch() { _view->playBestMatch(); }
    /// Shakes the tile because it is blocked.
    void errorShake(double delay, double duration, double distance);
    void showRedHint() { _view->showRedHint(true); }
    void showTutorialDisabler() { _view->showTutorialDisabler(true); }
    void clearTutorialMarks();

    // ---- removal; the position is animated by `TileFlights`

    /// Called when the tile's flight starts. The tile fades or, if it has a gem, spins.
    void playMatchAnimation(double duration);
    /// Called when the flight ends. Fades the tile and disposes it, with a burst of stars if `hasStars`.
    void playDestroyAnimation(bool hasStars);
    /// Calls the function when the tile is disposed, unless the owner has been deleted before.
    void callWhenDestroyed(const Owner& owner, std::function<void()> onDestroyed);
    /// Adds the diamond to a golden tile that was matched. `then` is called at the end of the diamond's animation,
    /// which `playGoldenAnimation` starts where the flight ends.
    void playDiamondAnimation(const Owner& owner, std::function<void()> then) override;
    const Ref<Clip>& goldAnimation() const { return _diamond; }
    void playGoldenAnimation(int levelNo);

private:
    const Ref<TileView> _view = addChild(make<TileView>());
    bool _isSelectable = false;
    bool _isSelected = false;
    bool _isHinted = false, _wasHinted = false;
    bool _isRemoved = false;
    Tween _shakeTween;
    Ref<Clip> _diamond;
    Lifetime _onDestroyedOwner;
    std::function<void()> _onDestroyed;

    void setSelected(bool isSelected);
    void setHinted(bool isHinted);
    void startStarTrail();
    void fadeAway();
};
