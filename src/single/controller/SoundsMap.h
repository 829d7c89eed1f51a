#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"

#include <map>
#include <set>
#include <string>

/// Chooses the music for each screen, loads it, and stores whether the player has switched music or sounds off.
class SoundsMap : public Owner, public Current<SoundsMap> {
public:
    /// The `SOUNDS` table of the game data, with the volume of each sound.
    inline static Static<Value> SOUNDS_CATALOG;

    explicit SoundsMap(EventSender& dispatcher);

    static double getSoundVolume(const std::string& id);
    void loadSounds();
    void initMusic(int map);
    void loadMusicByMap(int map);
    void loadStoryMusic(int map);
    /// Fades out all music until the next screen starts its own.
    void fadeOutMusic();

    static bool musicActive() { return isActive("music"); }
    static bool soundsActive() { return isActive("sounds"); }

private:
    struct MusicTrack {
        std::string id;
        double volume = 1;
    };
    std::set<std::string> _requestedMusic;
    int _lastRequestedMusicMap = 1; // the map whose music was requested last, possibly before the map is shown
    std::map<std::string, double> _trackPositions; // the time at which each track continues, in milliseconds
    bool _isMusicFadedOut = false;                 // from `fadeOutMusic` until the next screen
    bool _isPaused = false;                        // while an ad is shown on iOS
    bool _areSoundsLoaded = false;

    static bool isActive(const char* key);
    static void setActive(const char* key, bool isActive);
    static MusicTrack mapMusic(int map);
    static MusicTrack currentMusic();

    void loadMusic(const MusicTrack& music, bool synch = true);
    void playMusicUnlessFadedOut();
    void applySoundSettings();
    void unloadUnusedMusic();
    void storeTrackPositions(const std::string& except = "");
    void onScreenUpdate();
    void playCurrentMusic();
    void toggleMusic();
    void toggleSounds();
    void pauseSounds();
    void unPauseSounds();
};
