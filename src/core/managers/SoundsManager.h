#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "sound/SoundChannel.h"
#include "sound/SoundLibrary.h"
#include "sound/SoundStream.h"
#include "time/Timer.h"
#include "tween/Tween.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

/// Plays all sounds and all music by id. Every function that takes the id of a sound also takes that of a category, for
/// all its sounds. `setVolume`, `muteSound` and `isMute` also take "" for the whole game.
class SoundsManager : public Owner, public Current<SoundsManager> {
public:
    static constexpr int TIMER_STEP = 20; // milliseconds between two changes of the volume during a fade
    static constexpr const char* SOUNDS_CATEGORY = "allSounds";
    static constexpr const char* MUSIC_CATEGORY = "allMusic";
    static constexpr const char* BUTTON_SOUND = "buttonSound";
    static constexpr int ENDLESS_LOOPS = 99999; // how often a sound is repeated if it shall never end

    inline static Static<int> SOUNDS_REV{0};

    SoundsManager() = default;
    /// Stops all sounds.
    ~SoundsManager() override;

    /// Registers a file with music. It can be played before it is completely loaded; `callBack` is called after that.
    bool loadSound(const Owner& owner, const std::string& id, const std::string& path, double volume = 1,
                   bool synch = false, std::function<void()> callBack = {});
    /// With `synch`, the sound can't be started again while it is playing.
    bool loadSound(const std::string& id, Ref<Sound> sound, double volume = 1, bool synch = false);
    /// Registers the sounds of a library that comes with the game, such as "/assets/sounds/SoundsM". `catalog` lists
    /// the ids of the sounds to register, each with `volume` and `synch`; without it, all are registered.
    void loadSoundsPackage(const Owner& owner, const std::string& path, std::function<void()> onComplete = {},
                           const Value& catalog = {});
    bool unloadSound(const std::string& id);
    /// Adds sounds to a category and removes them from all others.
    bool addCategory(const std::string& categoryId, const std::vector<std::string>& soundIds);

    /// Decodes a sound in advance, so that it starts without a delay when it is played. Keep the returned object until
    /// then.
    Sound::Prepared prepareSound(const std::string& id) const;
    /// Starts a sound at `offset` milliseconds. Volume 0 uses the sound's own volume; `loops` 0 repeats it without end.
    /// Returns null if the sound is muted or unknown. A sound that was started less than 40 ms ago is not started
    /// again.
    Ref<SoundChannel> playSound(const std::string& id, double volume = 0, double offset = 0, int loops = 1);
    /// Plays the part from `start` to `end` milliseconds, `loops` times.
    Ref<SoundChannel> playSoundRange(const std::string& id, double volume = 0, double start = 0, double end = -1,
                                     int loops = 1);
    /// Returns the position in milliseconds, or -1 if the sound was not playing.
    double pauseSound(const std::string& id);
    Ref<SoundChannel> resumeSound(const std::string& id);
    void stopSound(const std::string& id);
    /// Fades a sound out and stops it. The volume falls to `targetVolume` within `duration` milliseconds, and then at
    /// the same speed to silence.
    void fadeSound(const std::string& id, double targetVolume = 0, double duration = 1000);
    /// Raises the volume of a playing sound to its own volume, within `duration` milliseconds. Ends a fade-out.
    void fadeInSound(const std::string& id, double duration = 1000);
    void stopAllSounds();
    void fadeAllSound() { fadeAllSoundExcept(""); }
    void fadeAllSoundExcept(const std::string& id);
    /// Stops all other music after `delay` seconds.
    void stopAllMusicExcept(const std::string& id, double delay = 3);

    void setVolume(double volume, const std::string& id = "");
    void muteSound(bool mute, const std::string& id = "");
    bool isMute(const std::string& id = "") const;
    void toggleSound(const std::string& id = "") { muteSound(!isMute(id), id); }

    /// The position in milliseconds, or -1 if the sound is not playing.
    double getPosition(const std::string& id) const;
    Ref<SoundChannel> getChannel(const std::string& id) const;
    /// The present volume, or -1 if the sound is not playing.
    double getVolume(const std::string& id) const;
    bool isPlaying(const std::string& id) const { return static_cast<bool>(getChannel(id)); }
    bool isFading(const std::string& id) const;
    bool hasSound(const std::string& id) const { return _sounds.contains(id); }

    /// Called when a sound starts. For tests and debug output.
    std::function<void(const std::string& id, const SoundChannel& channel)> onPlay;

private:
    static constexpr double NEVER_STARTED = -1; // for `lastStartTime`: the sound may be started again immediately
    struct GameSound {
        Ref<Sound> sound;
        Ref<SoundChannel> channel;
        double volume = 1;
        bool muted = false;
        int loops = 1;
        double start = 0;
        double end = -1;
        double position = 0; // where the sound was paused, in milliseconds
        bool synchronized = false;
        double fading = 0;                    // by how much the volume falls in each `TIMER_STEP`; negative if it rises
        double lastStartTime = NEVER_STARTED; // in seconds; the sound can't be started again directly after this
        DelayedCall delayedStop;              // stops the sound some seconds after a call of `stopAllMusicExcept`
    };
    std::map<std::string, GameSound> _sounds;
    std::map<std::string, std::vector<std::string>> _categories;
    int _loadingPackageCount =
        0; // number of sound libraries that are being loaded; meanwhile an unknown sound is no error
    double _masterVolume = 1;
    Timer _timer;

    std::vector<std::string> resolveSoundIds(const std::string& id) const;
    Ref<SoundChannel> startChannel(const std::string& id, GameSound& sound, double start);
    void updateChannels();
    void stop(GameSound& sound);
    void stopOrRepeat(const std::string& id, GameSound& sound);
    void startChannelTimer();
};
