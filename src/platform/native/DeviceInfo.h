#pragma once

#include "base/Current.h"

#include <string>

/// What the device says of itself. Texts are "" and numbers 0 where it keeps silent.
struct DeviceRecord {
    std::string system;       // "Android"
    std::string systemText;   // with its version, as the system writes it: "iPhone OS 14.4 iPhone12,1"
    std::string manufacturer; // "Google"
    std::string model;        // "Pixel 7"
    std::string name;         // "Mara's phone"
    std::string uniqueId;
    int width = 0; // of the screen, in pixels
    int height = 0;
    double dotsPerInch = 0;
};

class DeviceInfo : public Current<DeviceInfo> {
public:
    virtual ~DeviceInfo() = default;
    virtual DeviceRecord read() const = 0;
};
