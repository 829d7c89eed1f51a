#pragma once

#include "records/LiveOpVO.h"
#include "ui/LayoutParts.h"
#include "ui/Panel.h"

/// Base of the panels about a live event: a picture of the event, a text, and a button to continue. Closes by itself if
/// the event no longer exists.
class LiveOpPanel : public Panel {
public:
    void onOrientationChange() override;

protected:
    /// Which of the event's pictures is shown: an index into `LiveOpVO::panelArt`.
    enum PictureIndex { START_ART, WIN_ART, FAIL_ART };
    /// `layout` is a layout key that has a variant for an upright stage. `mascot` is a picture of the world's guide,
    /// for events whose own pictures show no guide.
    LiveOpPanel(std::string layout, PictureIndex art, std::string mascot);

    Ref<Button> continueButton;

    /// Returns false, and closes the panel, if the event doesn't exist.
    bool setEventOrClose(int eventId);
    /// Null if the event no longer exists.
    const LiveOpVO* liveOp() const;
    void createViews();
    virtual void createContent(const LiveOpVO& op, const LayoutParts& parts) = 0;
    virtual void onCloseButton() = 0;

    /// The button can't be pressed before the panel's opening animation has ended.
    void createContinueButton(const LayoutParts& parts, const std::string& name, const std::string& label,
                              Button::Action action);
    /// Creates the row of rewards at the bottom. Without rewards, the panel gets shorter and the continue button moves
    /// up by `buttonShift`.
    void createRewards(const LayoutParts& parts, const Value& rewards, double buttonShift);
    void reducePanelHeight(double by, double buttonShift);
    virtual void onPanelOpened();

    /// Tells the map that the player is back, so that it can show what comes next.
    void sendMapStableEvent() const;
    /// Returns from the event's map to the world map.
    void returnToWorldMap() const;

private:
    const std::string _layout;
    const PictureIndex _pictureIndex;
    const std::string _mascot;
    int _eventId = 0;
    bool _isOpened = false;

    void createPicture(const LiveOpVO& op, const LayoutParts& parts);
    void onEventsLoaded();
    void enableContinueButton();
};
