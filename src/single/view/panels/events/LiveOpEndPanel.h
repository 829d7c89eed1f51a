#pragma once

#include "events/OpenPanelEvent.h"
#include "view/panels/events/LiveOpPanel.h"

/// Tells the player that a live event has ended for him, and reports to the server that he knows.
class LiveOpEndPanel : public LiveOpPanel {
public:
    using Init = LiveOpInit;

    void createChildren() override;

protected:
    LiveOpEndPanel(std::string layout, PictureIndex art, std::string mascot, std::string kind, std::string ending,
                   std::string otherVoice);

    void createContent(const LiveOpVO& op, const LayoutParts& parts) override;
    void onPanelOpened() override;

private:
    const std::string _outcome; // "win" or "fail", as in the keys of texts and the names of sounds
    /// The world's guide speaks the same lines as after an attempt that ends in this way: `GameModel::END_SUCCESS` or
    /// another constant `GameModel::END_…`.
    const std::string _voiceLineKind;
    const std::string _defaultEventSound; // for events without sounds of their own
};
