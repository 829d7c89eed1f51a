#include "sound/Mixer.h"

#include "sound/Resampler.h"
#include "sound/SoundChannel.h"
#include "sound/SoundFeed.h"
#include "sound/SoundTake.h"
#include "sound/Voice.h"
#include "time/Clock.h"

#include <SDL.h>
#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr size_t BLOCK = 1024;            // audio frames per step if there is no sound device
constexpr size_t DEVICE_BLOCK = 512;      // audio frames (12 ms); more would delay sounds after a tap
constexpr size_t AHEAD = Resampler::RATE; // streams are decoded one second in advance

/// Compresses loud samples so that they stay below 1, and leaves others unchanged. Prevents distortion.
float limit(float sample)
{
    constexpr float KNEE = 0.8f;
    const float loud = std::abs(sample) - KNEE;
    if (loud <= 0)
        return sample;
    return std::copysign(KNEE + (1 - KNEE) * loud / (loud + 1 - KNEE), sample);
}

} // namespace

/// The part of the mixer that runs on the sound device's thread. It must not wait, allocate memory or read files, since
/// the sound would be interrupted.
struct Mixer::Output {
    SDL_AudioDeviceID device = 0;
    std::array<Voice, 128> voices;
    std::atomic<float> volume = 1;
    Gain gain;
    uint64_t mixed = 0; // audio frames since the start

    Output() { gain.start(1); }

    /// Writes the next audio frames to `out`. If it is null, the positions of the sounds advance without output.
    void mix(float* out, size_t frames)
    {
        for (Voice& voice : voices)
            if (voice.state.load(std::memory_order_acquire) == Voice::PLAYING)
                voice.mix(out, frames, mixed);
        mixed += frames;
        gain.aim(volume.load(std::memory_order_relaxed));
        if (!out)
            return gain.start(volume);
        for (size_t i = 0; i < frames; ++i) {
            const float loud = gain.next();
            out[2 * i] = limit(loud * out[2 * i]);
            out[2 * i + 1] = limit(loud * out[2 * i + 1]);
        }
    }

    static void fill(void* output, Uint8* bytes, int size)
    {
        auto* out = reinterpret_cast<float*>(bytes);
        std::memset(bytes, 0, static_cast<size_t>(size));
        static_cast<Output*>(output)->mix(out, static_cast<size_t>(size) / (2 * sizeof(float)));
    }

    void open()
    {
        SDL_AudioSpec wanted{};
        wanted.freq = Resampler::RATE;
        wanted.format = AUDIO_F32SYS;
        wanted.channels = 2;
        wanted.samples = DEVICE_BLOCK;
        wanted.callback = &Output::fill;
        wanted.userdata = this;
        if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0)
            return;
        device = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
        if (device == 0)
            return SDL_QuitSubSystem(SDL_INIT_AUDIO);
        SDL_PauseAudioDevice(device, 0);
    }

    ~Output()
    {
        if (device == 0)
            return;
        SDL_CloseAudioDevice(device);
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }
};

Mixer::Mixer() : _output(std::make_unique<Output>()), _clockStart(Clock::current().seconds())
{
    if (!Clock::current().isHeld())
        _output->open();
}

Mixer::~Mixer()
{
    _output.reset(); // first, because this ends the device's thread
    for (const auto& channel : _channels) {
        channel->_isPlaying = false;
        channel->_voice = nullptr;
    }
}

void Mixer::setVolume(double volume)
{
    if (std::isnan(volume))
        return;
    catchUp();
    _volume = std::clamp(volume, 0.0, 1.0);
    _output->volume = static_cast<float>(_volume);
}

uint64_t Mixer::frameAt(double milliseconds)
{
    constexpr double A_DAY = 86'400'000;
    return milliseconds > 0 ? std::llround(std::min(milliseconds, A_DAY) * Resampler::RATE / 1000) : 0;
}

Voice* Mixer::findFreeVoice()
{
    for (Voice& voice : _output->voices)
        if (voice.state.load(std::memory_order_acquire) == Voice::FREE)
            return &voice;
    return nullptr;
}

Ref<SoundChannel> Mixer::play(Take sound, double volume, double position, int times)
{
    catchUp();
    Voice* voice = findFreeVoice();
    if (!voice)
        return nullptr;
    const auto channel = Ref<SoundChannel>::own(::new SoundChannel);
    channel->_start = frameAt(position);
    channel->_voice = voice;
    voice->written = 0;
    voice->isWhole = false;
    if (sound)
        give(*channel, std::move(sound), times);
    start(channel, *voice, volume);
    return channel;
}

void Mixer::give(SoundChannel& channel, Take sound, int times)
{
    Voice& voice = *channel._voice;
    const uint64_t length = sound->frames();
    channel._start = std::min(channel._start, length);
    voice.samples = sound->samples.data();
    voice.channels = sound->channels;
    voice.length = length;
    voice.first = channel._start;
    channel._take = std::move(sound);
    voice.written = length * static_cast<uint64_t>(times) - channel._start;
    voice.isWhole = true;
}

Ref<SoundChannel> Mixer::play(std::unique_ptr<SoundFeed> feed, double volume, double position)
{
    catchUp();
    Voice* voice = findFreeVoice();
    if (!voice)
        return nullptr;
    const auto channel = Ref<SoundChannel>::own(::new SoundChannel);
    channel->_start = frameAt(position);
    feed->connect(*voice);
    channel->_feed = std::move(feed);
    start(channel, *voice, volume);
    return channel;
}

void Mixer::start(const Ref<SoundChannel>& channel, Voice& voice, double volume)
{
    channel->_voice = &voice;
    channel->setVolume(volume);
    voice.volume = static_cast<float>(channel->_volume);
    channel->_isPlaying = true;
    _channels.push_back(channel);
    voice.start(channel->_feed || channel->_start > 0);
}

void Mixer::update()
{
    if (_output->device != 0)
        fillStreams(AHEAD);
    else
        catchUp();
    tellComplete();
}

/// If there is no sound device: advances all sounds to the current time.
void Mixer::catchUp()
{
    if (_output->device != 0)
        return;
    const double now = Clock::current().seconds(),
                 behind = now - _clockStart - static_cast<double>(_output->mixed) / Resampler::RATE;
    if (behind > 1) // the program was suspended; a sound device would have paused, too
        _clockStart += behind;
    const auto end = static_cast<uint64_t>(std::llround((now - _clockStart) * Resampler::RATE));
    if (_channels.empty() && !_isRecording)
        _output->mixed = std::max(_output->mixed, end);
    while (_output->mixed < end) {
        const size_t frames = std::min<uint64_t>(BLOCK, end - _output->mixed);
        fillStreams(BLOCK);
        const size_t start = _record.size();
        if (_isRecording)
            _record.resize(start + 2 * frames);
        _output->mix(_isRecording ? _record.data() + start : nullptr, frames);
    }
}

void Mixer::fillStreams(size_t frames)
{
    const bool isHeard = _isRecording || _output->device != 0;
    for (const auto& channel : _channels)
        if (channel->_feed && channel->_isPlaying)
            channel->_feed->fill(*channel->_voice, frames, isHeard);
}

void Mixer::tellComplete()
{
    const auto isSounding = [](const auto& channel) { return channel->_voice->state != Voice::ENDED; };
    const auto ended = std::stable_partition(_channels.begin(), _channels.end(), isSounding);
    if (ended == _channels.end())
        return;
    std::vector<Ref<SoundChannel>> complete(ended, _channels.end());
    _channels.erase(ended, _channels.end());
    std::ranges::stable_sort(complete, {}, [](const auto& channel) { return channel->_voice->endedAt; });
    for (const auto& channel : complete) {
        if (channel->_isPlaying)
            channel->_end = channel->frame();
        channel->_voice->state = Voice::FREE;
        channel->_voice = nullptr;
        channel->_take = nullptr;
        channel->_feed = nullptr;
    }
    for (const auto& channel : complete)
        if (std::exchange(channel->_isPlaying, false))
            channel->send(SoundChannel::COMPLETE);
}

void Mixer::record()
{
    catchUp();
    _isRecording = true;
}

std::vector<float> Mixer::takeRecord()
{
    catchUp();
    return std::exchange(_record, {});
}
