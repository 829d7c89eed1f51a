#include "controller/SoundsMap.h"

#include "controller/Wiring.h"
#include "events/SoundEvent.h"
#include "managers/SoundsManager.h"
#include "managers/StorageManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "utils/DeviceUtil.h"

#include <algorithm>

static const Wiring::Tuning tuning{[](const Value& data) { SoundsMap::SOUNDS_CATALOG = data["SOUNDS"]; }};

namespace {

/// The numbers of the tracks of each map; later maps share those of earlier ones.
struct MapMusic {
    int track;
    double mapVolume;
    int story;
};
constexpr MapMusic MAPS[] = {{1, 0.5, 1}, {2, 0.2, 2}, {3, 0.3, 3}, {4, 0.4, 4}, {5, 0.5, 5},
                             {6, 0.5, 6}, {7, 0.5, 4}, {8, 0.5, 1}, {3, 0.5, 3}, {2, 0.2, 2},
                             {3, 0.3, 3}, {1, 0.5, 1}, {5, 0.5, 5}, {1, 0.5, 1}, {5, 0.5, 5}};
constexpr const char* POI_MUSIC = "poiMusic";
constexpr double OTHERS_ARE_SILENT = 4; // seconds after a change of music
constexpr const char* NORMAL_MODE = "normal";

const MapMusic& musicOf(int map)
{
    return MAPS[std::clamp(map, 1, static_cast<int>(std::size(MAPS))) - 1];
}

std::string track(const char* kind, int number)
{
    return kind + std::to_string(number);
}

} // namespace

SoundsMap::SoundsMap(EventSender& dispatcher)
{
    listen(dispatcher, SoundEvent::UPDATE_SCREEN, &SoundsMap::onScreenUpdate);
    listen(dispatcher, SoundEvent::TOGGLE_MUSIC, &SoundsMap::toggleMusic);
    listen(dispatcher, SoundEvent::TOGGLE_SOUNDS, &SoundsMap::toggleSounds);
    listen(dispatcher, SoundEvent::PAUSE_SOUNDS, &SoundsMap::pauseSounds);
    listen(dispatcher, SoundEvent::UN_PAUSE_SOUNDS, &SoundsMap::unPauseSounds);
}

bool SoundsMap::isActive(const char* key)
{
    const Value stored = StorageManager::current().getUserData()[key];
    return stored.isNone() || static_cast<bool>(stored);
}

void SoundsMap::setActive(const char* key, bool isActive)
{
    StorageManager::current().getUserData().set(key, isActive);
    StorageManager::current().flushData();
}

double SoundsMap::getSoundVolume(const std::string& id)
{
    const Value volume = SOUNDS_CATALOG->operator[](id)["volume"];
    return volume.isNone() ? 1 : volume.number();
}

void SoundsMap::loadSounds()
{
    if (_areSoundsLoaded)
        return;
    const auto onLoaded = [this] {
        _areSoundsLoaded = true;
        if (!soundsActive())
            SoundsManager::current().muteSound(true, SoundsManager::SOUNDS_CATEGORY);
    };
    SoundsManager::current().loadSoundsPackage(*this, "/assets/sounds/SoundsM", onLoaded, SOUNDS_CATALOG);
}

void SoundsMap::initMusic(int map)
{
    loadMusicByMap(map);
    loadMusic({POI_MUSIC});
}

void SoundsMap::loadMusicByMap(int map)
{
    const MapMusic& music = musicOf(map);
    loadMusic({track("mapMusic", music.track), music.mapVolume});
    loadMusic({track("gameMusic", music.track)});
    loadStoryMusic(map);
}

void SoundsMap::loadStoryMusic(int map)
{
    loadMusic({track("storyMusic", musicOf(map).story)}, false);
}

/// A track that streams plays before it is whole, so it is mute from the beginning when the player wants it so.
void SoundsMap::loadMusic(const Music& music, bool synch)
{
    if (!_requested.insert(music.id).second)
        return;
    SoundsManager& sounds = SoundsManager::current();
    sounds.loadSound(*this, music.id, "/assets/sounds/music/" + music.id + ".mp3", music.volume, synch,
                     [this] { onMusicLoaded(); });
    sounds.addCategory(SoundsManager::MUSIC_CATEGORY, {music.id});
    if (!musicActive())
        sounds.muteSound(true, music.id);
}

void SoundsMap::onMusicLoaded()
{
    if (musicActive())
        playCurrentMusic();
}

SoundsMap::Music SoundsMap::currentMusic()
{
    const GameModel& game = GameModel::current();
    const MapMusic& music = musicOf(LevelsModel::SELECTED_MAP);
    if (game.storyStarted())
        return {track("storyMusic", music.story)};
    if (game.gameStarted())
        return {game.mode == NORMAL_MODE ? track("gameMusic", music.track) : POI_MUSIC};
    if (game.mapStarted())
        return {track("mapMusic", music.track), music.mapVolume};
    return {};
}

void SoundsMap::fadeGameMusic()
{
    SoundsManager::current().fadeSound(track("gameMusic", musicOf(LevelsModel::SELECTED_MAP).track));
}

void SoundsMap::onScreenUpdate()
{
    const std::string id = currentMusic().id;
    SoundsManager::current().fadeAllSoundExcept(id);
    SoundsManager::current().stopAllMusicExcept(id);
    playCurrentMusic();
    cancelLater(&SoundsMap::dropOtherMusic);
    later(OTHERS_ARE_SILENT, &SoundsMap::dropOtherMusic);
}

/// Only one world's music stays in memory.
void SoundsMap::dropOtherMusic()
{
    const MapMusic& music = musicOf(LevelsModel::SELECTED_MAP);
    const std::set<std::string> own{track("mapMusic", music.track), track("gameMusic", music.track),
                                    track("storyMusic", music.story), POI_MUSIC};
    SoundsManager& sounds = SoundsManager::current();
    std::erase_if(_requested, [&](const std::string& id) {
        return !own.contains(id) && !sounds.isPlaying(id) && sounds.unloadSound(id);
    });
}

void SoundsMap::playCurrentMusic()
{
    const Music music = currentMusic();
    SoundsManager& sounds = SoundsManager::current();
    if (music.id.empty() || !sounds.hasSound(music.id) || sounds.isMute(music.id))
        return;
    if (sounds.isFading(music.id)) // it was to go, and is wanted again
        sounds.stopSound(music.id);
    if (!sounds.isPlaying(music.id))
        sounds.playSound(music.id, music.volume, 0, 0);
}

void SoundsMap::toggleMusic()
{
    SoundsManager::current().toggleSound(SoundsManager::MUSIC_CATEGORY);
    setActive("music", !SoundsManager::current().isMute(SoundsManager::MUSIC_CATEGORY));
    playCurrentMusic();
}

void SoundsMap::toggleSounds()
{
    SoundsManager::current().toggleSound(SoundsManager::SOUNDS_CATEGORY);
    setActive("sounds", !SoundsManager::current().isMute(SoundsManager::SOUNDS_CATEGORY));
}

/// On other devices an advert silences the game by itself.
void SoundsMap::pauseSounds()
{
    if (DeviceUtil::getPlatform() != DeviceUtil::IOS_SYSTEM)
        return;
    SoundsManager::current().muteSound(true, SoundsManager::MUSIC_CATEGORY);
    SoundsManager::current().muteSound(true, SoundsManager::SOUNDS_CATEGORY);
}

void SoundsMap::unPauseSounds()
{
    if (DeviceUtil::getPlatform() != DeviceUtil::IOS_SYSTEM)
        return;
    SoundsManager::current().muteSound(!musicActive(), SoundsManager::MUSIC_CATEGORY);
    SoundsManager::current().muteSound(!soundsActive(), SoundsManager::SOUNDS_CATEGORY);
}
