#pragma once

#include "display/Image.h"
#include "ui/LinearProgress.h"
#include "view/bars/CountdownBar.h"

#include <array>

/// The clock of a point of interest: one for all its stages, with the way through them and the key that waits at its
/// end.
class TimeLeftBar : public CountdownBar {
public:
    explicit TimeLeftBar(EventSender& dispatcher);

    void dispose() override;

    /// Around the time, the stages and the key at their end, on the stage.
    Rect asTutorialBubble() const;

protected:
    void setupListeners() override;

private:
    struct Marker {
        Ref<Container> view;
        Ref<Image> picture;
        Ref<TextField> number;
    };
    const Ref<LinearProgress> _progress;
    const Ref<Image> _timerSupport, _infinityIcon;
    std::array<Marker, 3> _markers;
    size_t _stages = 1;   // so many of them are seen
    Ref<Container> _icon; // the key
    Ref<Image> _wonKey;   // flies above all

    void onStartGame(const GameEvent::Start& event);
    void onBoardInited(const GameEvent::BoardInited& event);
    void showProgress();
    void placeMarkers(int stages);
    void addIcon(int poi);

    void onEndGameCalled(const GameEvent::End& event);
    void flyKey();
    void onShowKeyAnimation(const GameEvent::FinalAnimation& event);
    void playCoins();
    void onStop1();
};
