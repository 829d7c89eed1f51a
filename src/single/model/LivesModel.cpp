#include "model/LivesModel.h"

#include "controller/CallsMap.h"
#include "controller/Context.h"
#include "controller/Wiring.h"
#include "events/LifeEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "managers/StorageManager.h"
#include "model/LevelsModel.h"
#include "time/Clock.h"

#include <algorithm>
#include <cmath>

static const Wiring::Player player{Wiring::BELONGINGS,
                                   [](const Value& answer) { LivesModel::current().loadLives(answer["lives"]); },
                                   [](const Value& stored) { LivesModel::current().loadLives(stored["lives"]); }};

namespace {

constexpr int NEW_PLAYERS = 4; // lives and slots

double freeLifeTime()
{
    return std::max(1.0, Context::config()["FREE_LIFE_TIME"].number()); // seconds
}

} // namespace

void LivesModel::loadLives(const Value& record)
{
    const bool isNew = !record.isRecord();
    _lives = isNew ? NEW_PLAYERS : record["lives"].number();
    _lifeSlots = isNew ? NEW_PLAYERS : static_cast<int>(record["lifeSlots"].whole());
    _unlimitedSeconds = static_cast<int>(record["freeLives"].whole());
    if (record.has("timeStamp")) {
        const int64_t away = (Clock::current().unixTime() - record["timeStamp"].whole()) / 1000;
        _lives =
            std::min<double>(_lives + static_cast<double>(std::max<int64_t>(0, away)) / freeLifeTime(), _lifeSlots);
    }
    if (canGrow())
        startTicker();
    store();
    _dispatcher.send(LifeEvent::LIVES_CHANGE);
    if (_chargedLevel != 0 && fullLives() > 0)
        openCharged();
}

void LivesModel::chargeOpenLevel(int levelNo)
{
    _chargedLevel = levelNo;
    _dispatcher.send(OpenAlertEvent::NO_LIVES_ALERT);
}

void LivesModel::openCharged()
{
    const int levelNo = std::exchange(_chargedLevel, 0);
    _dispatcher.send(LevelsModel::isPoi(levelNo) ? OpenPanelEvent::POI_START_PANEL : OpenPanelEvent::LEVEL_START_PANEL,
                     {.initObj = {levelNo}});
}

int LivesModel::timeToNextLife() const
{
    return static_cast<int>(freeLifeTime() * (1 - (_lives - std::floor(_lives))));
}

void LivesModel::removeLife(int levelNo, bool isEasyModeCandidate, int difficulty, int rigMode)
{
    if (!hasUnlimitedLives() && _lives >= 1)
        change(-1);
    store();
    CallsMap::current().removeLife(levelNo, isEasyModeCandidate, difficulty, rigMode);
}

void LivesModel::addLife()
{
    change(1);
    store();
    CallsMap::current().addLife();
}

void LivesModel::refillLives()
{
    if (hasUnlimitedLives())
        return;
    for (int missing = _lifeSlots - fullLives(); missing > 0; --missing)
        addLife();
}

void LivesModel::awardOfflineLives(int lives, int unlimitedSeconds)
{
    _unlimitedSeconds += unlimitedSeconds;
    change(lives);
    startTicker();
    store();
}

void LivesModel::refillStartLive()
{
    if (!hasUnlimitedLives() && _lives < _lifeSlots)
        awardOfflineLives(_lifeSlots - fullLives());
}

void LivesModel::change(int lives)
{
    _lives += lives;
    _dispatcher.send(LifeEvent::LIVES_CHANGE);
    tick();
}

void LivesModel::startTicker()
{
    if (!_ticker.isRunning())
        _ticker = repeat(1000ms, &LivesModel::tick);
}

void LivesModel::tick()
{
    const int64_t now = Clock::current().now();
    const double seconds = _lastTick ? static_cast<double>(now - *_lastTick) / 1000 : 1;
    _lastTick = now;
    if (hasUnlimitedLives()) {
        if (--_unlimitedSeconds == 0)
            _dispatcher.send(LifeEvent::LIVES_CHANGE);
    } else if (_lives < _lifeSlots) {
        grow(seconds);
        startTicker();
    } else {
        _ticker.stop();
        _lastTick.reset();
    }
    _dispatcher.send(LifeEvent::LIVES_TICK);
}

void LivesModel::grow(double seconds)
{
    const int before = fullLives();
    _lives = std::min<double>(_lives + seconds / freeLifeTime(), _lifeSlots);
    if (fullLives() > before)
        _dispatcher.send(LifeEvent::LIVES_CHANGE);
}

void LivesModel::store() const
{
    StorageManager& storage = StorageManager::current();
    storage.getUserData().set("lives", Value::record({{"lives", _lives},
                                                      {"lifeSlots", _lifeSlots},
                                                      {"freeLives", _unlimitedSeconds},
                                                      {"timeStamp", Clock::current().unixTime()}}));
    storage.flushData();
}
