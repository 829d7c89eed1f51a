#pragma once

#include "model/vos/LiveOpVO.h"
#include "ui/Panel.h"
#include "ui/Parts.h"

/// What the panels of a live event have in common: the event's picture, words about it, a button that leads on. They
/// close when their event has gone.
class LiveOpPanel : public Panel {
public:
    void onTurn() override;

protected:
    /// The name of its layout; upright it has another one. The numbers are those of `LiveOpVO::panelArt`.
    enum Art { START_ART, WIN_ART, FAIL_ART };
    LiveOpPanel(std::string layout, Art art, std::string mascot);

    Ref<Button> wayOn;

    /// False when there is no such event; then it closes.
    bool open(int eventId);
    /// None when it has gone.
    const LiveOpVO* op() const;
    void build();
    virtual void createContent(const LiveOpVO& op, const Parts& parts) = 0;
    virtual void onCloseButton() = 0;

    /// It can be pressed once the panel has come to rest.
    void createWayOn(const Parts& parts, const std::string& name, const std::string& label, Button::Action action);
    /// The lowest row. Without rewards the panel is shorter, and its button so much higher.
    void createRewards(const Parts& parts, const Value& rewards, double buttonRises);
    void makeShorter(double by, double buttonRises);
    virtual void onOpened();

    /// The map may go on.
    void tellMap() const;
    /// From the event's map back to the world.
    void leaveEvent() const;

private:
    const std::string _layout;
    const Art _art;
    const std::string _mascot;
    int _eventId = 0;
    bool _isOpened = false;

    void createPicture(const LiveOpVO& op, const Parts& parts);
    void onEventsLoaded();
    void enableWayOn();
};
