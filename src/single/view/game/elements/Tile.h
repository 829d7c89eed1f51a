#pragma once

#include "clip/Clip.h"
#include "display/Container.h"
#include "systems/board/ITile.h"
#include "tween/Tween.h"
#include "view/game/elements/TileView.h"

#include <functional>

/// A tile of the board as the player sees it. The rules know it as an `ITile`; it passes every change on to its face,
/// and knows how it leaves the board.
class Tile : public Container, public ITile {
public:
    explicit Tile(const TilePlace& place);
    void dispose() override;

    // Its place on the screen; a new place on the grid is shown by `moveToPos`.

    /// Where it belongs in its layer.
    Point crd() const;
    /// The middle of its face, in its parent.
    Point center() const;
    void moveToPos();
    Tween moveToPos(double seconds, const Ease& ease = Ease::quadOut);

    /// Draws what the deal has made of it.
    void updateDisplay();

    // What it turns into during play; that is seen at once.

    void setExtraTime(bool isPlayed = true) override;

    // How it stands in the game.

    /// How much of it is seen.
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
    /// Takes it out of play: from now on it only shows how it goes.
    void deactivate();
    bool removed() const { return _isRemoved; }
    /// A bomb that was taken on the advice of a hint.
    bool isBombHelperHinted() const { return helper() == INCIDENTAL_BOMB && _wasHinted; }

    // What it tells the player.

    void playBestMatch() { _view->playBestMatch(); }
    /// Shakes its head: it can't be taken.
    void errorShake(double delay, double duration, double way);
    void showRedHint() { _view->showRedHint(true); }
    void showTutorialDisabler() { _view->showTutorialDisabler(true); }
    void clearTutorialMarks();

    // How it goes. Whoever took it off the board moves it meanwhile.

    /// With the start of its flight: it fades, or spins if it has a gem.
    void playMatchAnimation(double duration);
    /// At the end; then the tile is disposed. Stars burst from it if wanted.
    void playDestroyAnimation(bool hasStars);
    /// Calls the function once the tile is disposed, unless the owner has ended before.
    void whenDestroyed(const Owner& owner, std::function<void()> onDestroyed);
    /// A golden tile carries its diamond from the match on. It bursts out where the tile's flight ends, and its clip's
    /// end is the end of the tile's own show.
    void showDiamond(const Owner& owner, std::function<void()> then) override;
    const Ref<Clip>& goldAnimation() const { return _diamond; }
    void playGoldenAnimation(int levelNo);

private:
    const Ref<TileView> _view = addChild(make<TileView>());
    bool _isSelectable = false;
    bool _isSelected = false;
    bool _isHinted = false, _wasHinted = false;
    bool _isRemoved = false;
    Tween _shake;
    Ref<Clip> _diamond;
    Lifetime _destroyedOwner;
    std::function<void()> _onDestroyed;

    void setSelected(bool isSelected);
    void setHinted(bool isHinted);
    void startTail();
    void fadeAway();
};
