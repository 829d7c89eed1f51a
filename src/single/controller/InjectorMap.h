#pragma once

#include "base/Ref.h"

#include <memory>

class Container;
class EventSender;

/// Creates all objects that live as long as the game: managers, controllers and models. Other code reaches them through
/// their classes, such as `UserModel::current()`. Then the constructor starts the loading (`LoadController`).
class InjectorMap {
public:
    /// `display` becomes the parent of all display layers.
    InjectorMap(EventSender& dispatcher, const Ref<Container>& display);
    ~InjectorMap();

private:
    struct Services;
    std::unique_ptr<Services> _services;
};
