/*
 * Registers sounds under ids, groups them in categories, and plays, fades, mutes and stops them by
 * either kind of id. `loadSound` and `loadSoundsPackage` fill `_sounds`; `playSound` looks an
 * entry up there, and `startChannel` stores the channel that plays it. Methods that take a
 * category go through `resolveSoundIds`. Fades and partial playback advance in `updateChannels`,
 * which a shared timer calls only while some sound needs it. A sound that ends goes through
 * `stopOrRepeat`, which starts it again if a part has repetitions left.
 */
#include "managers/SoundsManager.h"

#include "base/Missing.h"
#include "managers/AssetsManager.h"
#include "sound/Mixer.h"
#include "time/Clock.h"
#include "utils/LogUtil.h"

#include <algorithm>

namespace {

constexpr double MIN_SOUND_RESTART_INTERVAL = 0.04; // a sound can't be started again for this many seconds

/// Removes the revision from an address, since files that come with the game have none.
std::string removeRevision(const std::string& address)
{
    // Without a '?', `find` returns `npos` and the whole address is kept.
    return address.substr(0, address.find('?'));
}

} // namespace

SoundsManager::~SoundsManager()
{
    if (Mixer::exists())
        stopAllSounds();
}

// Returns false if the id is taken, before any stream is created. True only means that the sound
// is registered: a failure to load is logged later, and the entry stays.
bool SoundsManager::loadSound(const Owner& owner, const std::string& id, const std::string& path, double volume,
                              bool synch, std::function<void()> callBack)
{
    if (_sounds.contains(id) || _categories.contains(id))
        return false;
    const std::string& remote = AssetsManager::REMOTE_BASE_PATH;
    const std::string file = AssetsManager::completePath(path, "", SOUNDS_REV);
    const Ref<SoundStream> stream = SoundStream::load(file, remote.starts_with("http") ? remote : "");
    if (callBack)
        stream->addListener<SoundStream::Event>(SoundStream::SOUND_LOADED, owner,
                                                [callBack = std::move(callBack)](const auto&) { callBack(); });
    stream->addListener<SoundStream::Event>(SoundStream::FAILED, *this,
                                            [file](const auto&) { LogUtil::log("Sound IO Error", file); });
    return loadSound(id, Ref<Sound>(stream), volume, synch);
}

bool SoundsManager::loadSound(const std::string& id, Ref<Sound> sound, double volume, bool synch)
{
    // Sounds and categories share one set of ids, because the other methods accept either and must
    // be able to tell them apart.
    if (!sound || _sounds.contains(id) || _categories.contains(id))
        return false;
    GameSound& made = _sounds[id];
    made.sound = std::move(sound);
    made.volume = volume;
    made.synchronized = synch;
    // A new sound starts in the general category; a later `addCategory` moves it to another one.
    return addCategory(SOUNDS_CATEGORY, {id});
}

// With a record as `catalog`, loads only the sounds listed there, with their volumes (1 by
// default); otherwise loads every sound of the library. Sounds whose ids are taken are skipped. If
// the library can't be loaded, `onComplete` is not called.
void SoundsManager::loadSoundsPackage(const Owner& owner, const std::string& path, std::function<void()> onComplete,
                                      const Value& catalog)
{
    const std::string address = AssetsManager::completePath(path, AssetsManager::BASE_PATH, SOUNDS_REV);
    ++_loadingPackageCount;
    // The revision has to go before the extension is added: "sfx/ui?r=3" becomes "sfx/ui.zip", not
    // "sfx/ui?r=3.zip".
    SoundLibrary::load(removeRevision(address) + ".zip", *this,
                       [this, life = owner.lifetime(), onComplete, catalog](const Ref<SoundLibrary>& library) {
                           // Counted down before the check for failure, since otherwise
                           // `playSoundRange` would never report missing sounds again after a
                           // failed package.
                           --_loadingPackageCount;
                           if (!library)
                               return LogUtil::log("Sound loading failed!");
                           if (catalog.isRecord()) {
                               for (const auto& [id, entry] : catalog.members())
                                   if (!library->sound(id))
                                       LogUtil::log("The sound library has no " + std::string(id));
                                   else
                                       loadSound(std::string(id), library->sound(id),
                                                 entry.has("volume") ? entry["volume"].number() : 1,
                                                 static_cast<bool>(entry["synch"]));
                           } else {
                               for (const std::string& id : library->names())
                                   loadSound(id, library->sound(id));
                           }
                           // The end of `owner` only suppresses the callback; the sounds are
                           // registered all the same.
                           if (onComplete && !life.hasEnded())
                               onComplete();
                       });
}

bool SoundsManager::unloadSound(const std::string& id)
{
    // Has to come before the entry is erased, because `stopSound` only finds registered sounds.
    stopSound(id);
    for (auto& [category, ids] : _categories)
        std::erase(ids, id);
    return _sounds.erase(id) > 0;
}

// Adds sounds to a category, which is created if needed. Returns false if the id belongs to a
// sound.
bool SoundsManager::addCategory(const std::string& categoryId, const std::vector<std::string>& soundIds)
{
    if (_sounds.contains(categoryId))
        return false;
    std::vector<std::string>& members = _categories[categoryId];
    for (const std::string& id : soundIds) {
        // Takes the id out of every category, including this one, so that a sound is in one
        // category at most and is listed there once, even if `soundIds` contains it twice.
        for (auto& [category, ids] : _categories)
            std::erase(ids, id);
        members.push_back(id);
    }
    return true;
}

/// Returns the ids of all sounds of a category. If the id is that of a sound, returns only this id.
std::vector<std::string> SoundsManager::resolveSoundIds(const std::string& id) const
{
    if (_sounds.contains(id))
        return {id};
    const auto category = _categories.find(id);
    std::vector<std::string> ids = category == _categories.end() ? std::vector<std::string>() : category->second;
    // Categories may list ids without a sound. Callers use `_sounds[each]`, which would create
    // empty entries for them.
    std::erase_if(ids, [this](const std::string& member) { return !_sounds.contains(member); });
    return ids;
}

Sound::Prepared SoundsManager::prepareSound(const std::string& id) const
{
    const auto found = _sounds.find(id);
    return found == _sounds.end() || found->second.muted ? nullptr : found->second.sound->prepare();
}

Ref<SoundChannel> SoundsManager::playSound(const std::string& id, double volume, double offset, int loops)
{
    return playSoundRange(id, volume, offset, -1, loops);
}

// Plays the part from `start` to `end`; an `end` of -1 plays to the end of the sound. The volume,
// range and loops are stored in the entry, since repetitions and `resumeSound` need them.
Ref<SoundChannel> SoundsManager::playSoundRange(const std::string& id, double volume, double start, double end,
                                                int loops)
{
    const auto found = _sounds.find(id);
    if (found == _sounds.end()) {
        // While a package is loading, the id may still be registered, so it is not reported as
        // missing.
        if (!id.empty() && !_sounds.empty() && _loadingPackageCount == 0)
            Missing::report("sound", id);
        return nullptr;
    }
    GameSound& sound = found->second;
    // Here the request is dropped and its volume and range are ignored. A sound started at 10.00 s
    // is not started again at 10.03 s, but is at 10.05 s unless it is synchronized and still has a
    // channel. The result can be null if the sound has already ended.
    if ((sound.synchronized && sound.channel) ||
        Clock::current().seconds() < sound.lastStartTime + MIN_SOUND_RESTART_INTERVAL)
        return sound.channel;
    if (sound.muted)
        return nullptr;
    sound.start = start;
    sound.end = end;
    sound.loops = loops > 0 ? loops : ENDLESS_LOOPS;
    // A given volume also applies to later calls that pass 0.
    if (volume > 0)
        sound.volume = volume;
    return startChannel(id, sound, start);
}

Ref<SoundChannel> SoundsManager::startChannel(const std::string& id, GameSound& sound, double start)
{
    // The channel repeats whole sounds itself. A part is played once per channel, and
    // `stopOrRepeat` starts the next repetition: with 3 loops, `stop` counts down to 2, 1 and 0,
    // so the part is heard three times.
    const Ref<SoundChannel> channel = sound.sound->play(sound.volume, start, sound.end == -1 ? sound.loops : 1);
    if (!channel) {
        LogUtil::log("Sound Error: " + id);
        return nullptr;
    }
    sound.channel = channel;
    sound.fading = 0;
    sound.lastStartTime = Clock::current().seconds();
    if (onPlay)
        onPlay(id, *channel);
    channel->addListener<SoundChannel::Event>(
        SoundChannel::COMPLETE, *this, [this, id, own = channel.get()](const auto&) {
            // The sound may have been unloaded or started on a newer channel meanwhile, so it is
            // looked up again, and an older channel must not end the newer one.
            if (const auto ended = _sounds.find(id); ended != _sounds.end() && ended->second.channel == own)
                stopOrRepeat(id, ended->second);
        });
    // The channel isn't told where the part ends, so the timer has to watch its position.
    if (sound.end != -1)
        startChannelTimer();
    return channel;
}

void SoundsManager::startChannelTimer()
{
    if (!_timer.isRunning())
        _timer = repeat(std::chrono::milliseconds(TIMER_STEP), &SoundsManager::updateChannels);
}

/// Changes volumes and ends sounds of which only a part is played. The timer stops when no sound needs it.
void SoundsManager::updateChannels()
{
    bool isNeeded = false;
    for (auto& [id, sound] : _sounds) {
        if (!sound.channel)
            continue;
        if (sound.fading != 0) {
            // A positive `fading` is subtracted until the volume reaches 0, a negative one raises
            // it to the sound's own volume. At 0.05 with a `fading` of 0.08 the result would be
            // -0.03, so the volume is set to 0 and the fade ends.
            const double volume = sound.channel->volume() - sound.fading, end = sound.fading > 0 ? 0 : sound.volume;
            const bool hasEnded = sound.fading > 0 ? volume <= end : volume >= end;
            sound.channel->setVolume(hasEnded ? end : volume);
            if (hasEnded)
                sound.fading = 0;
            // Calls `stop` rather than `stopOrRepeat`, so that a faded-out part does not start
            // again.
            if (hasEnded && end == 0)
                stop(sound);
        }
        if (sound.channel && sound.end != -1 && sound.channel->position() > sound.end)
            stopOrRepeat(id, sound);
        isNeeded |= sound.channel && (sound.fading != 0 || sound.end != -1);
    }
    if (!isNeeded)
        _timer.stop();
}

/// Ends one repetition of a sound. If only a part of the sound is played and repetitions are left, starts that part
/// again; a fade-out continues at the present volume.
void SoundsManager::stopOrRepeat(const std::string& id, GameSound& sound)
{
    // Both values are read first, because `stop` drops the channel and `startChannel` resets the
    // fade and begins at the sound's full volume.
    const double volume = sound.channel->volume(), fading = sound.fading;
    stop(sound);
    if (sound.end == -1 || sound.loops <= 0 || sound.muted)
        return;
    const Ref<SoundChannel> next = startChannel(id, sound, sound.start);
    if (!next || fading == 0)
        return;
    next->setVolume(volume);
    sound.fading = fading;
}

void SoundsManager::stop(GameSound& sound)
{
    if (!sound.channel)
        return;
    sound.channel->stop();
    sound.channel = nullptr;
    // A stopped sound resumes from its beginning, unlike a paused one.
    sound.position = 0;
    --sound.loops;
}

void SoundsManager::stopSound(const std::string& id)
{
    for (const std::string& each : resolveSoundIds(id)) {
        stop(_sounds[each]);
        // Lets the sound be started again at once, without waiting for the minimum interval.
        _sounds[each].lastStartTime = NEVER_STARTED;
    }
}

// Stops the channel but remembers its position for `resumeSound`. Returns that position, or -1 if
// the sound has no channel. Doesn't use `stop`, which would reset the position and use up a
// repetition.
double SoundsManager::pauseSound(const std::string& id)
{
    const double position = getPosition(id);
    if (position < 0)
        return -1;
    GameSound& sound = _sounds[id];
    sound.channel->stop();
    sound.channel = nullptr;
    sound.position = position;
    sound.lastStartTime = NEVER_STARTED;
    return position;
}

Ref<SoundChannel> SoundsManager::resumeSound(const std::string& id)
{
    const auto sound = _sounds.find(id);
    if (sound == _sounds.end())
        return nullptr;
    // Volume 0 keeps the sound's own volume.
    return playSoundRange(id, 0, sound->second.position, sound->second.end, sound->second.loops);
}

// `duration` is in milliseconds, like `TIMER_STEP`. Fading from 0.8 to 0 over ten timer steps
// lowers the volume by 0.08 per step.
void SoundsManager::fadeSound(const std::string& id, double targetVolume, double duration)
{
    for (const std::string& each : resolveSoundIds(id)) {
        GameSound& sound = _sounds[each];
        if (!sound.channel)
            continue;
        const double step = (sound.channel->volume() - targetVolume) * TIMER_STEP / duration;
        sound.fading = std::max(sound.fading, step); // a second call must not make the fade slower
        if (targetVolume > 0)
            sound.volume = targetVolume;
        if (sound.channel->volume() == 0)
            stop(sound); // a muted sound is stopped immediately; otherwise it could be heard again when it is unmuted
    }
    startChannelTimer();
}

// Raises the volume from its present level, not from 0. The speed is that of a fade over the full
// volume: 0.5 over ten steps gives a `fading` of -0.05, and a sound already at 0.3 arrives after
// about four steps.
void SoundsManager::fadeInSound(const std::string& id, double duration)
{
    for (const std::string& each : resolveSoundIds(id))
        if (GameSound& sound = _sounds[each]; sound.channel && !sound.muted)
            sound.fading = -sound.volume * TIMER_STEP / duration;
    startChannelTimer();
}

void SoundsManager::stopAllSounds()
{
    for (const auto& [id, sound] : _sounds)
        stopSound(id);
}

// `id` has to be that of a sound; a category's id would exclude nothing.
void SoundsManager::fadeAllSoundExcept(const std::string& id)
{
    for (const auto& [each, sound] : _sounds)
        if (each != id)
            fadeSound(each);
}

void SoundsManager::stopAllMusicExcept(const std::string& id, double delay)
{
    for (const std::string& each : resolveSoundIds(MUSIC_CATEGORY)) {
        DelayedCall& stopping = _sounds[each].delayedStop;
        // Also cancels the stop of the music that is to stay. If the music changes from one piece
        // to another and back within the delay, the first piece plays on.
        stopping.cancel();
        if (each != id)
            stopping = later(delay, [this, each] { stopSound(each); });
    }
}

// An empty id sets the volume of the whole mixer, which is remembered so that `muteSound` can
// restore it. A muted sound only stores its new volume and gets it when it is unmuted.
void SoundsManager::setVolume(double volume, const std::string& id)
{
    if (id.empty()) {
        _masterVolume = volume;
        Mixer::current().setVolume(volume);
    }
    for (const std::string& each : resolveSoundIds(id)) {
        GameSound& sound = _sounds[each];
        sound.volume = volume;
        if (sound.channel && !sound.muted)
            sound.channel->setVolume(volume);
    }
}

void SoundsManager::muteSound(bool mute, const std::string& id)
{
    if (id.empty())
        Mixer::current().setVolume(mute ? 0 : _masterVolume);
    for (const std::string& each : resolveSoundIds(id)) {
        GameSound& sound = _sounds[each];
        sound.muted = mute;
        // Ends a fade-in, which would make a muted sound audible again, but keeps a fade-out:
        // -0.05 becomes 0, while 0.08 stays.
        sound.fading = std::max(0.0, sound.fading);
        if (sound.channel)
            sound.channel->setVolume(mute ? 0 : sound.volume);
    }
}

bool SoundsManager::isMute(const std::string& id) const
{
    if (id.empty())
        return Mixer::current().volume() == 0;
    const std::vector<std::string> ids = resolveSoundIds(id);
    // `all_of` is true for an empty list, so a category without loaded sounds counts as muted. The
    // first condition makes the result false for unknown ids.
    return (_sounds.contains(id) || _categories.contains(id)) &&
           std::ranges::all_of(ids, [this](const std::string& each) { return _sounds.at(each).muted; });
}

Ref<SoundChannel> SoundsManager::getChannel(const std::string& id) const
{
    const auto sound = _sounds.find(id);
    return sound == _sounds.end() ? nullptr : sound->second.channel;
}

// Returns -1 without a channel, since 0 is a valid position; `pauseSound` relies on this.
double SoundsManager::getPosition(const std::string& id) const
{
    const Ref<SoundChannel> channel = getChannel(id);
    return channel ? channel->position() : -1;
}

double SoundsManager::getVolume(const std::string& id) const
{
    const Ref<SoundChannel> channel = getChannel(id);
    return channel ? channel->volume() : -1;
}

// Only true for fade-outs, because fade-ins have a negative `fading`.
bool SoundsManager::isFading(const std::string& id) const
{
    const auto sound = _sounds.find(id);
    return sound != _sounds.end() && sound->second.channel && sound->second.fading > 0;
}
