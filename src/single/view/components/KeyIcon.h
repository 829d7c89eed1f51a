#pragma once

#include "display/Container.h"
#include "display/Image.h"

#include <string>

/// A key: a dark shape until it is won.
class KeyIcon : public Container {
public:
    /// Fills the box that the layout has under this key.
    KeyIcon(const std::string& layoutKey, const std::string& texture);

    void setWon(bool isWon);

private:
    Ref<Container> _shade;
    Ref<Image> _picture;
};
