#pragma once

#include <memory>

/// Every service of the device, for as long as it lives. Each is reached by its own class: `Billing::current()`. What
/// this machine lacks is played by a stand-in, which answers like the real one and obeys `DebugCommands`.
class NativeServices {
public:
    NativeServices();
    ~NativeServices();

private:
    struct All;
    std::unique_ptr<All> _all;
};
