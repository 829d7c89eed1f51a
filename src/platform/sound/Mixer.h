#pragma once

#include "base/Current.h"
#include "base/Ref.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

class SoundChannel;
class SoundFeed;
struct SoundTake;
struct Voice;

/// Mixes all that plays and gives it to the sound device. Where there is none it goes on silently, by the clock, and so
/// it does when the clock is held: what is heard then agrees with the clock to the sample.
class Mixer : public Current<Mixer> {
public:
    Mixer();
    ~Mixer();

    /// Of all sounds together, from 0 to 1.
    double volume() const { return _volume; }
    void setVolume(double volume);

    /// Decodes streams ahead and tells which sounds are complete; called once in each turn of the main loop.
    void update();

    /// Keeps what is heard from now on, for a test to listen to. Only without a device.
    void record();
    /// Pairs of samples, left and right, 44,100 a second, since the last time.
    std::vector<float> takeRecord();

private:
    friend class SoundChannel;
    friend class SoundClip;
    friend class SoundStream;
    struct Output;

    double _volume = 1;
    std::unique_ptr<Output> _output;
    std::vector<Ref<SoundChannel>> _channels;
    double _clockStart = 0; // seconds
    bool _isRecording = false;
    std::vector<float> _record;

    static uint64_t frameAt(double milliseconds);
    using Take = std::shared_ptr<const SoundTake>;
    /// Without a take the channel waits for one.
    Ref<SoundChannel> play(Take take, double volume, double position, int times);
    static void give(SoundChannel& channel, Take take, int times);
    Ref<SoundChannel> play(std::unique_ptr<SoundFeed> feed, double volume, double position);
    Voice* findFreeVoice();
    void start(const Ref<SoundChannel>& channel, Voice& voice, double volume);

    void catchUp();
    void fillStreams(size_t frames);
    void tellComplete();
};
