#pragma once

#include "base/Current.h"
#include "base/Ref.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

class SoundChannel;
class StreamDecoder;
struct DecodedSound;
struct Voice;

/// Mixes all sounds and passes them to the sound device. Without a device, and in tests (`Clock::isHeld`), sounds
/// advance silently with the clock, so that their positions are exactly repeatable.
class Mixer : public Current<Mixer> {
public:
    Mixer();
    ~Mixer();

    /// The volume of all sounds together, from 0 to 1.
    double volume() const { return _volume; }
    void setVolume(double volume);

    /// Decodes music in advance and sends the events of completed sounds. The main loop calls it once in each frame.
    void update();

    /// For tests: starts to record the mixed sound. Only works without a sound device.
    void startRecording();
    /// Returns what was recorded since the last call, as pairs of samples (left, right), 44,100 per second.
    std::vector<float> takeRecording();

private:
    friend class SoundChannel;
    friend class SoundClip;
    friend class SoundStream;
    struct Output;

    double _volume = 1;
    std::unique_ptr<Output> _output;
    std::vector<Ref<SoundChannel>> _channels;
    double _firstFrameClockSeconds = 0; // the clock's time at audio frame 0; needed if no sound device plays the frames
    bool _isRecording = false;
    std::vector<float> _recording;

    static uint64_t audioFrameAt(double milliseconds);
    using SoundPointer = std::shared_ptr<const DecodedSound>;
    /// `sound` may be null if it is still being decoded. The channel then waits for `setSound`.
    Ref<SoundChannel> play(SoundPointer sound, double volume, double position, int times);
    static void setSound(SoundChannel& channel, SoundPointer sound, int times);
    Ref<SoundChannel> play(std::unique_ptr<StreamDecoder> feed, double volume, double position);
    Voice* findFreeVoice();
    void start(const Ref<SoundChannel>& channel, Voice& voice, double volume);

    void advanceToNow();
    void fillStreams(size_t frames);
    void reportCompletedChannels();
};
