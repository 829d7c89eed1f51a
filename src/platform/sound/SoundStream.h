#pragma once

#include "base/Owner.h"
#include "sound/Sound.h"

#include <string>
#include <string_view>

/// Music from an MP3 file. It can already be played during its download.
class SoundStream : public Sound, public EventSender, private Owner {
public:
    struct Event {};
    static constexpr EventType<Event> SOUND_LOADED{"soundLoaded"};
    static constexpr EventType<Event> FAILED{"soundFailed"};

    /// Loads a downloaded file from the device, otherwise the packaged one. If there is none, or only one of an older
    /// revision ("?rev=" in the path), the file is also downloaded from `server`, unless that is empty. A newer
    /// revision is used the next time.
    static Ref<SoundStream> load(const std::string& path, const std::string& server = "");

    /// Playback pauses while more of the file has to be downloaded. Returns null if loading has failed.
    Ref<SoundChannel> play(double volume = 1, double position = 0, int times = 1) override;

    /// Adds the next part of the file. Call `finish` or `fail` after the last one.
    void append(std::string_view bytes) { _file += bytes; }
    /// Call this when the file is complete. Calls `fail` if it contains no sound.
    void finish();
    /// Call this if the rest of the file can't be loaded. Channels that are already playing continue until the end of
    /// the available part.
    void fail();

    /// The part of the file that has arrived.
    const std::string& file() const { return _file; }
    /// Returns true when loading has ended, also if it has failed.
    bool isComplete() const { return _state != State::LOADING; }
    bool hasFailed() const { return _state == State::FAILED; }

private:
    enum class State { LOADING, LOADED, FAILED };

    std::string _file;
    State _state = State::LOADING;

    void download(const std::string& path, const std::string& server);
};
