#pragma once

#include "base/Static.h"
#include "codec/Value.h"
#include "text/TextField.h"

#include <deque>
#include <string>

/// Shows the last 50 debug messages on top of the game, for devices without a console.
struct OnScreenLogger {
    /// Shows the messages, beginning with an empty list. Events of the store, of the consent to ads and of panels are
    /// logged automatically.
    static void createDebugWindow(EventSender& bus);
    /// Does nothing before `createDebugWindow` is called.
    template <class... Values>
    static void log(const Values&... values)
    {
        write({Value(values).text()...});
    }

private:
    inline static Static<Ref<TextField>> _textField;
    inline static Static<std::deque<std::string>> _lines;

    static void write(std::initializer_list<std::string> values);
};
