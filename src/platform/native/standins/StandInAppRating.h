#pragma once

#include "native/AppRating.h"

/// Not supported, since a developer's machine has no store.
class StandInAppRating final : public AppRating {
public:
    bool isSupported() const override { return false; }
    void setApplicationId(const std::string&) override {}
    void ask() override {}
};
