#include "model/FriendsModel.h"

#include "controller/CallsMap.h"
#include "controller/Context.h"
#include "controller/Wiring.h"
#include "events/UserEvent.h"
#include "model/HelpersModel.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "time/Clock.h"
#include "time/Timer.h"

#include <algorithm>

static const Wiring::Player player{Wiring::VISITORS, [](const Value& answer) {
                                       const Value friends = answer["fbData"], config = answer["config"];
                                       FriendsModel::SELECT_ALL_FRIENDS_MODE =
                                           static_cast<int>(config["selectAllFriends"].whole());
                                       FriendsModel::current().loadGameFriends(friends["appFriends"]);
                                       FriendsModel::current().loadInvitableFriends(friends["invitableFriends"]);
                                   }};

int FriendVO::highestLevel() const
{
    int highest = 0;
    for (const auto& [number, level] : levels)
        if (level.highScore != 0 && !LevelsModel::isPoi(number))
            highest = number;
    return highest;
}

FriendsModel::FriendsModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    repeat(1000ms, &FriendsModel::tick);
}

// ---- who they are

void FriendsModel::loadGameFriends(const Value& entries)
{
    if (const UserVO* user = UserModel::current().user())
        _myself = FriendVO{
            .userId = user->userId, .username = user->username, .photoPath = user->photoPath, .xpLevel = user->xpLevel};
    load(_gameFriends, entries);
}

void FriendsModel::loadInvitableFriends(const Value& entries)
{
    load(_invitableFriends, entries);
}

void FriendsModel::load(std::vector<FriendVO>& friends, const Value& entries)
{
    if (!entries.isList())
        return;
    friends.clear();
    for (const Value& entry : entries.items()) {
        auto one = fromValue<FriendVO>(entry);
        one.levels = UserVO::processLevelsData(entry);
        if (!one.userId.empty())
            friends.push_back(std::move(one));
    }
    std::ranges::stable_sort(friends, {}, &FriendVO::username);
    _dispatcher.send(UserEvent::FRIENDS_CHANGE);
}

void FriendsModel::clearAllFriends()
{
    _gameFriends.clear();
    _invitableFriends.clear();
}

std::vector<FriendVO> FriendsModel::getFriendsToInvite() const
{
    std::vector<FriendVO> friends = _invitableFriends;
    std::erase_if(friends, [](const FriendVO& one) { return one.invitationSent; });
    return friends;
}

/// With the scores of this moment.
const FriendVO* FriendsModel::myself()
{
    if (_myself)
        _myself->levels = UserModel::current().user()->levels;
    return _myself ? &*_myself : nullptr;
}

const FriendVO* FriendsModel::getFriendById(const std::string& userId)
{
    const auto one = std::ranges::find(_gameFriends, userId, &FriendVO::userId);
    if (one != _gameFriends.end())
        return &*one;
    return _myself && _myself->userId == userId ? myself() : nullptr;
}

std::string FriendsModel::getFriendPhoto(const std::string& userId)
{
    const FriendVO* one = getFriendById(userId);
    return one ? one->photoPath : "";
}

// ---- lives for them

void FriendsModel::sendLife(const std::vector<std::string>& userIds)
{
    if (userIds.empty())
        return;
    std::vector<std::string> able = userIds;
    std::erase_if(able, [this](const std::string& id) {
        const FriendVO* one = getFriendById(id);
        return !one || !canSendLife(*one);
    });
    if (!able.empty())
        CallsMap::current().sendGifts("life", able);
    _dispatcher.send(UserEvent::FRIENDS_LIVES_SENT);
}

void FriendsModel::sendLifeCooldown(const std::vector<std::string>& userIds)
{
    const auto seconds = static_cast<int>(Context::config()["SEND_LIFE_COOLDOWN"].number() * 3600);
    for (FriendVO& one : _gameFriends)
        if (std::ranges::count(userIds, one.userId))
            one.sendLifeCooldown = seconds;
}

bool FriendsModel::canSendLife(const FriendVO& one)
{
    return one.sendLifeCooldown <= 0 && HelpersModel::ENABLE_LIFE_GIFT;
}

bool FriendsModel::areFriendsForLives() const
{
    return std::ranges::any_of(_gameFriends, &FriendsModel::canSendLife);
}

/// A late tick counts for all the time that has passed.
void FriendsModel::tick()
{
    const int64_t now = Clock::current().now(), last = std::exchange(_lastTick, now);
    const int seconds = last == 0 ? 1 : static_cast<int>((now - last + 500) / 1000);
    bool isOver = false;
    for (FriendVO& one : _gameFriends)
        if (one.sendLifeCooldown > 0 && (one.sendLifeCooldown -= seconds) <= 0)
            isOver = true;
    if (isOver)
        _dispatcher.send(UserEvent::FRIENDS_LIVES_SENT);
}

// ---- their scores

namespace {

/// Equal ones keep the order of their names.
void sortByScore(std::vector<FriendVO>& friends, int levelNo)
{
    std::ranges::stable_sort(friends, std::greater(),
                             [levelNo](const FriendVO& one) { return one.bestScore(levelNo); });
}

} // namespace

int FriendsModel::getBestScore(const std::string& userId, int levelNo)
{
    const FriendVO* one = getFriendById(userId);
    return one ? one->bestScore(levelNo) : 0;
}

const FriendVO* FriendsModel::getLevelOpponent(int levelNo) const
{
    const FriendVO* best = nullptr;
    for (const FriendVO& one : _gameFriends)
        if (one.bestScore(levelNo) > (best ? best->bestScore(levelNo) : 0))
            best = &one;
    return best;
}

std::vector<FriendVO> FriendsModel::getLevelFriends(int levelNo) const
{
    std::vector<FriendVO> friends = _gameFriends;
    std::erase_if(friends, [levelNo](const FriendVO& one) { return one.highestLevel() != levelNo; });
    sortByScore(friends, levelNo);
    return friends;
}

std::vector<FriendVO> FriendsModel::getTopScoresProvider(int levelNo, bool isWithMyself)
{
    std::vector<FriendVO> friends = _gameFriends;
    if (const FriendVO* me = isWithMyself ? myself() : nullptr)
        friends.push_back(*me);
    std::erase_if(friends, [levelNo](const FriendVO& one) { return one.bestScore(levelNo) == 0; });
    sortByScore(friends, levelNo);
    return friends;
}
