#include "model/FriendsModel.h"

#include "controller/CallsMap.h"
#include "controller/Context.h"
#include "controller/Wiring.h"
#include "events/ClockEvent.h"
#include "events/UserEvent.h"
#include "model/HelpersModel.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"

#include <algorithm>

static const Wiring::Player player{Wiring::VISITORS,
                                   [](const Value& answer) {
                                       const Value friends = answer["fbData"], config = answer["config"];
                                       FriendsModel::SELECT_ALL_FRIENDS_MODE =
                                           static_cast<int>(config["selectAllFriends"].whole());
                                       FriendsModel::current().loadGameFriends(friends["appFriends"]);
                                       FriendsModel::current().loadInvitableFriends(friends["invitableFriends"]);
                                   },
                                   [](const Value&) { FriendsModel::current().clearAllFriends(); }};

FriendsModel::FriendsModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, ClockEvent::SECOND, &FriendsModel::tick);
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

/// Two lists side by side, as in the player's own record. Popular players have hundreds of friends with hundreds of
/// levels: nothing but the scores is read.
static void readScores(FriendVO& one, const Value& entry)
{
    const Value numbers = entry["levelNums"], scores = entry["highScores"];
    for (size_t i = 0; i < std::min(numbers.size(), scores.size()); ++i) {
        const auto number = static_cast<int>(numbers[i].whole()), score = static_cast<int>(scores[i].whole());
        if (number < 1 || score == 0)
            continue;
        one.highScores.emplace_back(number, score);
        if (!LevelsModel::isPoi(number))
            one.highestLevel = std::max(one.highestLevel, number);
    }
    std::ranges::sort(one.highScores);
}

void FriendsModel::load(std::vector<FriendVO>& friends, const Value& entries)
{
    if (!entries.isList())
        return;
    friends.clear();
    for (const Value& entry : entries.items()) {
        auto one = fromValue<FriendVO>(entry);
        if (one.userId.empty())
            continue;
        readScores(one, entry);
        one.wait = Wait(entry["sendLifeCooldown"].whole());
        friends.push_back(std::move(one));
    }
    std::ranges::stable_sort(friends, {}, &FriendVO::username);
    _dispatcher.send(UserEvent::FRIENDS_CHANGE);
}

/// Views let go of them at once.
void FriendsModel::clearAllFriends()
{
    _gameFriends.clear();
    _invitableFriends.clear();
    _dispatcher.send(UserEvent::FRIENDS_CHANGE);
}

std::vector<const FriendVO*> FriendsModel::getFriendsToInvite() const
{
    std::vector<const FriendVO*> friends;
    for (const FriendVO& one : _invitableFriends)
        if (!one.invitationSent)
            friends.push_back(&one);
    return friends;
}

void FriendsModel::markInvited(const std::vector<std::string>& userIds)
{
    for (FriendVO& one : _invitableFriends)
        one.invitationSent = one.invitationSent || std::ranges::count(userIds, one.userId) > 0;
    _dispatcher.send(UserEvent::FRIENDS_CHANGE);
}

const FriendVO* FriendsModel::getFriendById(const std::string& userId) const
{
    const auto one = std::ranges::find(_gameFriends, userId, &FriendVO::userId);
    if (one != _gameFriends.end())
        return &*one;
    return _myself && _myself->userId == userId ? myself() : nullptr;
}

std::string FriendsModel::getFriendPhoto(const std::string& userId) const
{
    const FriendVO* one = getFriendById(userId);
    return one ? one->photoPath : "";
}

// ---- lives for them

void FriendsModel::sendLife(const std::vector<std::string>& userIds, std::function<void(bool hasGone)> then)
{
    if (userIds.empty())
        return;
    std::vector<std::string> able = userIds;
    std::erase_if(able, [this](const std::string& id) { return !canSendLife(id); });
    if (!able.empty())
        CallsMap::current().sendGifts(HelpersModel::LIFE_GIFT, able, std::move(then));
    else if (then)
        then(false);
    _dispatcher.send(UserEvent::FRIENDS_LIVES_SENT);
}

void FriendsModel::sendLifeCooldown(const std::vector<std::string>& userIds)
{
    const auto seconds = static_cast<int64_t>(Context::config()["SEND_LIFE_COOLDOWN"].number() * 3600);
    for (FriendVO& one : _gameFriends)
        if (std::ranges::count(userIds, one.userId))
            one.wait = Wait(seconds);
}

bool FriendsModel::canSendLife(const FriendVO& one)
{
    return !one.wait.isOn() && HelpersModel::ENABLE_LIFE_GIFT;
}

bool FriendsModel::canSendLife(const std::string& userId) const
{
    const FriendVO* one = getFriendById(userId);
    return one && canSendLife(*one);
}

bool FriendsModel::areFriendsForLives() const
{
    return std::ranges::any_of(_gameFriends, [](const FriendVO& one) { return canSendLife(one); });
}

void FriendsModel::tick()
{
    bool isOver = false;
    for (FriendVO& one : _gameFriends)
        isOver |= one.wait.ends();
    if (isOver)
        _dispatcher.send(UserEvent::FRIENDS_LIVES_SENT);
}

// ---- their scores

int FriendsModel::scoreOf(const FriendVO& one, int levelNo) const
{
    if (&one == myself())
        return UserModel::current().getBestScore(levelNo);
    const auto level = std::ranges::lower_bound(one.highScores, levelNo, {}, &std::pair<int, int>::first);
    return level == one.highScores.end() || level->first != levelNo ? 0 : level->second;
}

/// Equal ones keep their order.
void FriendsModel::sortByScore(std::vector<const FriendVO*>& friends, int levelNo) const
{
    std::ranges::stable_sort(friends, std::greater(), [&](const FriendVO* one) { return scoreOf(*one, levelNo); });
}

int FriendsModel::getBestScore(const std::string& userId, int levelNo) const
{
    const FriendVO* one = getFriendById(userId);
    return one ? scoreOf(*one, levelNo) : 0;
}

const FriendVO* FriendsModel::getLevelOpponent(int levelNo) const
{
    const std::vector<const FriendVO*> friends = getTopScoresProvider(levelNo, false);
    return friends.empty() ? nullptr : friends.front();
}

std::vector<const FriendVO*> FriendsModel::getLevelFriends(int levelNo) const
{
    std::vector<const FriendVO*> friends;
    for (const FriendVO& one : _gameFriends)
        if (one.highestLevel == levelNo)
            friends.push_back(&one);
    sortByScore(friends, levelNo);
    return friends;
}

std::vector<const FriendVO*> FriendsModel::getTopScoresProvider(int levelNo, bool isWithMyself) const
{
    std::vector<const FriendVO*> friends;
    for (const FriendVO& one : _gameFriends)
        if (scoreOf(one, levelNo) != 0)
            friends.push_back(&one);
    if (isWithMyself && _myself && scoreOf(*_myself, levelNo) > 0)
        friends.push_back(myself());
    sortByScore(friends, levelNo);
    return friends;
}
