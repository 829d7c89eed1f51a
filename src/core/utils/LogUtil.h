#pragma once

#include "base/Static.h"
#include "codec/Value.h"

#include <string>
#include <vector>

/// Lines for the developer, and reports of errors that reach us from players' devices.
struct LogUtil {
    static constexpr bool DEBUG_CONSOLE_LOGGING = true;
    /// Named by the server; nothing is sent before.
    inline static Static<std::string> REMOTE_LOGGING_ENDPOINT;
    /// A report that holds one of these texts is not sent.
    inline static Static<std::vector<std::string>> REMOTE_ERRORS_FILTER;
    inline static Static<bool> isFirstRun{false};
    inline static Static<std::string> ver;

    /// One line: `log("level", 3)` writes "level,3".
    template <class... Values>
    static void log(const Values&... values)
    {
        write({Value(values)...});
    }
    /// Sends a record that tells what went wrong; its `type` says of which kind it is.
    static void logRemotely(const Value& logObj);
    /// A record over several lines, to be read.
    static std::string dump(const Value& value, int indent = 0);

private:
    static void write(std::initializer_list<Value> values);
};
