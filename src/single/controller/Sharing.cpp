#include "controller/Sharing.h"

#include "codec/Json.h"
#include "controller/CallsMap.h"
#include "controller/Context.h"
#include "events/OpenAlertEvent.h"
#include "events/UserEvent.h"
#include "managers/StorageManager.h"
#include "model/FriendsModel.h"
#include "model/UserModel.h"

#include <map>

namespace {

constexpr const char* PERMISSION = "hasPublishPermission"; // in the player's record
constexpr const char* PERMISSIONS_PATH = "/me/permissions";

std::string getShareLink(const std::string& type)
{
    static const std::map<std::string, std::string> LINKS{
        {"level", "complete_level"},  {"landmark", "unlock_landmark"}, {"booster", "unlock_booster"},
        {"bonus", "win_bonus"},       {"unlockZone", "unlock_zone"},   {"gate", "unlock_gate"},
        {"defeatBoss", "defeat_boss"}};
    const auto link = LINKS.find(type);
    return "service_og_post.php/" + (link == LINKS.end() ? type : link->second);
}

} // namespace

Sharing::Sharing(EventSender& dispatcher) : SignIn(dispatcher)
{
    listen(dispatcher, UserEvent::USER_LOADED, &Sharing::getGrantedPermissions);
    SocialLogin& network = SocialLogin::current();
    listen(network, SocialLogin::Event::REQUEST_SENT, &Sharing::onGiftSent);
    listen(network, SocialLogin::Event::REQUEST_CANCELLED, &Sharing::onGiftKept);
    listen(network, SocialLogin::Event::REQUEST_FAILED, &Sharing::onGiftKept);
    listen(network, SocialLogin::Event::GRAPH_ANSWER, &Sharing::onGraphAnswer);
    listen(network, SocialLogin::Event::GRAPH_FAILED, &Sharing::onGraphAnswer);
}

// ---- gifts

void Sharing::sendGifts(const std::string& gift, std::vector<std::string> friends)
{
    if (_gift || !SocialLogin::current().isSupported())
        return;
    friends.resize(std::min(friends.size(), MAX_FRIENDS));
    const Value data = Value::record({{"data", Value::record({{"gift", gift}, {"qty", "1"}})}});
    SocialLogin::current().showRequestDialog({.title = "Send Free Gifts to Your Friends",
                                              .message = "Enjoy a FREE Life. Mahjong Kelmara!",
                                              .data = Json::write(data),
                                              .recipients = friends});
    _gift = Gift{gift, std::move(friends)};
}

void Sharing::onGiftSent(const SocialLogin::Event& event)
{
    const std::optional<Gift> gift = std::exchange(_gift, std::nullopt);
    if (!gift || event.requestId.empty())
        return;
    const Value friends = toValue(gift->friends);
    CallsMap& calls = CallsMap::current();
    calls.sendGift(friends, gift->name);
    if (gift->name == "life")
        calls.sendLives(friends);
    FriendsModel::current().sendLifeCooldown(gift->friends);
    _dispatcher.send(UserEvent::FRIENDS_LIVES_SENT);
}

/// Views offer it again.
void Sharing::onGiftKept()
{
    _gift.reset();
    _dispatcher.send(UserEvent::FRIENDS_LIVES_SENT);
}

// ---- posts

void Sharing::share(const std::string& type, std::initializer_list<std::pair<std::string_view, Value>> about)
{
    const Value body = Value::record({{"type", type}});
    for (const auto& [name, value] : about)
        body.set(name, value);
    post(type, body);
}

void Sharing::shareAction(const std::string& action, std::string_view what, int value)
{
    post(action, Value::record({{"action", action}, {what, value}, {"token", UserModel::current().token()}}));
}

void Sharing::post(const std::string& type, const Value& body)
{
    if (!Context::isFBConnected())
        return _dispatcher.send(OpenAlertEvent::CONNECT_ALERT);
    _post = Post{getShareLink(type), body};
    executePendingPost();
}

void Sharing::executePendingPost()
{
    if (!_isPublishAllowed || !_post)
        return;
    const Post post = *std::exchange(_post, std::nullopt);
    ServiceCaller::current().callAPI(*this, post.endpoint, post.body);
}

// ---- leave to publish

/// Phones grant it with the login.
void Sharing::getGrantedPermissions()
{
    _isPublishAllowed = SocialLogin::current().isSupported();
}

bool Sharing::hasPublishPermission() const
{
    const Value stored = StorageManager::current().getUserData()[PERMISSION];
    return stored.isNone() ? _isPublishAllowed : static_cast<bool>(stored);
}

void Sharing::setPublishPermission(bool isGranted)
{
    _isPublishAllowed = isGranted;
    StorageManager::current().getUserData().set(PERMISSION, isGranted);
    StorageManager::current().flushData();
}

void Sharing::requestPublishPermissions(const std::string& permissions)
{
    SocialLogin::current().requestGraph(PERMISSIONS_PATH, Value::record({{"fields", permissions}}));
}

void Sharing::onGraphAnswer(const SocialLogin::Event& event)
{
    if (event.path != PERMISSIONS_PATH)
        return;
    setPublishPermission(event.errorText.empty());
    executePendingPost();
}
