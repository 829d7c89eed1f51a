#pragma once

#include "base/Static.h"
#include "codec/Value.h"
#include "text/TextField.h"

#include <deque>
#include <string>

/// Lines for devices without a console: the last fifty, above the game.
struct OnScreenLogger {
    /// On top of the window's overlay; each call begins with an empty one. It stays, and notes by itself what the
    /// store, the consent to adverts and the panels do, of which the bus tells.
    static void createDebugWindow(EventSender& bus);
    /// Nothing without a window.
    template <class... Values>
    static void log(const Values&... values)
    {
        write({Value(values).text()...});
    }

private:
    inline static Static<Ref<TextField>> _field;
    inline static Static<std::deque<std::string>> _lines;

    static void write(std::initializer_list<std::string> values);
};
