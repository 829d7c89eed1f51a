#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

/// Tells the player that he has come farther than a friend. The photos of the two change places.
class PassedFriendPanel : public Panel {
public:
    using Init = PassedFriendInit;

    void createChildren() override;

private:
    /// Creates a framed photo that moves to the position of `destination`.
    void createAvatar(const std::string& name, const std::string& pictureName, const std::string& photoAddress,
                      const std::string& destination);
};
