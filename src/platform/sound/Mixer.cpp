/*
 * Plays sounds through a fixed set of voices, mixed into stereo float frames. With a sound device,
 * its callback thread does the mixing. Without one, `advanceToNow` mixes on the calling thread
 * until the clock's time is reached, so methods call it before they read or change anything. The
 * list of channels keeps playing sounds alive, and each channel borrows a voice from `Output`. A
 * voice is filled in completely before it starts, and only `update` makes ended voices free again,
 * so it has to be called regularly.
 */
#include "sound/Mixer.h"

#include "sound/DecodedSound.h"
#include "sound/Resampler.h"
#include "sound/SoundChannel.h"
#include "sound/StreamDecoder.h"
#include "sound/Voice.h"
#include "time/Clock.h"

#include <SDL.h>
#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr size_t BLOCK_FRAMES = 1024;        // audio frames per step if there is no sound device
constexpr size_t DEVICE_BUFFER_FRAMES = 512; // audio frames (12 ms); more would delay sounds after a tap
constexpr size_t STREAM_AHEAD_FRAMES = Resampler::OUTPUT_RATE; // streams are decoded one second in advance

/// Compresses loud samples so that they stay below 1, and leaves others unchanged. Prevents distortion.
float compressPeak(float sample)
{
    // The curve continues the straight line at 0.8 without a kink, then flattens. A sample of 1.0
    // has `loud` 0.2 and becomes 0.8 + 0.2 * 0.2 / 0.4 = 0.9; a sample of 1.8 becomes about 0.97.
    constexpr float COMPRESSION_THRESHOLD = 0.8f;
    const float loud = std::abs(sample) - COMPRESSION_THRESHOLD;
    if (loud <= 0)
        return sample;
    return std::copysign(
        COMPRESSION_THRESHOLD + (1 - COMPRESSION_THRESHOLD) * loud / (loud + 1 - COMPRESSION_THRESHOLD), sample);
}

} // namespace

/// The part of the mixer that runs on the sound device's thread. It must not wait, allocate memory or read files, since
/// the sound would be interrupted.
struct Mixer::Output {
    SDL_AudioDeviceID device = 0;
    std::array<Voice, 128> voices;
    std::atomic<float> volume = 1;
    Gain gain;
    uint64_t mixedFrames = 0; // since the mixer was created; an audio frame is a pair of samples (left, right)

    Output() { gain.reset(1); }

    /// Writes the next audio frames to `out`. If it is null, the positions of the sounds advance without output.
    void mix(float* out, size_t frames)
    {
        for (Voice& voice : voices)
            if (voice.state.load(std::memory_order_acquire) == Voice::PLAYING)
                voice.mix(out, frames, mixedFrames);
        mixedFrames += frames;
        gain.setTargetVolume(volume.load(std::memory_order_relaxed));
        // Without output there is nothing to smooth, so the gain jumps to its target.
        if (!out)
            return gain.reset(volume);
        for (size_t i = 0; i < frames; ++i) {
            const float loud = gain.next();
            out[2 * i] = compressPeak(loud * out[2 * i]);
            out[2 * i + 1] = compressPeak(loud * out[2 * i + 1]);
        }
    }

    static void onDeviceRequest(void* output, Uint8* bytes, int size)
    {
        auto* out = reinterpret_cast<float*>(bytes);
        // SDL does not clear the buffer, so it would hold arbitrary data wherever no voice is
        // playing.
        std::memset(bytes, 0, static_cast<size_t>(size));
        static_cast<Output*>(output)->mix(out, static_cast<size_t>(size) / (2 * sizeof(float)));
    }

    void open()
    {
        SDL_AudioSpec wanted{};
        wanted.freq = Resampler::OUTPUT_RATE;
        wanted.format = AUDIO_F32SYS;
        wanted.channels = 2;
        wanted.samples = DEVICE_BUFFER_FRAMES;
        wanted.callback = &Output::onDeviceRequest;
        wanted.userdata = this;
        if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0)
            return;
        // No changes to the format are allowed, so SDL converts if the hardware differs, and the
        // callback can rely on stereo floats at `OUTPUT_RATE`.
        device = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
        if (device == 0)
            return SDL_QuitSubSystem(SDL_INIT_AUDIO);
        // SDL opens devices paused; the callback starts to run here.
        SDL_PauseAudioDevice(device, 0);
    }

    ~Output()
    {
        if (device == 0)
            return;
        // Waits for a running callback to finish. The voices are destroyed after this body, so the
        // callback can't use them afterwards.
        SDL_CloseAudioDevice(device);
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }
};

Mixer::Mixer() : _output(std::make_unique<Output>()), _firstFrameClockSeconds(Clock::current().seconds())
{
    // With a held clock `device` stays 0, as it does if opening fails, and the clock drives the
    // mixer.
    if (!Clock::current().isHeld())
        _output->open();
}

Mixer::~Mixer()
{
    _output.reset(); // first, because this ends the device's thread
    // Callers may keep channels longer than the mixer. Their voices are gone with `_output`, so
    // the pointers must not remain.
    for (const auto& channel : _channels) {
        channel->_isPlaying = false;
        channel->_voice = nullptr;
    }
}

void Mixer::setVolume(double volume)
{
    if (std::isnan(volume))
        return;
    // The frames up to now still belong to the old volume.
    advanceToNow();
    _volume = std::clamp(volume, 0.0, 1.0);
    _output->volume = static_cast<float>(_volume);
}

uint64_t Mixer::audioFrameAt(double milliseconds)
{
    constexpr double MILLISECONDS_PER_DAY = 86'400'000;
    // For example, 10 ms are frame 441. Negative numbers and NaN fail the comparison and give 0;
    // the limit of one day keeps even infinity within the integer's range.
    return milliseconds > 0 ? std::llround(std::min(milliseconds, MILLISECONDS_PER_DAY) * Resampler::OUTPUT_RATE / 1000)
                            : 0;
}

// Does not reserve the voice: the caller must start it before the next search. Returns null if all
// are in use, including ended ones that `reportCompletedChannels` has not released yet.
Voice* Mixer::findFreeVoice()
{
    for (Voice& voice : _output->voices)
        if (voice.state.load(std::memory_order_acquire) == Voice::FREE)
            return &voice;
    return nullptr;
}

Ref<SoundChannel> Mixer::play(SoundPointer sound, double volume, double position, int times)
{
    advanceToNow();
    Voice* voice = findFreeVoice();
    if (!voice)
        return nullptr;
    const auto channel = Ref<SoundChannel>::adopt(::new SoundChannel);
    channel->_startFrame = audioFrameAt(position);
    channel->_voice = voice;
    // The voice may have been used before. Without a sound it starts with nothing written and not
    // complete, and so waits for `setSound`.
    voice->writtenFrames = 0;
    voice->isComplete = false;
    if (sound)
        setSound(*channel, std::move(sound), times);
    start(channel, *voice, volume);
    return channel;
}

// Also called for a voice that is already playing, if decoding took longer. So the samples are
// described first, then `writtenFrames` announces them, and `isComplete` comes last: a complete
// voice that has played all written frames counts as finished, which would be true at once with 0
// frames.
void Mixer::setSound(SoundChannel& channel, SoundPointer sound, int times)
{
    Voice& voice = *channel._voice;
    const uint64_t length = sound->frames();
    channel._startFrame = std::min(channel._startFrame, length);
    voice.samples = sound->samples.data();
    voice.channels = sound->channels;
    voice.length = length;
    voice.startFrame = channel._startFrame;
    // The voice has only a plain pointer to the samples; the channel's reference keeps them in
    // memory.
    channel._sound = std::move(sound);
    // With 44,100 frames, 3 times and a start at 22,050, this gives 110,250. It can't fall below
    // 0, since the start is limited to the length and `times` is at least 1.
    voice.writtenFrames = length * static_cast<uint64_t>(times) - channel._startFrame;
    voice.isComplete = true;
}

Ref<SoundChannel> Mixer::play(std::unique_ptr<StreamDecoder> feed, double volume, double position)
{
    advanceToNow();
    Voice* voice = findFreeVoice();
    if (!voice)
        return nullptr;
    const auto channel = Ref<SoundChannel>::adopt(::new SoundChannel);
    channel->_startFrame = audioFrameAt(position);
    feed->connect(*voice);
    channel->_streamDecoder = std::move(feed);
    start(channel, *voice, volume);
    return channel;
}

void Mixer::start(const Ref<SoundChannel>& channel, Voice& voice, double volume)
{
    channel->_voice = &voice;
    // `_isPlaying` is still false, so this only checks and stores the volume; the voice gets it in
    // the next line.
    channel->setVolume(volume);
    voice.volume = static_cast<float>(channel->_volume);
    channel->_isPlaying = true;
    _channels.push_back(channel);
    // Must come last, because the device's thread may use the voice from now on.
    voice.start(channel->_streamDecoder || channel->_startFrame > 0);
}

void Mixer::update()
{
    if (_output->device != 0)
        fillStreams(STREAM_AHEAD_FRAMES);
    else
        advanceToNow();
    reportCompletedChannels();
}

/// If there is no sound device: advances all sounds to the current time.
void Mixer::advanceToNow()
{
    if (_output->device != 0)
        return;
    const double now = Clock::current().seconds(),
                 behind =
                     now - _firstFrameClockSeconds - static_cast<double>(_output->mixedFrames) / Resampler::OUTPUT_RATE;
    // If 7 seconds are mixed and the clock is at 10, the start moves by 3 seconds. `end` then
    // equals the mixed frames, and the gap is skipped instead of played.
    if (behind > 1) // the program was suspended; a sound device would have paused, too
        _firstFrameClockSeconds += behind;
    const auto end = static_cast<uint64_t>(std::llround((now - _firstFrameClockSeconds) * Resampler::OUTPUT_RATE));
    // Nothing can be heard or recorded, so the frames are only counted.
    if (_channels.empty() && !_isRecording)
        _output->mixedFrames = std::max(_output->mixedFrames, end);
    while (_output->mixedFrames < end) {
        const size_t frames = std::min<uint64_t>(BLOCK_FRAMES, end - _output->mixedFrames);
        // Streams are refilled before each block, so they never need more than one block in
        // advance. 2,500 missing frames are mixed as 1,024, 1,024 and 452.
        fillStreams(BLOCK_FRAMES);
        const size_t start = _recording.size();
        if (_isRecording)
            _recording.resize(start + 2 * frames);
        _output->mix(_isRecording ? _recording.data() + start : nullptr, frames);
    }
}

void Mixer::fillStreams(size_t frames)
{
    const bool isHeard = _isRecording || _output->device != 0;
    for (const auto& channel : _channels)
        if (channel->_streamDecoder && channel->_isPlaying)
            channel->_streamDecoder->fillRingBuffer(*channel->_voice, frames, isHeard);
}

// Releases the voices of ended sounds, then sends their events. Two loops are needed so that a
// listener finds all channels in their final state and can play new sounds on the released voices.
void Mixer::reportCompletedChannels()
{
    const auto isSounding = [](const auto& channel) { return channel->_voice->state != Voice::ENDED; };
    const auto ended = std::stable_partition(_channels.begin(), _channels.end(), isSounding);
    if (ended == _channels.end())
        return;
    // The channels leave the list before any event is sent, since a listener may call `play`,
    // which changes `_channels`.
    std::vector<Ref<SoundChannel>> complete(ended, _channels.end());
    _channels.erase(ended, _channels.end());
    // Events follow the order in which sounds ended. Sounds that ended at the same frame keep the
    // order in which they started.
    std::ranges::stable_sort(complete, {}, [](const auto& channel) { return channel->_voice->endedAtMixerFrame; });
    for (const auto& channel : complete) {
        // `frame` needs the voice and the sound, so the last position is stored before both are
        // released. A stopped channel has stored its own already.
        if (channel->_isPlaying)
            channel->_endFrame = channel->frame();
        channel->_voice->state = Voice::FREE;
        channel->_voice = nullptr;
        channel->_sound = nullptr;
        channel->_streamDecoder = nullptr;
    }
    for (const auto& channel : complete)
        if (std::exchange(channel->_isPlaying, false))
            channel->send(SoundChannel::COMPLETE);
}

void Mixer::startRecording()
{
    // Keeps frames from before this call out of the recording.
    advanceToNow();
    _isRecording = true;
}

std::vector<float> Mixer::takeRecording()
{
    advanceToNow();
    // Leaves an empty buffer, and recording continues.
    return std::exchange(_recording, {});
}
