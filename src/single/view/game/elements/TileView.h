#pragma once

#include "base/Static.h"
#include "clip/Clip.h"
#include "display/Image.h"
#include "systems/board/ITile.h"
#include "tween/Tween.h"

#include <string>

/// The visible parts of a tile: its back, its symbol, and marks such as the frame of a selected tile.
class TileView : public Container {
public:
    /// Blocked tiles are covered by a dark layer. This is its opacity in percent without the lamp booster.
    inline static Static<double> DEFAULT_LAMP_POWER{5};
    /// If true, blocked tiles are always as dark as while the lamp is lit.
    inline static Static<bool> CLICKABLE_TILES_REVEAL{false};

    TileView();
    void dispose() override;

    struct Appearance {
        std::string symbol = {};
        ITile::Task task = ITile::Task::NONE;
        std::string helper = {}; // the booster that the tile contains: "incidentalBomb" or "incidentalHint"

        friend bool operator==(const Appearance&, const Appearance&) = default;
    };
    void show(const Appearance& look);
    /// Shows only the tile's back. Golden tiles stay visible.
    void hideSymbol(bool isHidden);
    /// Replaces the symbol with a clock for good. Without `isPlayed`, the animation is skipped.
    void showClockSymbol(bool isPlayed);

    void select(bool isSelected);
    void highlight(bool isHinted);
    void disable(bool isBlocked);
    void lamp(bool isOn);
    /// Shows that this tile would have been a better match than the one that the player took.
    void playBestMatch();

    void showRedHint(bool isShown);
    void showTutorialDisabler(bool isShown);

private:
    const Ref<Image> _background;
    const Ref<Container> _icons;
    const Ref<Image> _frame; // shown while the tile is selected
    const Ref<Image> _darkOverlay;
    Ref<Image> _redFrame, _tutorialOverlay;

    Appearance _appearance;
    bool _isSymbolHidden = false;
    bool _isBlocked = false;
    bool _isLampOn = false;
    bool _isSelected = false;

    Ref<Clip> _clickClip; // one of the shared `TileClips`, which another tile may show by now
    Ref<Clip> _hint, _clockClip;
    Tween _pulseTween, _darkOverlayFade, _tutorialOverlayFade;

    Ref<Image> addPicture(Container& parent, const std::string& key, Point place = {});
    bool isShowing(const Ref<Clip>& clip) const { return clip && clip->parent() == this; }
    void updateIconsVisibility();
    void resetPosition();
    void positionHint();
    void loopHintClip();
    void updateDarkOverlay(double seconds);
};
