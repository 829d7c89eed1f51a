/*
 * Turns the score into a position on the meter and a number of lit stars. The start of an attempt
 * loads the thresholds and resets both, and each score event then compares the model's score with
 * them. The meter follows the score in both directions, while the number of stars only grows until
 * the next start.
 */
#include "view/bars/StarsBar.h"

#include "managers/AssetsManager.h"
#include "managers/SoundsManager.h"
#include "model/EndGameLoopModel.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"

#include <algorithm>

namespace {

// Three stars take up 90 of the 100 units. The rest is for points beyond the last star.
constexpr double FULL_BAR_PROGRESS = 100, PROGRESS_PER_STAR = 30;

} // namespace

StarsBar::StarsBar(EventSender& dispatcher)
    : LevelBar(dispatcher),
      _scoreProgress(addChild(make<LinearProgress>(AssetsManager::current().getTexture("bars/gameProgressBar"),
                                                   AssetsManager::current().getTexture("bars/gameProgressMeter"),
                                                   LayoutManager::askPoint("StarsBar.progressBar"), true)))
{
    setTouchable(false);
    _scoreProgress->setLimits(0, FULL_BAR_PROGRESS);
    for (size_t i = 0; i < _stars.size(); ++i) {
        _stars[i] = addChild(AssetsManager::current().createClipOrEmpty("Star", "GameBase"));
        _stars[i]->name = "star" + std::to_string(i + 1);
        // A star plays its animation once and then keeps its last frame.
        _stars[i]->setLooping(false);
        LayoutManager::apply(_stars[i].get(), "StarsBar.star" + std::to_string(i + 1));
    }
}

void StarsBar::setupListeners()
{
    listen(dispatcher, GameEvent::START_GAME, &StarsBar::onStartGame);
    listen(dispatcher, ScoreEvent::SCORE_UPDATE, &StarsBar::onScoreUpdate);
}

void StarsBar::onStartGame(const GameEvent::AttemptStart& event)
{
    for (int star = 1; star <= MAX_STARS; ++star)
        _starThresholds[static_cast<size_t>(star - 1)] =
            LevelsModel::current().getLevelThreshold(star, event.level) * EndGameLoopModel::scoreRequireMultiplier();
    _scoreProgress->setInitialValue(0);
    _currentStars = 0;
    for (const Ref<Clip>& star : _stars)
        star->jumpAndStop(1);
}

/// The distance from star to star on the bar is always the same, however many points lie between them.
double StarsBar::progressForScore(double score) const
{
    double from = 0;
    for (size_t i = 0; i < _starThresholds.size(); ++i) {
        const double to = _starThresholds[i];
        const bool isLast = i + 1 == _starThresholds.size();
        // With thresholds 1000, 2000 and 4000, a score of 1500 gives 30 * (1 + 0.5) = 45. The last
        // section continues past its star: 5000 gives 30 * (2 + 1.5) = 105, which the caller
        // limits to 100. A threshold not above the previous one is skipped, which also avoids a
        // division by zero.
        if ((score <= to || isLast) && to > from)
            return PROGRESS_PER_STAR * (static_cast<double>(i) + (score - from) / (to - from));
        from = std::max(from, to);
    }
    return FULL_BAR_PROGRESS;
}

void StarsBar::onScoreUpdate()
{
    const int score = GameModel::current().score;
    _scoreProgress->setValue(std::min(progressForScore(score), FULL_BAR_PROGRESS));
    lightUpStars(
        static_cast<int>(std::ranges::count_if(_starThresholds, [score](double points) { return score >= points; })));
}

/// Stars stay lit, also when an undo reduces the score.
void StarsBar::lightUpStars(int stars)
{
    if (stars <= _currentStars)
        return;
    // Only the newly reached stars play. If one match earns two, both start together with a single
    // sound.
    for (int star = _currentStars; star < stars; ++star)
        _stars[static_cast<size_t>(star)]->playFrom(1);
    _currentStars = stars;
    SoundsManager::current().playSound("starAchieve");
}
