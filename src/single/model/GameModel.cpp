#include "model/GameModel.h"

#include "events/SoundEvent.h"

void GameModel::setState(State state)
{
    _state = state;
    _dispatcher.send(SoundEvent::UPDATE_SCREEN);
}
