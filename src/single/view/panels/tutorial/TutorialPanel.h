#pragma once

#include "base/Static.h"
#include "model/vos/TutorialVO.h"
#include "ui/Panel.h"
#include "view/components/TutorialScreen.h"

struct TouchEvent;

/// Shows one step of a tutorial: all is dark but what it is about, and the guide of the world says a sentence. It never
/// ends by itself; it only asks for it, as does whoever sees that the player has done what it says.
class TutorialPanel : public Panel {
public:
    using Init = TutorialVO;

    inline static Static<Point> DEFAULT_PANEL_OFFSETS{{10, 10}}; // from what is light to the sentence

    /// Called when the panel has gone.
    explicit TutorialPanel(std::function<void()> callBack = {}) : _callBack(std::move(callBack)) {}

    void createChildren() override;
    void dispose() override;

    /// Whether touches go through at this place of the stage.
    bool isInBubble(Point place) const;

private:
    std::function<void()> _callBack;
    TutorialVO _step;
    Ref<TutorialScreen> _disablerScreen;
    Ref<Container> _message;
    double _openFrom = 0; // milliseconds; taps before it don't close it
    int _clickNo = 0;     // that missed

    void createDarkness();
    void createMessage();
    void placeMessage();
    void createArrows();
    void createSkipButton();
    void setupTouches();
    void onTouch(const TouchEvent& event);
    void onMiss(int mostClicks);
    void askToClose();
};
