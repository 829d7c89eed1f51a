#pragma once

#include "ui/Panel.h"

#include <string>

/// The merchant says goodbye. The next one may be on his way.
class MerchantEndPanel : public Panel {
public:
    MerchantEndPanel() { offsets = Point(); }

    void close(std::function<void()> onClose = {}) override;

protected:
    /// Title and text bear the key, the picture its own name.
    void build(const std::string& key, const std::string& picture);

private:
    bool _isClosed = false;
};
