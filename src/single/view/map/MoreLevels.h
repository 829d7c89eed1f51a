#pragma once

#include "display/Container.h"
#include "text/TextField.h"

/// A sign behind the last level, which announces more levels and their date.
class MoreLevels : public Container {
public:
    MoreLevels();

private:
    Ref<TextField> _txtMoreLevels, _txtReleaseDate;

    void showTexts();
};
