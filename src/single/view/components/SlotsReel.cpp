/*
 * Shows three symbols at rest and a moving blurred strip during a spin, never both.
 * onSpinStarted() starts the strip without knowing the result; spin() receives the result later
 * and sets the time at which stopAt() brings the symbols back. The strip would run forever without
 * that second call.
 */
#include "view/components/SlotsReel.h"

#include "managers/AssetsManager.h"
#include "managers/SoundsManager.h"
#include "tween/Tweens.h"
#include "utils/ArrayUtil.h"
#include "utils/LayoutManager.h"

namespace {

constexpr double SYMBOL_GAP = 15;
// While the reel spins, a strip with blurred symbols moves past again and again, each time for this long.
constexpr double STRIP_LOOP_SECONDS = 0.35;
constexpr int MAX_SOUND_REPEATS = 100; // more than any spin needs; the sound is stopped when the reels stop

Ref<Texture> symbolTexture(const std::string& symbol)
{
    return AssetsManager::current().getTexture("slots/" + symbol);
}

} // namespace

SlotsReel::SlotsReel(int index, std::vector<std::string> availableSymbols)
    : _index(index),
      _availableSymbols(std::move(availableSymbols)),
      _symbolHeight(LayoutManager::ask("Slots.symbols.height").number())
{
    for (size_t i = 0; i < _symbols.size(); ++i) {
        _symbols[i] = addChild(make<Image>(symbolTexture(_availableSymbols.at(i))));
        // The middle symbol is at 0, where the result appears. With a height of 100 the three are
        // at -115, 0 and 115. The list needs at least three entries, or at() throws.
        _symbols[i]->setY((static_cast<double>(i) - 1) * (_symbolHeight + SYMBOL_GAP));
    }
    const Ref<Container> window = addChild(make<Container>());
    window->setY(-_symbolHeight);
    window->setClip(Rect{0, 0, AssetsManager::current().getTexture("slots/reelSupport")->width(), 3 * _symbolHeight});
    _blurredStrip = window->addChild(make<Image>(AssetsManager::current().getTexture("slots/spinEffect")));
    _blurredStrip->setVisible(false);
}

void SlotsReel::setSymbolsVisible(bool areShown)
{
    for (const Ref<Image>& symbol : _symbols)
        symbol->setVisible(areShown);
    _blurredStrip->setVisible(!areShown);
}

void SlotsReel::onSpinStarted()
{
    setSymbolsVisible(false);
    // The strip starts with its lower end at the bottom of the window and moves down until its
    // upper end is at the top. With symbols of 100 and a strip of 900 it goes from -600 to 0.
    _blurredStrip->setY(3 * _symbolHeight - _blurredStrip->height());
    tween(*_blurredStrip, STRIP_LOOP_SECONDS, {.y = 0}, Ease::linear).repeat(Tween::FOREVER);
    SoundsManager::current().playSound("slotStart");
    // One looping sound serves the whole machine, so just the first reel starts it; Slots stops
    // it.
    if (_index == 1)
        SoundsManager::current().playSound("slotSpin", 0, 0, MAX_SOUND_REPEATS);
}

void SlotsReel::spin(const std::string& resultSymbol, std::function<void()> callback)
{
    // With indexes 1 to 3 the reels stop 2.5, 3 and 3.5 seconds after the result arrives. The
    // symbol and the callback are copied, because the references end with this call.
    later(2 + 0.5 * _index, [=, this] { stopAt(resultSymbol, callback); });
}

/// The symbols above and below differ from the one in the middle.
void SlotsReel::stopAt(const std::string& resultSymbol, const std::function<void()>& callback)
{
    // At least two other symbols must remain. From a, b, c with the result b, c goes above and a
    // below; with a result that is not in the list, c goes above and b below.
    std::vector<std::string> others = _availableSymbols;
    ArrayUtil::removeValueFromArray(others, resultSymbol);
    Tweens::current().stop(*_blurredStrip);
    setSymbolsVisible(true);
    _symbols[0]->setTexture(symbolTexture(others.back()));
    _symbols[1]->setTexture(symbolTexture(resultSymbol));
    _symbols[2]->setTexture(symbolTexture(others.at(others.size() - 2)));
    // The symbols' own positions never changed, so each starts one gap lower and springs back to
    // its place.
    for (const Ref<Image>& symbol : _symbols)
        tweenFrom(*symbol, 0.2, {.y = symbol->y() + SYMBOL_GAP}, Ease::backOut);
    SoundsManager::current().playSound("slotStop");
    if (callback)
        callback();
}
