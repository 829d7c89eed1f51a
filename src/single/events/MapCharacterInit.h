#pragma once

#include <string>

/// An animation of the guide on the map.
struct MapCharacterInit {
    static constexpr const char *FLY = "typeFly", *EMOTION = "typeEmotion", *IDLE = "idle", *EGL = "egl",
                                *STOP = "stop";
    static constexpr const char *CALLBACK_AT_ANIMATION_END = "callBackFull",
                                *CALLBACK_DURING_ANIMATION = "callBackMiddle",
                                *CALLBACK_AT_ANIMATION_START = "callBackImmediately";

    int levelNo = 0;
    bool isCompleted = false;
    std::string animationType = {};
    std::string callBackType = {}; // one of the `CALLBACK_…` constants: when the queue of `AutoPopController` goes on
};
