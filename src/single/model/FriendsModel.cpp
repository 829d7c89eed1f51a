/*
 * Fills two lists of friends from the server's answer, one for those who play and one for those
 * who can be invited, and answers questions about scores and lives from them. A new list replaces
 * the old one as a whole, and FRIENDS_CHANGE tells views to fetch their friends again. Gifts take
 * a round trip: sendLife filters the friends and hands them to CallsMap, and the event GIFT_SENT
 * later starts their cooldown in onGiftSent. The clock then ends the cooldowns, which is reported
 * with FRIENDS_LIVES_SENT.
 */
#include "model/FriendsModel.h"

#include "events/ClockEvent.h"
#include "events/ScreenEvent.h"
#include "events/UserEvent.h"
#include "model/HelpersModel.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/DataReaders.h"

#include <algorithm>

static const DataReaders::PlayerReader playerReader{
    DataReaders::MERCHANT,
    [](const Value& answer) {
        const Value friends = answer["fbData"], config = answer["config"];
        FriendsModel::SELECT_ALL_FRIENDS_MODE = static_cast<int>(config["selectAllFriends"].integer());
        FriendsModel::current().loadGameFriends(friends["appFriends"]);
        FriendsModel::current().loadInvitableFriends(friends["invitableFriends"]);
        HelpersModel::current().registerMessages(friends["gifts"]);
    },
    [](const Value&) { FriendsModel::current().clearAllFriends(); }};

FriendsModel::FriendsModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, ClockEvent::SECOND_PASSED, &FriendsModel::updateLifeCooldowns);
    listen(dispatcher, ScreenEvent::NETWORK_STATUS_CHANGED, &FriendsModel::onNetworkChanged);
    listen(dispatcher, UserEvent::LOGIN_ENDED, &FriendsModel::clearAllFriends);
    listen(dispatcher, UserEvent::GIFT_SENT, &FriendsModel::onGiftSent);
}

/// Views show no friends while the device is offline, so they have to update when it is online again.
void FriendsModel::onNetworkChanged()
{
    if (Context::isOnline())
        _dispatcher.send(UserEvent::FRIENDS_CHANGE);
}

void FriendsModel::loadGameFriends(const Value& entries)
{
    // The player's own record is a copy of four fields without scores, which is why scoreOf asks
    // UserModel for the player's score. Without a user, the former copy stays.
    if (const UserVO* user = UserModel::current().user())
        _myself = FriendVO{
            .userId = user->userId, .username = user->username, .photoPath = user->photoPath, .xpLevel = user->xpLevel};
    loadFriends(_gameFriends, entries);
}

void FriendsModel::loadInvitableFriends(const Value& entries)
{
    // If the list is empty and stays empty, there is nothing to load and no event is sent.
    if (!_invitableFriends.empty() || entries.size() > 0)
        loadFriends(_invitableFriends, entries);
}

void FriendsModel::loadFriends(std::vector<FriendVO>& friends, const Value& entries)
{
    // An answer without a list keeps the friends that are known, while an empty list removes them.
    if (!entries.isList())
        return;
    // Moved aside rather than cleared, because earlier invitations are looked up in it below.
    const std::vector<FriendVO> before = std::exchange(friends, {});
    for (const Value& entry : entries.items()) {
        FriendVO::packScoresInRecord(entry);
        auto one = fromValue<FriendVO>(entry);
        if (one.userId.empty())
            continue;
        one.lifeCooldown = Countdown(entry["sendLifeCooldown"].integer());
        const auto known = std::ranges::find(before, one.userId, &FriendVO::userId);
        // only the device knows whom the player has invited since the start
        one.invitationSent |= known != before.end() && known->invitationSent;
        friends.push_back(std::move(one));
    }
    std::ranges::stable_sort(friends, {}, &FriendVO::username);
    _dispatcher.send(UserEvent::FRIENDS_CHANGE);
}

/// Sends the event at once, so that views drop their pointers to these friends.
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
    // A friend who was invited before stays marked, even if this list does not name them.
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

void FriendsModel::sendLife(const std::vector<std::string>& userIds, std::function<void(bool hasGone)> then)
{
    // An empty list ends here without a call of then. If friends were named but none can get a
    // life, then gets false and the event is still sent.
    if (userIds.empty())
        return;
    std::vector<std::string> able = userIds;
    std::erase_if(able, [this](const std::string& id) { return !canSendLife(id); });
    if (!able.empty())
        CallsMap::current().sendGifts(HelpersModel::LIFE_GIFT, able, std::move(then),
                                      [this](const std::string& id) { return canSendLife(id); });
    else if (then)
        then(false);
    _dispatcher.send(UserEvent::FRIENDS_LIVES_SENT);
}

void FriendsModel::onGiftSent(const UserEvent::Gift& gift)
{
    // A gift without a name is an invitation: it marks friends in the other list and starts no
    // cooldown. Lives go to the server by sendLives as well; other gifts start the same cooldown
    // as lives.
    if (gift.name.empty())
        return markInvited(gift.friends);
    if (gift.name == HelpersModel::LIFE_GIFT)
        CallsMap::current().sendLives(toValue(gift.friends));
    sendLifeCooldown(gift.friends);
}

void FriendsModel::sendLifeCooldown(const std::vector<std::string>& userIds)
{
    // The setting is in hours: 0.5 gives 1800 seconds.
    const auto seconds = static_cast<int64_t>(Context::config()["SEND_LIFE_COOLDOWN"].number() * 3600);
    for (FriendVO& one : _gameFriends)
        if (std::ranges::count(userIds, one.userId))
            one.lifeCooldown = Countdown(seconds);
}

bool FriendsModel::canSendLife(const FriendVO& one)
{
    return !one.lifeCooldown.isRunning() && HelpersModel::ENABLE_LIFE_GIFT;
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

void FriendsModel::updateLifeCooldowns()
{
    // The operator |= evaluates its right side even when isOver is already true, so hasJustEnded()
    // is asked for each friend. However many cooldowns end in this second, one event goes out.
    bool isOver = false;
    for (FriendVO& one : _gameFriends)
        isOver |= one.lifeCooldown.hasJustEnded();
    if (isOver)
        _dispatcher.send(UserEvent::FRIENDS_LIVES_SENT);
}

int FriendsModel::scoreOf(const FriendVO& one, int levelNo) const
{
    // Compares addresses, not ids: the player's score is found only for the pointer that myself()
    // gives, not for a copy of that record.
    return &one == myself() ? UserModel::current().getBestScore(levelNo) : one.scoreOf(levelNo);
}

/// Sorts friends by their score in a level, best first. Friends with equal scores keep their order.
std::vector<const FriendVO*> FriendsModel::sortByScore(const std::vector<const FriendVO*>& friends, int levelNo,
                                                       bool isScoreNeeded) const
{
    std::vector<std::pair<int, const FriendVO*>> scores;
    // The score is looked up once for each friend and kept beside the pointer for sorting. If a
    // score is needed, 0, 300 and 500 become 500, 300; otherwise the 0 stays and comes last.
    for (const FriendVO* one : friends)
        if (const int score = scoreOf(*one, levelNo); score != 0 || !isScoreNeeded)
            scores.emplace_back(score, one);
    std::ranges::stable_sort(scores, std::greater(), &std::pair<int, const FriendVO*>::first);
    std::vector<const FriendVO*> ranked;
    for (const auto& [score, one] : scores)
        ranked.push_back(one);
    return ranked;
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
    // Friends without a score in this level stay in the list, at its end, because having reached
    // the level is enough.
    return sortByScore(friends, levelNo, false);
}

std::vector<const FriendVO*> FriendsModel::getTopScoresProvider(int levelNo, bool isWithMyself) const
{
    std::vector<const FriendVO*> friends;
    for (const FriendVO& one : _gameFriends)
        friends.push_back(&one);
    // Added last, because the stable sort keeps this order for equal scores.
    if (isWithMyself && _myself)
        friends.push_back(myself());
    return sortByScore(friends, levelNo, true);
}
