#pragma once

#include "base/Current.h"

#include <string>

/// Information about the device. Unknown texts are "", unknown numbers 0.
struct DeviceRecord {
    std::string systemName;        // "Android"
    std::string systemDescription; // name and version in the system's own format: "iPhone OS 14.4 iPhone12,1"
    std::string manufacturer;      // "Google"
    std::string model;             // "Pixel 7"
    std::string name;              // "Mara's phone"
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
