/*
 * Runs two separate flows on top of the sign-in. Gifts and invitations wait in `_gifts`; the
 * dialog belongs to the first one, and its result leads to `finishGiftRequest`, which removes the
 * gift and turns to the next. Posts pass through `publishPost` into the single place
 * `_pendingPost`, and `publishPendingPost` sends them once `_isPublishAllowed` is true. That flag
 * is set when the player is loaded and when the network answers a request for permissions.
 */
#include "controller/Sharing.h"

#include "codec/Json.h"
#include "events/OpenAlertEvent.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "managers/StorageManager.h"
#include "services/CallsMap.h"
#include "services/Context.h"

#include <map>

namespace {

constexpr const char* PUBLISH_PERMISSION_FIELD = "hasPublishPermission"; // in the player record
constexpr const char* PERMISSIONS_PATH = "/me/permissions";

std::string getShareLink(const std::string& type)
{
    static const std::map<std::string, std::string> LINKS_BY_POST_TYPE{
        {"level", "complete_level"},  {"landmark", "unlock_landmark"}, {"booster", "unlock_booster"},
        {"bonus", "win_bonus"},       {"unlockZone", "unlock_zone"},   {"gate", "unlock_gate"},
        {"defeatBoss", "defeat_boss"}};
    const auto link = LINKS_BY_POST_TYPE.find(type);
    // Types that are not in the table are used unchanged: "level" gives
    // "service_og_post.php/complete_level", but "passFriend" gives
    // "service_og_post.php/passFriend".
    return "service_og_post.php/" + (link == LINKS_BY_POST_TYPE.end() ? type : link->second);
}

} // namespace

Sharing::Sharing(EventSender& dispatcher) : SignIn(dispatcher)
{
    listen(dispatcher, UserEvent::USER_LOADED, &Sharing::getGrantedPermissions);
    SocialLogin& network = SocialLogin::current();
    listen(network, SocialLogin::Event::REQUEST_SENT, &Sharing::onGiftSent);
    listen(network, SocialLogin::Event::REQUEST_CANCELLED, &Sharing::onGiftCancelled);
    listen(network, SocialLogin::Event::REQUEST_FAILED, &Sharing::onGiftCancelled);
    // Success and failure share one handler, which tells them apart by `errorText`.
    listen(network, SocialLogin::Event::GRAPH_RESPONSE, &Sharing::onGraphResponse);
    listen(network, SocialLogin::Event::GRAPH_FAILED, &Sharing::onGraphResponse);
}

void Sharing::sendGifts(const std::string& gift, std::vector<std::string> friends,
                        std::function<void(bool isInSentBatch)> onEnd,
                        std::function<bool(const std::string& userId)> canGet)
{
    // The minimum makes `resize` only shorten the list: 70 friends become 50, but 8 stay 8 instead
    // of being filled up with empty ids.
    friends.resize(std::min(friends.size(), MAX_FRIENDS));
    _gifts.push_back({gift, std::move(friends), std::move(onEnd), std::move(canGet)});
    // With more than one gift in the queue, an earlier one is still being handled, and
    // `finishGiftRequest` will get to this one.
    if (_gifts.size() == 1)
        showGiftRequest();
}

void Sharing::inviteFriends(std::vector<std::string> friends)
{
    sendGifts("", std::move(friends)); // an empty name stands for an invitation, which uses the same dialog
}

/// Friends who have received a life from elsewhere while this gift was in the queue are left out.
void Sharing::showGiftRequest()
{
    if (_gifts.empty())
        return;
    Gift& gift = _gifts.front();
    if (gift.canReceiveGift)
        std::erase_if(gift.friends, [&gift](const std::string& id) { return !gift.canReceiveGift(id); });
    // `finishGiftRequest` calls this method again, so gifts that nobody can receive are skipped
    // until one can be shown or the queue is empty.
    if (gift.friends.empty() || !SocialLogin::current().isSupported())
        return finishGiftRequest(false);
    SocialLogin& network = SocialLogin::current();
    const LangManager& texts = LangManager::current();
    if (gift.name.empty())
        return network.showRequestDialog({.title = texts.getLang("panel_inviteFriends_title"),
                                          .message = texts.getLang("panel_inviteFriends_subtitle"),
                                          .data = "",
                                          .recipients = gift.friends});
    const Value data = Value::record({{"data", Value::record({{"gift", gift.name}, {"qty", "1"}})}});
    network.showRequestDialog({.title = texts.getLang("request_gift_title"),
                               .message = texts.getLang("request_gift_message"),
                               .data = Json::write(data),
                               .recipients = gift.friends});
}

void Sharing::onGiftSent(const SocialLogin::Event& event)
{
    if (_gifts.empty() || event.requestId.empty())
        return finishGiftRequest(false);
    // Refers into the queue, so `finishGiftRequest`, which removes the gift, has to come last.
    const Gift& gift = _gifts.front();
    // Invitations have no gift to report to the server, but `GIFT_SENT` follows for them too, with
    // an empty name.
    if (!gift.name.empty())
        CallsMap::current().sendGift(toValue(gift.friends), gift.name);
    _dispatcher.send(UserEvent::GIFT_SENT, {gift.name, gift.friends});
    finishGiftRequest(true);
}

/// `FRIENDS_LIVES_SENT` also follows a cancelled gift, so that views offer the gift again.
void Sharing::finishGiftRequest(bool isInSentBatch)
{
    if (_gifts.empty())
        return;
    // Moved out first, because `pop_front` destroys the gift that holds the callback.
    const auto then = std::move(_gifts.front().onEnd);
    _gifts.pop_front();
    if (then)
        then(isInSentBatch);
    _dispatcher.send(UserEvent::FRIENDS_LIVES_SENT);
    showGiftRequest();
}

void Sharing::share(const std::string& type, std::initializer_list<std::pair<std::string_view, Value>> about)
{
    const Value body = Value::record({{"type", type}});
    for (const auto& [name, value] : about)
        body.set(name, value);
    publishPost(type, body);
}

void Sharing::shareAction(const std::string& action, std::string_view what, int value)
{
    // `shareBeatABoss(12)` gives the action "defeatBoss" and the field "level" with 12.
    publishPost(action, Value::record({{"action", action}, {what, value}, {"token", Context::token()}}));
}

void Sharing::publishPost(const std::string& type, const Value& body)
{
    // Without a connection the post is not kept; the player is only asked to connect.
    if (!Context::isFBConnected())
        return _dispatcher.send(OpenAlertEvent::CONNECT_ALERT);
    // Replaces a post that is still waiting, so at most one is sent when the permission arrives.
    _pendingPost = Post{getShareLink(type), body};
    publishPendingPost();
}

void Sharing::publishPendingPost()
{
    if (!_isPublishAllowed || !_pendingPost)
        return;
    // Empties the place before the call, so the same post can't be sent twice.
    const Post post = *std::exchange(_pendingPost, std::nullopt);
    ServiceCaller::current().callAPI(*this, post.endpoint, post.body);
}

/// On phones, players allow the game to publish posts when they sign in.
void Sharing::getGrantedPermissions()
{
    _isPublishAllowed = SocialLogin::current().isSupported();
}

bool Sharing::hasPublishPermission() const
{
    // A stored answer takes precedence, even if it is false; the flag counts only while the record
    // has none.
    const Value stored = StorageManager::current().getUserData()[PUBLISH_PERMISSION_FIELD];
    return stored.isNone() ? _isPublishAllowed : static_cast<bool>(stored);
}

void Sharing::setPublishPermission(bool isGranted)
{
    _isPublishAllowed = isGranted;
    StorageManager::current().getUserData().set(PUBLISH_PERMISSION_FIELD, isGranted);
    StorageManager::current().flushData();
}

void Sharing::requestPublishPermissions(const std::string& permissions)
{
    SocialLogin::current().requestGraph(PERMISSIONS_PATH, Value::record({{"fields", permissions}}));
}

void Sharing::onGraphResponse(const SocialLogin::Event& event)
{
    // Graph responses to other requests arrive here as well and must not change the permission.
    if (event.path != PERMISSIONS_PATH)
        return;
    setPublishPermission(event.errorText.empty());
    // After a refusal this sends nothing, and the post keeps waiting.
    publishPendingPost();
}
