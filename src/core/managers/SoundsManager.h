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

/// Every sound of the game by its id, alone and in categories: all effects, all music. Where an operation takes an id
/// it also takes a category; the empty id is everything together.
class SoundsManager : public Owner, public Current<SoundsManager> {
public:
    static constexpr int TIMER_STEP = 20; // milliseconds
    static constexpr const char* SOUNDS_CATEGORY = "allSounds";
    static constexpr const char* MUSIC_CATEGORY = "allMusic";
    static constexpr const char* BUTTON_SOUND = "buttonSound";
    static constexpr int WITHOUT_END = 99999; // passes

    inline static Static<int> SOUNDS_REV{0};

    SoundsManager() = default;
    /// Nothing plays on without it.
    ~SoundsManager() override;

    /// Registers music by its path. It can be played while it still loads; `callBack` comes when it is here.
    bool loadSound(const Owner& owner, const std::string& id, const std::string& path, double volume = 1,
                   bool synch = false, std::function<void()> callBack = {});
    /// A synchronised sound never plays twice at once.
    bool loadSound(const std::string& id, Ref<Sound> sound, double volume = 1, bool synch = false);
    /// Registers the clips of a packaged library, "/assets/sounds/SoundsM": those of the catalogue, by id with `volume`
    /// and `synch`, or all.
    void loadSoundsPackage(const Owner& owner, const std::string& path, std::function<void()> onComplete = {},
                           const Value& catalog = {});
    bool unloadSound(const std::string& id);
    /// A sound is in one category at a time.
    bool addCategory(const std::string& categoryId, const std::vector<std::string>& soundIds);

    /// As long as somebody holds what it gives, the sound begins at once when it is played; others may be a moment
    /// late.
    Sound::Ready prepareSound(const std::string& id) const;
    /// Volume 0 is the sound's own; `loops` 0 plays on and on. None when it is muted or unknown. Asked for again within
    /// a blink, it is one sound.
    Ref<SoundChannel> playSound(const std::string& id, double volume = 0, double offset = 0, int loops = 1);
    /// Plays from start to end, in milliseconds, so many times.
    Ref<SoundChannel> playSoundRange(const std::string& id, double volume = 0, double start = 0, double end = -1,
                                     int loops = 1);
    /// Where it stopped, or -1 if it did not play.
    double pauseSound(const std::string& id);
    Ref<SoundChannel> resumeSound(const std::string& id);
    void stopSound(const std::string& id);
    /// Grows silent and stops.
    void fadeSound(const std::string& id, double targetVolume = 0, double duration = 1000);
    /// Grows from where it is to its own volume, also when it was fading.
    void swellSound(const std::string& id, double duration = 1000);
    void stopAllSounds();
    void fadeAllSound() { fadeAllSoundExcept(""); }
    void fadeAllSoundExcept(const std::string& id);
    /// Each other music ends after so many seconds.
    void stopAllMusicExcept(const std::string& id, double delay = 3);

    void setVolume(double volume, const std::string& id = "");
    void muteSound(bool mute, const std::string& id = "");
    bool isMute(const std::string& id = "") const;
    void toggleSound(const std::string& id = "") { muteSound(!isMute(id), id); }

    /// Milliseconds, or -1.
    double getPosition(const std::string& id) const;
    Ref<SoundChannel> getChannel(const std::string& id) const;
    /// Of the present play, or -1.
    double getVolume(const std::string& id) const;
    bool isPlaying(const std::string& id) const { return static_cast<bool>(getChannel(id)); }
    bool isFading(const std::string& id) const;
    bool hasSound(const std::string& id) const { return _sounds.contains(id); }

    /// Told of each sound that begins: for whoever wants to know what the game plays.
    std::function<void(const std::string& id, const SoundChannel& channel)> onPlay;

private:
    static constexpr double LONG_AGO = -1;
    struct GameSound {
        Ref<Sound> sound;
        Ref<SoundChannel> channel;
        double volume = 1;
        bool muted = false;
        int loops = 1;
        double start = 0;
        double end = -1;
        double position = 0;
        bool synchronized = false;
        double fading = 0; // how much quieter with each step; below 0 it grows louder
        double begun = LONG_AGO;
        DelayedCall stopping;
    };
    std::map<std::string, GameSound> _sounds;
    std::map<std::string, std::vector<std::string>> _categories;
    int _packagesUnderWay = 0; // what is asked for meanwhile may lie in one of them
    double _masterVolume = 1;
    Timer _tick;

    std::vector<std::string> soundsOf(const std::string& id) const;
    Ref<SoundChannel> begin(const std::string& id, GameSound& sound, double start);
    void tick();
    void stop(GameSound& sound);
    void endPass(const std::string& id, GameSound& sound);
    void startTick();
};
