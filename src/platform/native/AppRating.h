#pragma once

#include "base/Current.h"

#include <string>

/// The store's dialog in which the player rates the game.
class AppRating : public Current<AppRating> {
public:
    virtual ~AppRating() = default;
    virtual bool isSupported() const = 0;
    virtual void setApplicationId(const std::string& id) = 0;
    virtual void ask() = 0;
};
