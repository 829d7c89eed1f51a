#include "view/game/elements/TileView.h"

#include "managers/AssetsManager.h"
#include "managers/PopUpManager.h"
#include "services/DataReaders.h"
#include "systems/board/BoardConfig.h"
#include "utils/LayoutManager.h"
#include "view/game/elements/TileClips.h"

static const DataReaders::TuningReader tuningReader{
    [](const Value& data) { TileView::DEFAULT_LAMP_POWER = data["DEFAULT_LAMP_POWER"].number(); }};

namespace {

constexpr Color RED = 0xff0000, BLACK = 0;
constexpr double TUTORIAL_OVERLAY_ALPHA = 0.6; // the opacity of the dark cover on tiles that a tutorial is not about
constexpr double LAMP_LIGHT_FADE_TIME = 0.2;
constexpr int HINT_LOOP_START_FRAME = 5; // the hint's clip is repeated from this frame on

// A highlighted tile grows and shrinks around its center.
constexpr double HINT_PULSE_SCALE_CHANGE = 0.03, HINT_PULSE_SECONDS = 0.5;
constexpr Point HINT_PULSE_OFFSET{2, 2};

constexpr Point SELECTED_TILE_OFFSET{-3, -5}; // a selected tile is moved by this, so that it looks lifted

/// The position of a picture that marks the tile. Without an entry in the layout, it is moved by 1 to stay within the
/// tile's rounded edges.
Point markPosition(const char* mark)
{
    return LayoutManager::has(mark) ? LayoutManager::askPoint(mark) : Point{1, 1};
}

std::string symbolTextureKey(const std::string& symbol)
{
    return std::string("tovels/") + BoardConfig::TILE_SET_NAME + "/" + symbol;
}

} // namespace

TileView::TileView()
    : _background(addPicture(*this, "tovels/bg")),
      _icons(addChild(make<Container>())),
      _frame(addPicture(*this, "tovels/select", markPosition("Tile.select"))),
      _darkOverlay(addPicture(*this, "tovels/disabled", markPosition("Tile.disabled")))
{
    _frame->setAlpha(0);
    _darkOverlay->setAlpha(0);
}

/// The shared clips must not be disposed with the tile.
void TileView::dispose()
{
    if (isShowing(_clickClip))
        TileClips::stop(*_clickClip);
    if (TileClips::exists() && isShowing(TileClips::current().bestMatchClip()))
        TileClips::stop(*TileClips::current().bestMatchClip());
    Container::dispose();
}

Ref<Image> TileView::addPicture(Container& parent, const std::string& key, Point place)
{
    const Ref<Image> picture = parent.addChild(make<Image>(AssetsManager::current().getTexture(key)));
    picture->setPosition(place);
    return picture;
}

void TileView::show(const Appearance& look)
{
    if (look == _appearance || _clockClip)
        return;
    _appearance = look;
    _icons->removeChildren();
    const bool isGem = look.task == ITile::Task::GEM, isGold = look.task == ITile::Task::GOLD;
    if (isGem)
        addPicture(*_icons, "tovels/bgGem");
    if (!look.symbol.empty() && look.helper.empty())
        addPicture(*_icons, symbolTextureKey(look.symbol), {1, 1});
    if (isGold)
        addPicture(*_icons, "task/gold");
    if (!look.helper.empty())
        addPicture(*_icons, "tovels/" + (isGem && look.helper == "incidentalBomb" ? "bombGem" : look.helper));
    if (isGem)
        addPicture(*_icons, "tovels/gem"); // makes these tiles recognisable without colours
    updateIconsVisibility();
    if (_hint)
        positionHint();
}

void TileView::hideSymbol(bool isHidden)
{
    _isSymbolHidden = isHidden;
    updateIconsVisibility();
}

void TileView::updateIconsVisibility()
{
    const bool isGold = _appearance.task == ITile::Task::GOLD;
    const bool areShown = isGold || !_isSymbolHidden;
    _icons->setVisible(areShown);
    _background->setVisible(!areShown ||
                            (!isGold && _appearance.helper.empty())); // these pictures contain the tile's back
}

void TileView::showClockSymbol(bool isPlayed)
{
    if (_clockClip)
        return;
    _clockClip = _icons->addChild(AssetsManager::current().createClipOrEmpty("TimeTile", "GameAll"));
    _clockClip->setLooping(false);
    _clockClip->playFrom(isPlayed ? 1 : _clockClip->frameCount() - 1);
    addPicture(*_icons, symbolTextureKey("t"), {1, 1});
}

/// The tile rises and its frame is visible in the next frame, so that the player notices at once that the tap was
/// recognised.
void TileView::select(bool isSelected)
{
    constexpr double SELECTION_START_ALPHA = 0.6;
    _isSelected = isSelected;
    if (!_hint)
        resetPosition();
    _frame->setAlpha(std::max(_frame->alpha(), isSelected ? SELECTION_START_ALPHA : 0.0));
    tween(*_frame, 0.2, {.alpha = isSelected ? 1.0 : 0.0});
    if (isShowing(_clickClip) == isSelected || !TileClips::exists())
        return;
    if (!isSelected)
        return TileClips::stop(*_clickClip);
    _clickClip = TileClips::current().unusedClickClip(_appearance.task == ITile::Task::GOLD);
    TileClips::play(_clickClip, *this);
}

void TileView::highlight(bool isHinted)
{
    if (isHinted == static_cast<bool>(_hint))
        return;
    if (!isHinted) {
        std::exchange(_hint, nullptr)->dispose();
        _pulseTween.stop();
        resetPosition();
        return;
    }
    const bool isGold = _appearance.task == ITile::Task::GOLD;
    _hint = AssetsManager::current().createClipOrEmpty(isGold ? "TileHintGold" : "TileHint", "GameAll");
    _hint->setTouchable(false);
    _hint->setLooping(false);
    listen(*_hint, ClipEvent::COMPLETE, &TileView::loopHintClip);
    positionHint();
    _hint->playFrom(1);

    setPosition(HINT_PULSE_OFFSET);
    setScale(1 - HINT_PULSE_SCALE_CHANGE);
    _pulseTween = tween(*this, HINT_PULSE_SECONDS,
                        {.x = -HINT_PULSE_OFFSET.x, .y = -HINT_PULSE_OFFSET.y, .scale = 1 + HINT_PULSE_SCALE_CHANGE},
                        Ease::linear)
                      .repeat(Tween::FOREVER)
                      .alternatingDirection();
}

void TileView::resetPosition()
{
    setPosition(_isSelected ? SELECTED_TILE_OFFSET : Point{});
    setScale(1);
}

/// The hint lies below the symbol, but above pictures that cover the whole tile.
void TileView::positionHint()
{
    if (_appearance.task == ITile::Task::GOLD || _clockClip)
        addChild(_hint);
    else if (_appearance.task == ITile::Task::GEM)
        _icons->addChildAt(_hint, 1);
    else
        addChildAt(_hint, 1);
}

void TileView::loopHintClip()
{
    _hint->playFrom(HINT_LOOP_START_FRAME);
}

void TileView::disable(bool isBlocked)
{
    if (std::exchange(_isBlocked, isBlocked) != isBlocked)
        updateDarkOverlay(_isLampOn ? LAMP_LIGHT_FADE_TIME : 0);
}

void TileView::lamp(bool isOn)
{
    if (std::exchange(_isLampOn, isOn) != isOn)
        updateDarkOverlay(LAMP_LIGHT_FADE_TIME);
}

void TileView::updateDarkOverlay(double seconds)
{
    const bool isDark = _isLampOn || CLICKABLE_TILES_REVEAL;
    const double alpha = !_isBlocked ? 0 : isDark ? 1 : DEFAULT_LAMP_POWER / 100;
    _darkOverlayFade.stop();
    _darkOverlayFade = tween(*_darkOverlay, seconds, {.alpha = alpha});
}

void TileView::playBestMatch()
{
    if (TileClips::exists() && !isShowing(TileClips::current().bestMatchClip()))
        TileClips::play(TileClips::current().bestMatchClip(), *this);
}

void TileView::showRedHint(bool isShown)
{
    if (isShown == static_cast<bool>(_redFrame))
        return;
    if (!isShown)
        return std::exchange(_redFrame, nullptr)->dispose();
    _redFrame = addPicture(*this, "tovels/select", _frame->position());
    _redFrame->setColor(RED);
    moveChild(*_redFrame, *indexOf(*_frame));
}

/// The dark cover takes as long to fade as the modal background of the tutorial's panel.
void TileView::showTutorialDisabler(bool isShown)
{
    if (!isShown && !_tutorialOverlay)
        return;
    if (!_tutorialOverlay) {
        _tutorialOverlay = addPicture(*this, "tovels/bg");
        _tutorialOverlay->setColor(BLACK);
        _tutorialOverlay->setAlpha(0);
    }
    _tutorialOverlayFade.stop();
    _tutorialOverlayFade =
        tween(*_tutorialOverlay, PopUpManager::TRANSITION_DURATION, {.alpha = isShown ? TUTORIAL_OVERLAY_ALPHA : 0});
    if (!isShown)
        _tutorialOverlayFade.then([this] { std::exchange(_tutorialOverlay, nullptr)->dispose(); });
}
