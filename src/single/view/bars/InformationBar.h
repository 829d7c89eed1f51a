#pragma once

#include "display/Container.h"
#include "display/Quad.h"
#include "text/TextField.h"

/// A text for developers on a dark background. Ignores touches.
class InformationBar : public Container {
public:
    InformationBar();

    void setText(const std::string& text);

private:
    const Ref<Quad> _backdrop;
    const Ref<TextField> _txtInformation;
};
