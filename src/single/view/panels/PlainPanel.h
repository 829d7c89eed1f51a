#pragma once

#include "ui/Panel.h"

/// Stands in for a panel that is not drawn yet, and says its name.
class PlainPanel : public Panel {
public:
    explicit PlainPanel(std::string title) : _title(std::move(title)) {}

protected:
    void createChildren() override
    {
        createCommonChildren("PlainPanel", _title);
        announceContentReady();
    }

private:
    const std::string _title;
};
