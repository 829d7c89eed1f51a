#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"

#include <map>
#include <set>
#include <string>

/// Which music plays where, and whether the player wants to hear it.
class SoundsMap : public Owner, public Current<SoundsMap> {
public:
    /// The game data's `SOUNDS`: volume and more of each effect.
    inline static Static<Value> SOUNDS_CATALOG;

    explicit SoundsMap(EventSender& dispatcher);

    static double getSoundVolume(const std::string& id);
    void loadSounds();
    /// Everything that is heard on a map and in its levels.
    void initMusic(int map);
    void loadMusicByMap(int map);
    void loadStoryMusic(int map);
    /// All music grows silent until the next screen has its own.
    void fadeMusic();

    /// The player's switches.
    static bool musicActive() { return isActive("music"); }
    static bool soundsActive() { return isActive("sounds"); }

private:
    struct Music {
        std::string id;
        double volume = 1;
    };
    std::set<std::string> _requested;
    int _nextMap = 1;                      // whose music was asked for last, ahead of its map
    std::map<std::string, double> _places; // where each tune goes on
    bool _isSilent = false;                // until there is another screen
    bool _isPaused = false;                // while an iPhone shows an advert
    bool _areSoundsLoaded = false;

    static bool isActive(const char* key);
    static void setActive(const char* key, bool isActive);
    static Music mapMusic(int map);
    static Music currentMusic();

    void loadMusic(const Music& music, bool synch = true);
    void playUnlessSilent();
    void applySwitches();
    void dropOtherMusic();
    void keepPlaces(const std::string& except = "");
    void onScreenUpdate();
    void playCurrentMusic();
    void toggleMusic();
    void toggleSounds();
    void pauseSounds();
    void unPauseSounds();
};
