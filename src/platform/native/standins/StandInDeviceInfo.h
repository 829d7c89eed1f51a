#pragma once

#include "codec/Json.h"
#include "files/Files.h"
#include "native/DeviceInfo.h"

/// Simulates an average phone. The file `device.json` in the game's folder can contain other values, with the names of
/// `DeviceRecord`'s members.
class StandInDeviceInfo final : public DeviceInfo {
public:
    DeviceRecord read() const override
    {
        const Value file =
            Json::read(Files::current().writableFolder.read("device.json").value_or("{}")).value_or(Value());
        const auto text = [&file](const char* name, const char* otherwise) {
            return file.has(name) ? file[name].text() : std::string(otherwise);
        };
        const auto number = [&file](const char* name, double otherwise) {
            return file.has(name) ? file[name].number() : otherwise;
        };
        return {.systemName = text("system", "Android"),
                .systemDescription = text("systemText", "Linux"),
                .manufacturer = text("manufacturer", "Kelmara"),
                .model = text("model", "Desk"),
                .name = text("name", "Developer's desk"),
                .uniqueId = text("uniqueId", ""),
                .width = static_cast<int>(number("width", 1080)),
                .height = static_cast<int>(number("height", 1920)),
                .dotsPerInch = number("dotsPerInch", 400)};
    }
};
