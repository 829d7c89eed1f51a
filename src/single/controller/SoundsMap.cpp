/*
 * Keeps the music in step with the screen. Events from the dispatcher end in `playCurrentMusic`,
 * which asks `currentMusic` what the game state calls for, requests that track and starts, resumes
 * or fades it in. A track that is still loading is started by its load callback, if it still fits
 * the screen. `_requestedMusic` prevents double requests, `_trackPositions` remembers where tracks
 * continue, and `_isPaused` and `_isMusicFadedOut` hold back music that would otherwise start at
 * the wrong time.
 */
#include "controller/SoundsMap.h"

#include "events/SoundEvent.h"
#include "events/UserEvent.h"
#include "managers/SoundsManager.h"
#include "managers/StorageManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "model/WorldPlan.h"
#include "services/DataReaders.h"
#include "utils/DeviceUtil.h"

#include <algorithm>

// Fills the catalogue when the game data is read. `loadSounds` hands the catalogue on, so the data
// has to be read before that call.
static const DataReaders::TuningReader tuningReader{
    [](const Value& data) { SoundsMap::SOUNDS_CATALOG = data["SOUNDS"]; }};

namespace {

/// The numbers of each world's music files. Later worlds share those of earlier ones.
struct WorldMusic {
    // `track` numbers the map music and the first level music of a world. It has to lie between 1
    // and `MUSIC_TRACK_COUNT`, because `mapMusic` uses it as an index without checking it.
    int track, story;
};
constexpr WorldMusic WORLDS_MUSIC[] = {{1, 1}, {2, 2}, {3, 3}, {4, 4}, {5, 5}, {6, 6}, {7, 4}, {8, 1},
                                       {3, 3}, {2, 2}, {3, 3}, {1, 1}, {5, 5}, {1, 1}, {5, 5}};
constexpr double MAP_MUSIC_VOLUMES[] = {0.5, 0.2, 0.3, 0.4,
                                        0.5, 0.5, 0.5, 0.5}; // of the maps' tracks, beginning with track 1
constexpr int MUSIC_TRACK_COUNT = static_cast<int>(std::size(MAP_MUSIC_VOLUMES));
constexpr int LEVELS_PER_MUSIC_TRACK = 3;
constexpr const char* POI_MUSIC = "poiMusic";
/// Seconds after a change of music. By then the previous music has faded out and can be unloaded.
constexpr double MUSIC_UNLOAD_DELAY = 4;

const WorldMusic& worldMusic(int world)
{
    // Worlds count from 1. Numbers outside the table get the nearest entry, so world 0 sounds like
    // world 1 and world 16 like world 15.
    return WORLDS_MUSIC[std::clamp(world, 1, static_cast<int>(std::size(WORLDS_MUSIC))) - 1];
}

std::string storyMusic(int world)
{
    return "storyMusic" + std::to_string(worldMusic(world).story);
}

/// Each world begins with its own track; the next track follows every few levels.
std::string levelMusic(int level)
{
    // `before` counts the levels of this world that precede this one. World 7 starts with track 7;
    // its fifth level has 4 before it, which gives (6 + 4 / 3) % 8 + 1 = 8, and its seventh wraps
    // around to (6 + 6 / 3) % 8 + 1 = 1.
    const int world = WorldPlan::worldOf(level), before = std::max(0, level - 1 - WorldPlan::levelsBefore(world));
    return "gameMusic" +
           std::to_string((worldMusic(world).track - 1 + before / LEVELS_PER_MUSIC_TRACK) % MUSIC_TRACK_COUNT + 1);
}

std::string nextLevelMusic()
{
    return levelMusic(UserModel::current().maxCompletedLevel() + 1);
}

} // namespace

SoundsMap::SoundsMap(EventSender& dispatcher)
{
    listen(dispatcher, UserEvent::USER_LOADED, &SoundsMap::applySoundSettings);
    listen(dispatcher, SoundEvent::UPDATE_SCREEN, &SoundsMap::onScreenUpdate);
    listen(dispatcher, SoundEvent::TOGGLE_MUSIC, &SoundsMap::toggleMusic);
    listen(dispatcher, SoundEvent::TOGGLE_SOUNDS, &SoundsMap::toggleSounds);
    listen(dispatcher, SoundEvent::PAUSE_SOUNDS, &SoundsMap::pauseSounds);
    listen(dispatcher, SoundEvent::UN_PAUSE_SOUNDS, &SoundsMap::unPauseSounds);
}

bool SoundsMap::isActive(const char* key)
{
    const Value stored = StorageManager::current().getUserData()[key];
    // A player who has never touched the switch has no stored value, which counts as on.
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
        applySoundSettings();
    };
    SoundsManager::current().loadSoundsPackage(*this, "/assets/sounds/SoundsM", onLoaded, SOUNDS_CATALOG);
}

/// Called when another player is activated, since each player has his own settings. Does nothing while an ad is shown;
/// `unPauseSounds` follows.
void SoundsMap::applySoundSettings()
{
    if (_isPaused)
        return;
    SoundsManager& sounds = SoundsManager::current();
    // A category is changed only if its mute state contradicts the player's setting, that is, if
    // it is muted though active or audible though inactive.
    for (const auto& [category, isActive] :
         {std::pair(SoundsManager::SOUNDS_CATEGORY, soundsActive()), {SoundsManager::MUSIC_CATEGORY, musicActive()}})
        if (sounds.isMute(category) == isActive)
            sounds.muteSound(!isActive, category);
    playMusicUnlessFadedOut();
}

void SoundsMap::initMusic(int map)
{
    loadMusicByMap(map);
    loadMusic({POI_MUSIC});
}

void SoundsMap::loadMusicByMap(int map)
{
    // Remembers a map whose music is requested before the map is selected. Otherwise
    // `unloadUnusedMusic` could drop that music again before the map is shown.
    if (map != LevelsModel::SELECTED_MAP)
        _lastRequestedMusicMap = map;
    loadMusic(mapMusic(map));
    loadMusic({nextLevelMusic()});
    loadStoryMusic(map);
}

void SoundsMap::loadStoryMusic(int map)
{
    loadMusic({storyMusic(map)}, false);
}

/// Does nothing if the player has switched the music off. The music starts as soon as it is loaded, if it still belongs
/// to the current screen.
void SoundsMap::loadMusic(const MusicTrack& music, bool synch)
{
    // The switch is checked before the id is inserted. With music off nothing is noted as
    // requested, so the same track can still be loaded once the player switches music on.
    if (!musicActive() || !_requestedMusic.insert(music.id).second)
        return;
    SoundsManager& sounds = SoundsManager::current();
    // The player may have moved to another screen during loading, so the callback compares the
    // track with what is current by then. It holds a copy of the id because `music` is only a
    // reference.
    sounds.loadSound(*this, music.id, "/assets/sounds/music/" + music.id + ".mp3", music.volume, synch,
                     [this, id = music.id] {
                         if (id == currentMusic().id)
                             playMusicUnlessFadedOut();
                     });
    sounds.addCategory(SoundsManager::MUSIC_CATEGORY, {music.id});
}

void SoundsMap::playMusicUnlessFadedOut()
{
    // Without this check, a track that finishes loading or a changed setting would bring the music
    // back after `fadeOutMusic`, before the next screen begins.
    if (!_isMusicFadedOut)
        playCurrentMusic();
}

SoundsMap::MusicTrack SoundsMap::mapMusic(int map)
{
    const int track = worldMusic(map).track;
    return {"mapMusic" + std::to_string(track), MAP_MUSIC_VOLUMES[track - 1]};
}

SoundsMap::MusicTrack SoundsMap::currentMusic()
{
    const GameModel& game = GameModel::current();
    // The order decides if several states hold at once: a story goes before a level, and a level
    // before the map. If none holds, the empty id means no music.
    if (game.storyStarted())
        return {storyMusic(LevelsModel::SELECTED_MAP)};
    if (game.gameStarted())
        return {game.mode == GameModel::NORMAL_MODE ? levelMusic(game.levelNo()) : POI_MUSIC};
    if (game.mapStarted())
        return mapMusic(LevelsModel::SELECTED_MAP);
    return {};
}

void SoundsMap::storeTrackPositions(const std::string& except)
{
    const SoundsManager& sounds = SoundsManager::current();
    // A track that is already fading keeps the position stored for it earlier.
    for (const std::string& id : _requestedMusic)
        if (id != except && sounds.isPlaying(id) && !sounds.isFading(id))
            _trackPositions[id] = sounds.getPosition(id);
}

void SoundsMap::fadeOutMusic()
{
    constexpr double MUSIC_FADE_MS = 400;
    // Has to come before the fade, since tracks that are fading are skipped.
    storeTrackPositions();
    _isMusicFadedOut = true;
    SoundsManager::current().fadeSound(SoundsManager::MUSIC_CATEGORY, 0, MUSIC_FADE_MS);
}

void SoundsMap::onScreenUpdate()
{
    const MusicTrack music = currentMusic();
    storeTrackPositions(music.id);
    SoundsManager::current().fadeAllSoundExcept(music.id);
    SoundsManager::current().stopAllMusicExcept(music.id);
    playCurrentMusic();
    // Restarts the delay, so that a quick series of screens leads to a single clean-up after the
    // last one.
    cancelLater(&SoundsMap::unloadUnusedMusic);
    later(MUSIC_UNLOAD_DELAY, &SoundsMap::unloadUnusedMusic);
}

/// Keeps only the music of the current map and of the next one.
void SoundsMap::unloadUnusedMusic()
{
    const int world = LevelsModel::SELECTED_MAP;
    const std::set<std::string> own{mapMusic(world).id,
                                    nextLevelMusic(),
                                    storyMusic(world),
                                    POI_MUSIC,
                                    currentMusic().id,
                                    mapMusic(_lastRequestedMusicMap).id,
                                    storyMusic(_lastRequestedMusicMap)};
    SoundsManager& sounds = SoundsManager::current();
    // An id is forgotten only when its sound has really been unloaded, after which `loadMusic` may
    // request it again. Tracks that are still playing stay in the set and are tried again after
    // the next change of screen.
    std::erase_if(_requestedMusic, [&](const std::string& id) {
        return !own.contains(id) && !sounds.isPlaying(id) && sounds.unloadSound(id);
    });
}

/// Continues the music where it was last stopped.
void SoundsMap::playCurrentMusic()
{
    const MusicTrack music = currentMusic();
    SoundsManager& sounds = SoundsManager::current();
    _isMusicFadedOut = false;
    if (music.id.empty())
        return;
    // Does nothing for a track that was requested before. If the track is not loaded yet, the
    // method returns below and the load callback leads back here.
    loadMusic(music);
    if (_isPaused || !sounds.hasSound(music.id) || sounds.isMute(music.id))
        return;
    // The track is still fading, for instance because the player came straight back. It is faded
    // in from there instead of being started a second time.
    if (sounds.isFading(music.id))
        return sounds.fadeInSound(music.id);
    if (sounds.isPlaying(music.id))
        return;
    // A track without a stored position gets 0 and starts at its normal volume. One stored at
    // 42000 continues 42 seconds in, silent at first and then faded in.
    const double place = _trackPositions[music.id];
    const Ref<SoundChannel> channel = sounds.playSound(music.id, music.volume, place, 0);
    if (!channel || place == 0)
        return;
    channel->setVolume(0);
    sounds.fadeInSound(music.id);
}

void SoundsMap::toggleMusic()
{
    setActive("music", !musicActive());
    applySoundSettings();
}

void SoundsMap::toggleSounds()
{
    setActive("sounds", !soundsActive());
    applySoundSettings();
}

/// Called when an ad starts. Only needed on iOS; other systems silence the game by themselves.
void SoundsMap::pauseSounds()
{
    if (DeviceUtil::getPlatform() != DeviceUtil::IOS_SYSTEM)
        return;
    // Also keeps `applySoundSettings` and `playCurrentMusic` from making the game audible when a
    // setting changes or a track finishes loading during the ad.
    _isPaused = true;
    SoundsManager::current().muteSound(true, SoundsManager::MUSIC_CATEGORY);
    SoundsManager::current().muteSound(true, SoundsManager::SOUNDS_CATEGORY);
}

void SoundsMap::unPauseSounds()
{
    if (DeviceUtil::getPlatform() != DeviceUtil::IOS_SYSTEM)
        return;
    // Has to be cleared before the music is started below, because `playCurrentMusic` starts
    // nothing while it is set.
    _isPaused = false;
    SoundsManager::current().muteSound(!musicActive(), SoundsManager::MUSIC_CATEGORY);
    SoundsManager::current().muteSound(!soundsActive(), SoundsManager::SOUNDS_CATEGORY);
    playMusicUnlessFadedOut(); // the screen may have changed during the ad
}
