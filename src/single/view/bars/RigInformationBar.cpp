/*
 * Composes a text from the prediction system's strings and, once a set has started, the end game
 * loop's information. Changes of the rig mode or its information show at once, those after a match
 * with a delay.
 */
#include "view/bars/RigInformationBar.h"

#include "model/EndGameLoopModel.h"
#include "model/attempt/PredictionLevelSystem.h"
#include "tween/Tween.h"

RigInformationBar::RigInformationBar(EventSender& dispatcher)
{
    listen(dispatcher, GameEvent::MAKE_PAIR, &RigInformationBar::onMakePair);
    listen(dispatcher, GameEvent::RIG_MODE_CHANGED, &RigInformationBar::updateText);
    listen(dispatcher, GameEvent::RIG_INFO_CHANGED, &RigInformationBar::updateText);
    updateText();
}

void RigInformationBar::onMakePair()
{
    // Restarts the delay, so that quick matches cause one update.
    cancelLater(&RigInformationBar::updateText);
    later(0.3, &RigInformationBar::updateText);
}

void RigInformationBar::updateText()
{
    setText(*PredictionLevelSystem::rigModeStats + "\n" + *PredictionLevelSystem::rigInfo + "\n" +
            *PredictionLevelSystem::shuffleInfo +
            (EndGameLoopModel::isSetStarted() ? "\n" + EndGameLoopModel::current().info() : ""));
}
