#pragma once

#include "display/Image.h"
#include "view/bars/CountdownBar.h"

/// The countdown of a normal level, with the key of the chest that the player can win. At the end of the level the key
/// bursts into coins or breaks.
class ChestKeyBar : public CountdownBar {
public:
    explicit ChestKeyBar(EventSender& dispatcher);

    /// The bar in stage coordinates, for a tutorial to highlight.
    Rect asTutorialBubble() const;

protected:
    void setupListeners() override;
    void showTimeLeft(int seconds) override;
    void onClockButtonShown() override;

private:
    const Ref<Image> _background, _keyHolder, _key, _infinityIcon;
    const Ref<TextField> _txtLabel;
    const Color _normalTimeColor;
    bool _hasBoardStarted = false;

    void onStartGame();
    void onBoardStart();

    void onShowFinalAnimation(const GameEvent::FinalAnimation& event);
    void createKeyClip(const char* clip);
    void pulseTimeText();
    void playKeyClip(bool isWon);
    void turnSecondsIntoCoins();
    void onWonCoinsShown();
    void onTimeBonusShown();
    void reportFunnelStep(const char* step) const;
};
