#pragma once

#include "base/Owner.h"
#include "sound/Sound.h"

#include <string>
#include <string_view>

/// An MP3, which may play while it still arrives.
class SoundStream : public Sound, public EventSender, private Owner {
public:
    struct Event {};
    static constexpr EventType<Event> LOADED{"soundLoaded"};
    static constexpr EventType<Event> FAILED{"soundFailed"};

    /// Plays what the device has: a copy that it kept, or else the packaged file. What it lacks, or has in an earlier
    /// revision only (see `DeviceCopies`), comes from the server, if one is named, and is kept for the next time.
    static Ref<SoundStream> load(const std::string& path, const std::string& server = "");

    /// Waits where the sound hasn't arrived yet. None once it has failed.
    Ref<SoundChannel> play(double volume = 1, double position = 0, int times = 1) override;

    /// For whoever brings the pieces himself, and ends with `finish` or `fail`.
    void append(std::string_view bytes) { _file += bytes; }
    /// All has arrived. It has failed all the same when there is no sound in it.
    void finish();
    /// Nothing more will come. What plays already goes on to the end of what is there.
    void fail();

    /// What there is of the file.
    const std::string& file() const { return _file; }
    /// Nothing more will come.
    bool isComplete() const { return _state != State::LOADING; }
    bool hasFailed() const { return _state == State::FAILED; }

private:
    enum class State { LOADING, LOADED, FAILED };

    std::string _file;
    State _state = State::LOADING;

    void fetch(const std::string& path, const std::string& server);
};
