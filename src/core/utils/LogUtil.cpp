/*
 * Turns values into text for the developers' console and for reports to the server. `write` and
 * `dump` share `join`, while `logRemotely` serializes its record as JSON and sends it as a form
 * together with details of the player, the device and the game.
 */
#include "utils/LogUtil.h"

#include "codec/Json.h"
#include "managers/StorageManager.h"
#include "service/ServiceCaller.h"
#include "utils/DeviceUtil.h"

#include <algorithm>
#include <iostream>
#include <span>

namespace {

// Nested lists are flattened: "a" and [1, [2, 3]] give "a,1,2,3". The first value is recognized by
// its address, so that no comma precedes it.
std::string join(std::span<const Value> values)
{
    std::string text;
    for (const Value& value : values)
        text += (&value == values.data() ? "" : ",") + (value.isList() ? join(value.items()) : value.text());
    return text;
}

} // namespace

void LogUtil::write(std::initializer_list<Value> values)
{
    if (DEBUG_CONSOLE_LOGGING)
        std::clog << join({values.begin(), values.size()}) << '\n';
}

void LogUtil::logRemotely(const Value& logObj)
{
    const std::string report = Json::write(logObj);
    // The filter is compared with the JSON text, so it also matches field names, and quotation
    // marks must be escaped in it. An empty filter text would hold back all reports.
    const auto isIn = [&report](const std::string& text) { return report.find(text) != report.npos; };
    if (REMOTE_LOGGING_ENDPOINT->empty() || !ServiceCaller::exists() ||
        std::ranges::any_of(*REMOTE_ERRORS_FILTER, isIn))
        return;
    ServiceCaller& caller = ServiceCaller::current();
    caller.call(caller, HttpRequest::form(REMOTE_LOGGING_ENDPOINT,
                                          {{"log", report},
                                           {"userId", StorageManager::current().activeUser()},
                                           {"platform", DeviceUtil::getPlatform()},
                                           {"platformInfo", Json::write(writeFields(DeviceUtil::getPlatformInfo()))},
                                           {"firstRun", Value(*isFirstRun).text()},
                                           {"ver", ver}}));
}

std::string LogUtil::dump(const Value& value, int indent)
{
    constexpr size_t INDENT_WIDTH = 4;
    if (!value.isRecord())
        return (value.isNone() ? "null" : join({&value, 1})) + "\n";
    // The first line has no indentation because it follows "key: " in the enclosing record. Lists
    // stay on one line.
    std::string text = "object {\n";
    for (const auto& [key, member] : value.members())
        if (key != "dump")
            text += std::string(INDENT_WIDTH * static_cast<size_t>(indent + 1), ' ') + std::string(key) + ": " +
                    dump(member, indent + 1);
    return text + std::string(INDENT_WIDTH * static_cast<size_t>(indent), ' ') + "}\n";
}
