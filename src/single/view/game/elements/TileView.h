#pragma once

#include "base/Static.h"
#include "clip/Clip.h"
#include "display/Image.h"
#include "systems/board/ITile.h"
#include "tween/Tween.h"

#include <string>

/// The face of a tile: its back and symbol, and the marks that come and go on it.
class TileView : public Container {
public:
    /// Blocked tiles wear a dark veil. So many percent of it are always seen, all of it under the lamp.
    inline static Static<double> DEFAULT_LAMP_POWER{5};
    /// Blocked tiles are always as dark as under the lamp.
    inline static Static<bool> CLICKABLE_TILES_REVEAL{false};

    TileView();
    void dispose() override;

    struct Look {
        std::string symbol = {};
        ITile::Task task = ITile::Task::NONE;
        std::string helper = {}; // the booster that the tile is: "incidentalBomb" or "incidentalHint"

        friend bool operator==(const Look&, const Look&) = default;
    };
    void show(const Look& look);
    /// Leaves the back alone. A golden tile is always seen.
    void hideSymbol(bool isHidden);
    /// The symbol gives way to a clock, which stays for good; at once, if it is not to be played.
    void showClock(bool isPlayed);

    void select(bool isSelected);
    void highlight(bool isHinted);
    void disable(bool isBlocked);
    void lamp(bool isOn);
    /// Tells that this tile would have been the better match.
    void playBestMatch();

    // For tutorials.
    void showRedHint(bool isShown);
    void showTutorialDisabler(bool isShown);

private:
    const Ref<Image> _back;
    const Ref<Container> _icons;
    const Ref<Image> _frame; // of a selected tile
    const Ref<Image> _veil;
    Ref<Image> _redFrame, _cover;

    Look _look;
    bool _isSymbolHidden = false;
    bool _isBlocked = false;
    bool _isLampOn = false;
    bool _isSelected = false;

    Ref<Clip> _click; // of those that tiles share: it may be on another one by now
    Ref<Clip> _hint, _clock;
    Tween _pulse, _veilFade, _coverFade;

    Ref<Image> addPicture(Container& parent, const std::string& key, Point place = {});
    bool isShowing(const Ref<Clip>& clip) const { return clip && clip->parent() == this; }
    void showIcons();
    void rest();
    void placeHint();
    void repeatHint();
    void fadeVeil(double seconds);
};
