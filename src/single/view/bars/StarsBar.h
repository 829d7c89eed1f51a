#pragma once

#include "clip/Clip.h"
#include "events/ScoreEvent.h"
#include "ui/LinearProgress.h"
#include "view/bars/LevelBar.h"

#include <array>

/// A progress bar for the score, on which the level's three stars light up.
class StarsBar : public LevelBar {
public:
    explicit StarsBar(EventSender& dispatcher);

protected:
    void setupListeners() override;

private:
    static constexpr int MAX_STARS = 3;

    const Ref<LinearProgress> _scoreProgress;
    std::array<Ref<Clip>, MAX_STARS> _stars;
    std::array<double, MAX_STARS> _starThresholds{};
    int _currentStars = 0;

    void onStartGame(const GameEvent::AttemptStart& event);
    void onScoreUpdate();
    double progressForScore(double score) const;
    void lightUpStars(int stars);
};
