#pragma once

#include "base/Ref.h"
#include "event/EventSender.h"

#include <cstdint>
#include <memory>
#include <vector>

class SoundFeed;
struct SoundTake;
struct Voice;

/// One play of a sound. It goes on when nobody holds the channel any more.
class SoundChannel : public Counted, public EventSender {
public:
    struct Event {};
    /// Sent once, after the last time; never after `stop`.
    static constexpr EventType<Event> COMPLETE{"soundComplete"};

    ~SoundChannel() override;

    bool isPlaying() const { return _isPlaying; }
    /// Milliseconds from the beginning of the sound, also when it is repeated; afterwards where it ended.
    double position() const;
    /// Milliseconds of the whole sound; 0 as long as that is not known.
    double length() const;
    /// From 0 to 1. Never changes with a click.
    double volume() const { return _volume; }
    void setVolume(double volume);
    void stop();

private:
    friend class Mixer;

    Voice* _voice = nullptr;                // while it sounds, which is a moment longer than it plays
    std::shared_ptr<const SoundTake> _take; // what it plays: a whole clip, once that is decoded
    std::unique_ptr<SoundFeed> _feed;       // or a stream
    uint64_t _start = 0;                    // in frames
    double _volume = 1;
    double _end = 0;
    bool _isPlaying = false;

    SoundChannel();
    double frames() const;
    double frame() const;
};
