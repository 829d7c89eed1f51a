#pragma once

#include "ui/Panel.h"

#include <string>

/// Base of the panels in which the merchant says goodbye. When the panel closes, the next merchant may arrive.
class MerchantEndPanel : public Panel {
public:
    MerchantEndPanel() { offsets = Point(); }

    void close(std::function<void()> onClose = {}) override;

protected:
    /// `key` is the key of the message's text. The title's key is the same with "_title" at its end. `picture` is the
    /// name of a texture.
    void createViews(const std::string& key, const std::string& picture);

private:
    bool _isClosed = false;
};
