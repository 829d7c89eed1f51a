#pragma once

#include "events/OpenPanelEvent.h"
#include "view/panels/events/LiveOpPanel.h"

/// A live event is over for the player. The server hears that he knows.
class LiveOpEndPanel : public LiveOpPanel {
public:
    using Init = LiveOpInit;

    void createChildren() override;

protected:
    LiveOpEndPanel(std::string layout, Art art, std::string mascot, std::string kind, std::string ending,
                   std::string otherVoice);

    void createContent(const LiveOpVO& op, const Parts& parts) override;
    void onOpened() override;

private:
    const std::string _kind;       // "win" or "fail": in the keys of texts and the names of sounds
    const std::string _ending;     // of a level, which is like it
    const std::string _otherVoice; // for events that have none of their own
};
