#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

/// The player has come farther than a friend: the two faces change places.
class PassedFriendPanel : public Panel {
public:
    using Init = PassedFriendInit;

    void createChildren() override;

private:
    /// A framed picture that moves from one place to another.
    void createAvatar(const std::string& name, const std::string& pictureName, const std::string& address,
                      const std::string& destination);
};
