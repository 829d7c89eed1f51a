#pragma once

#include "sound/Sound.h"

#include <string>
#include <string_view>

/// An MP3 that plays while it still arrives. Its pieces come from a file or from the network; whoever brings them ends
/// with `finish` or `fail`.
class SoundStream : public Sound, public EventSender {
public:
    struct Event {};
    static constexpr EventType<Event> LOADED{"soundLoaded"};
    static constexpr EventType<Event> FAILED{"soundFailed"};

    /// Waits where the sound hasn't arrived yet. None once it has failed.
    Ref<SoundChannel> play(double volume = 1, double position = 0, int times = 1) override;

    void append(std::string_view bytes) { _file += bytes; }
    /// All has arrived. It has failed all the same when there is no sound in it.
    void finish();
    /// Nothing more will come. What plays already goes on to the end of what is there.
    void fail();

    const std::string& file() const { return _file; }
    bool isComplete() const { return _state != State::LOADING; }
    bool hasFailed() const { return _state == State::FAILED; }

private:
    enum class State { LOADING, LOADED, FAILED };

    std::string _file;
    State _state = State::LOADING;
};
