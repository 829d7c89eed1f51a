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
    void showTime(int seconds) override;
    void onClockShown() override;

private:
    const Ref<Image> _support, _keyHolder, _key, _infinity;
    const Ref<TextField> _txtLabel;
    const Color _timeColor;
    bool _isStarted = false;

    void onStartGame();
    void onBoardStart();

    void onShowKeyAnimation(const GameEvent::FinalAnimation& event);
    void showKeyClip(const char* clip);
    void pulse();
    void playKeyClip(bool isWon);
    void turnSecondsIntoCoins();
    void onStop1();
    void onStop2();
    void funnel(const char* step) const;
};
