#pragma once

#include "native/AppRating.h"

/// There is no store to ask in.
class StandInAppRating final : public AppRating {
public:
    bool isSupported() const override { return false; }
    void setApplicationId(const std::string&) override {}
    void ask() override {}
};
