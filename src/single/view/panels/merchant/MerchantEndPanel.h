#pragma once

#include "ui/Panel.h"

#include <string>

/// Base of the panels in which the merchant says goodbye. When the panel closes, the next merchant may arrive.
class MerchantEndPanel : public Panel {
public:
    MerchantEndPanel() { offsets = Point(); }

    void close(std::function<void()> onClose = {}) override;

protected:
    /// `key` is the key of the panel's message, and with "_title" that of its title. `picture` is the name of a
    /// texture.
    void build(const std::string& key, const std::string& picture);

private:
    bool _isClosed = false;
};
