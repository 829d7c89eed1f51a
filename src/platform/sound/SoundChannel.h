#pragma once

#include "base/Ref.h"
#include "event/EventSender.h"

#include <cstdint>
#include <memory>
#include <vector>

class StreamDecoder;
struct DecodedSound;
struct Voice;

/// A sound that is being played. It continues when the last reference to the channel is released.
class SoundChannel : public RefCounted, public EventSender {
public:
    struct Event {};
    /// Sent when the last repetition has ended. Not sent after `stop`.
    static constexpr EventType<Event> COMPLETE{"soundComplete"};

    ~SoundChannel() override;

    bool isPlaying() const { return _isPlaying; }
    /// The position within the current repetition, in milliseconds. After the end, the last position.
    double position() const;
    /// The length of the sound in milliseconds, or 0 while it is unknown.
    double length() const;
    /// From 0 to 1. Changes are smoothed to avoid clicks.
    double volume() const { return _volume; }
    void setVolume(double volume);
    void stop();

private:
    friend class Mixer;

    Voice* _voice = nullptr;                       // null after the sound has ended; `stop` fades out first
    std::shared_ptr<const DecodedSound> _sound;    // the sound of a `SoundClip`; null until it is decoded
    std::unique_ptr<StreamDecoder> _streamDecoder; // for a `SoundStream`
    uint64_t _startFrame = 0;                      // the audio frame of the sound at which playback began
    double _volume = 1;
    double _endFrame = 0;
    bool _isPlaying = false;

    SoundChannel();
    double lengthInFrames() const;
    double frame() const;
};
