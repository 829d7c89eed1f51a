#pragma once

#include "clip/Clip.h"
#include "display/Quad.h"
#include "text/TextField.h"
#include "view/bars/LevelBar.h"

/// The coins for a level of a live event. Invisible during the attempt; after a victory the coins rain down and are
/// counted.
class LiveOpsBar : public LevelBar {
public:
    using LevelBar::LevelBar;

protected:
    void setupListeners() override;

private:
    std::function<void()> _levelEndCallback; // called after the coins were counted, to continue the end of the level
    Ref<Quad> _touchBlocker;
    Ref<Clip> _coinsClip;
    Ref<TextField> _txtAwardCoins;

    void onShowAward(const GameEvent::FinalAnimation& event);
    void showCoinsClip();
    void playCoinsClip() { _coinsClip->playFrom(1); }
    void animateCoinCount();
    void showWonCoins(double coins);
    void finishLevelEndAnimation();
    void clear();
};
