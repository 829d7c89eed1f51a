#pragma once

#include "display/Container.h"
#include "display/Quad.h"
#include "text/TextField.h"

/// A text for developers over the level, on a dark ground. It takes no touches.
class InformationBar : public Container {
protected:
    InformationBar();

    void setText(const std::string& text);

private:
    const Ref<Quad> _backdrop;
    const Ref<TextField> _text;
};
