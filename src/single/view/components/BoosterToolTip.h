#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "text/TextField.h"

/// Describes a booster above the place that it is given. A booster that the player can't have yet is grey and says when
/// he will get it.
class BoosterToolTip : public Container {
public:
    BoosterToolTip();

    void update(const std::string& helper, Point pos);

protected:
    const Ref<Image> support;

private:
    const Ref<TextField> _txtTitle, _txtBody, _txtUnlock;
};
