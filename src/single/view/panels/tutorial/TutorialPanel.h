#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

struct PanelEvent;
struct TouchEvent;
struct TutorialEvent;

/// Shows one step of a tutorial: everything but the highlights is dark, and the guide of the world says a sentence. The
/// panel doesn't close by itself: it sends `CLOSE_TUTORIAL` and waits for `TUTORIAL_CLOSED`. It also reports when the
/// player has had enough time to read the message.
class TutorialPanel : public Panel {
public:
    using Init = TutorialInit;

    static constexpr Point DEFAULT_PANEL_OFFSETS{10, 10}; // distance between the highlights and the message

    void createChildren() override;

protected:
    void handleBackKey() override { onTapOutsideHighlights(); }

private:
    TutorialVO _step;
    Ref<Container> _message;
    bool _isClosedByTap = false;  // a tap anywhere closes the panel
    double _closableFromTime = 0; // in seconds of `Clock`; earlier taps don't close the panel
    int _tapsWithoutEffect = 0;   // taps that neither ended the step nor selected a tile

    void appear();
    void setTransition(bool isSilent);
    double removePreviousPanel();
    void createOverlay();
    std::string messageText() const;
    const Panel* explainedPanel() const;
    void createMessage();
    void createMessageAbout(const Panel& panel);
    void createMessageView(Point size);
    void showMessage(const Ref<Container>& message);
    bool coversTiles() const;
    bool coversPauseButton() const;
    void positionMessage();
    void restartReadingTime();
    void createArrows();
    void createSkipButton();
    void setupTouches();
    void onHighlightTouch(const TouchEvent& event);
    void onTapOutsideHighlights();
    bool isPlayerStuck() const;
    void reportMessageRead();
    void requestClose();
    void onTutorialOver(const TutorialEvent& event);
};
