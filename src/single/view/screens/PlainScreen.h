#pragma once

#include "ui/Screen.h"

/// Stands in for a screen that is not drawn yet, and says its name.
class PlainScreen : public Screen {
public:
    explicit PlainScreen(std::string title) : _title(std::move(title)) {}

    void show(const InitObject& init) override;
    std::vector<std::string> getRequiredAssets(const InitObject&) override;

private:
    const std::string _title;
};
