#pragma once

#include <memory>

/// Creates all services of the device, such as store, ads and notifications, and owns them. Each is accessed by its own
/// class: `Billing::current()`. On a developer's machine they are simulated (`StandIn…`), and `DebugCommands` control
/// how they respond.
class NativeServices {
public:
    NativeServices();
    ~NativeServices();

private:
    struct All;
    std::unique_ptr<All> _services;
};
