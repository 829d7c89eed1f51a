#pragma once

#include "display/Container.h"
#include "display/Image.h"

#include <string>

/// A gate key, shown as a dark shape until it is won.
class KeyIcon : public Container {
public:
    /// `layoutKey` names the bounds that the picture fills.
    KeyIcon(const std::string& layoutKey, const std::string& texture);

    void setWon(bool isWon);

private:
    Ref<Container> _silhouette;
    Ref<Image> _picture;
};
