#pragma once

#include "events/OpenPanelEvent.h"
#include "view/panels/events/LiveOpPanel.h"

/// A live event has begun: what it is about, what lies in its last chest, how long it runs.
class LiveOpsEventStartPanel : public LiveOpPanel {
public:
    using Init = LiveOpInit;

    LiveOpsEventStartPanel() : LiveOpPanel("LiveOpsEventStartPanel", START_ART, "panels/levelStartPicture") {}

    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

protected:
    void createContent(const LiveOpVO& op, const Parts& parts) override;
    void onCloseButton() override;
    void onOpened() override;

private:
    bool _isHidden = false; // its pictures are not on the device
    Ref<TextField> _txtTime;

    bool isAvailable() const;
    void showTime();
    void onPlay();
    void onNetwork();
};
