#pragma once

#include "events/OpenPanelEvent.h"
#include "view/panels/events/LiveOpPanel.h"

/// Tells the player that a live event has begun: what it is about, what its last chest contains and how long it runs.
class LiveOpsEventStartPanel : public LiveOpPanel {
public:
    using Init = LiveOpInit;

    LiveOpsEventStartPanel() : LiveOpPanel("LiveOpsEventStartPanel", START_ART, "panels/levelStartPicture") {}

    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

protected:
    void createContent(const LiveOpVO& op, const LayoutParts& parts) override;
    void onCloseButton() override;
    void onPanelOpened() override;

private:
    bool _isEventUnavailable = false; // the panel stays empty, because the event's pictures are not on the device
    Ref<TextField> _txtTime;

    bool isAvailable() const;
    void showTimeLeft();
    void onPlay();
    void onNetworkStatusChange();
};
