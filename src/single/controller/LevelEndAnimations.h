#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "clip/Clip.h"
#include "records/GameEndVO.h"
#include "sound/Sound.h"

#include <functional>
#include <string>
#include <vector>

/// The animations at the end of a level: the key turns into coins, and the guide of the world is happy or sad. After
/// them, the game returns to the map.
class LevelEndAnimations : public Owner, public Current<LevelEndAnimations> {
public:
    explicit LevelEndAnimations(EventSender& dispatcher);
    ~LevelEndAnimations() override;

    bool isRunning() const { return static_cast<bool>(_levelEndClip); }

private:
    using Callback = std::function<void()>;

    EventSender& _dispatcher;
    Ref<Clip> _levelEndClip;
    std::vector<Sound::Prepared> _jingles;

    void prepareJingles();
    void onAttemptRecorded(const GameEndVO& end);
    void showLevelEndAnimations(const std::string& ending, int levelNo, const Callback& then);
    void showPoiVictoryAnimation(const std::string& ending, int levelNo, const Callback& then);
    void showKeyAnimation(const std::string& ending, int levelNo, const Callback& then);
    void showWinLoseAnimation(const std::string& ending, int levelNo, const Callback& then);
    void playLevelEndClip(Ref<Clip> clip, const Callback& onComplete);
    void updateClipPosition();
    void finish(const Callback& then);
};
