#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "text/TextField.h"

/// Describes a booster. A booster that is still locked is grey, and the tooltip says from which level on it can be
/// used.
class BoosterToolTip : public Container {
public:
    BoosterToolTip();

    void update(const std::string& helper, Point pos);

protected:
    const Ref<Image> support;

private:
    const Ref<TextField> _txtTitle, _txtBody, _txtUnlock;
};
