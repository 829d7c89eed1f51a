#pragma once

#include "base/Ref.h"

#include <memory>

class Container;
class EventSender;

/// Makes everything that lives as long as the game, each thing once and after what it needs: managers, controllers,
/// models. They are reached by their own classes: `UserModel::current()`. Then the loading begins.
class InjectorMap {
public:
    /// The layers of the display lie in the container.
    InjectorMap(EventSender& dispatcher, const Ref<Container>& display);
    ~InjectorMap();

private:
    struct Services;
    std::unique_ptr<Services> _services;
};
