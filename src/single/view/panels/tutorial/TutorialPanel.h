#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

struct PanelEvent;
struct TouchEvent;
struct TutorialEvent;

/// Shows one step of a tutorial: all is dark but what it is about, and the guide of the world says a sentence. It never
/// ends by itself; it only asks for it, as does whoever sees that the player has done what it says. It also tells when
/// there was time to read it.
class TutorialPanel : public Panel {
public:
    using Init = TutorialInit;

    static constexpr Point DEFAULT_PANEL_OFFSETS{10, 10}; // from what is light to the sentence

    void createChildren() override;

protected:
    void takeBackKey() override { onStray(); }

private:
    TutorialVO _step;
    Ref<Container> _message;
    bool _isClosedByTap = false; // wherever that is
    double _openFrom = 0;        // seconds; taps before it don't close it
    int _clickNo = 0;            // that missed

    void appear();
    void chooseWay(bool isSilent);
    void removeLast();
    void createDarkness();
    void createMessage();
    void write(Point size);
    bool hidesTiles() const;
    bool hidesPause() const;
    void placeMessage();
    void awaitReading();
    void createArrows();
    void createSkipButton();
    void setupTouches();
    void onTouchGame(const TouchEvent& event);
    void onStray();
    void tellRead();
    void askToClose();
    void onOver(const TutorialEvent& event);
};
