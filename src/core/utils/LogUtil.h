#pragma once

#include "base/Static.h"
#include "codec/Value.h"

#include <string>
#include <vector>

/// Writes messages for developers to the console, and sends error reports from players' devices to the server.
struct LogUtil {
    static constexpr bool DEBUG_CONSOLE_LOGGING = true;
    /// Where error reports are sent. The game receives this address from the server, and sends no reports before.
    inline static Static<std::string> REMOTE_LOGGING_ENDPOINT;
    /// A report that contains one of these texts is not sent.
    inline static Static<std::vector<std::string>> REMOTE_ERRORS_FILTER;
    inline static Static<bool> isFirstRun{false};
    inline static Static<std::string> ver;

    /// Writes a line: `log("level", 3)` writes "level,3".
    template <class... Values>
    static void log(const Values&... values)
    {
        write({Value(values)...});
    }
    /// Sends an error report. `logObj` is a record with a `type`, such as "Refused call", and any other fields.
    static void logRemotely(const Value& logObj);
    /// Returns a readable text with a line for each member.
    static std::string dump(const Value& value, int indent = 0);

private:
    static void write(std::initializer_list<Value> values);
};
