#pragma once

#include "display/Image.h"
#include "ui/LinearProgress.h"
#include "view/bars/CountdownBar.h"

#include <array>

/// The countdown of a house, which is the same for all its stages. A progress bar leads through the stages to the
/// house's key.
class TimeLeftBar : public CountdownBar {
public:
    explicit TimeLeftBar(EventSender& dispatcher);

    void dispose() override;

    /// The time, the stages and the key in stage coordinates, for a tutorial to highlight.
    Rect asTutorialBubble() const;

protected:
    void setupListeners() override;

private:
    struct StageMarker {
        Ref<Container> view;
        Ref<Image> picture;
        Ref<TextField> number;
    };
    const Ref<LinearProgress> _houseProgress;
    const Ref<Image> _timerSupport, _infinityIcon;
    std::array<StageMarker, 3> _stageMarkers;
    size_t _stageCount = 1;
    Ref<Container> _keyIcon;
    Ref<Image> _wonKey; // flies from the key's icon to the middle of the screen

    void onStartGame(const GameEvent::AttemptStart& event);
    void onBoardInited(const GameEvent::BoardInited& event);
    void showProgress();
    void updateStageMarkers(int stages);
    void addKeyIcon(int poi);

    void onEndGameCalled(const GameEvent::AttemptEnd& event);
    void animateKeyToScreenCenter();
    void onShowFinalAnimation(const GameEvent::FinalAnimation& event);
    void playCoinsClip();
    void animateCoinCount();
};
