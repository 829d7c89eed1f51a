#pragma once

#include "view/alerts/PictureAlert.h"

struct MessageInit {
    std::string message = "no message"; // the key of its text
};

/// One sentence.
class MessageAlert : public PictureAlert {
public:
    MessageAlert() : PictureAlert("MessageAlert") {}
    void createChildren() override;
};
