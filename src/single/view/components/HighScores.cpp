/*
 * Lists friends beside a level, or offers signing in if the player is not connected. The whole
 * content is built anew whenever the friends change, so no reference to a child may be kept across
 * that event. The records of the friends are used just while building; what survives between two
 * builds is the order of the friends who can be invited, kept as user ids.
 */
#include "view/components/HighScores.h"

#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "model/FriendsModel.h"
#include "services/Context.h"
#include "ui/Group.h"
#include "utils/ArrayUtil.h"
#include "utils/LayoutManager.h"
#include "view/components/FriendLayoutParts.h"
#include "view/components/HighScoresItem.h"

namespace {

constexpr size_t MAX_SHOWN_FRIENDS = 5;
constexpr Rect BACKGROUND_STRETCH_AREA{62, 76, 250, 380};

} // namespace

HighScores::HighScores(int levelNo, std::function<void()> closeHost)
    : _levelNo(levelNo), _closeHost(std::move(closeHost))
{
    createChildren();
    listen(Context::dispatcher(), UserEvent::FRIENDS_CHANGE, &HighScores::createChildren);
}

/// Nothing is shown if there is neither a friend with a score nor one who can be invited.
void HighScores::createChildren()
{
    // Works on a copy of the list, because disposing of a child takes it out of the container's
    // own list during the loop.
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
    const bool isMember = Context::isFBConnected();
    const std::vector<const FriendVO*> friends = isMember ? shownFriends() : std::vector<const FriendVO*>();
    if (isMember && friends.empty())
        return;
    const std::string root = LayoutManager::keyForOrientation("HighScores");
    const FriendLayoutParts parts(*this, root);
    parts.frame("support", "panels/highScoresBack", BACKGROUND_STRETCH_AREA);
    parts.text("txtTitle", LangManager::current().getLang("highScores_title"));
    if (!isMember)
        return parts.addSignInButton(_closeHost);
    const Value place = LayoutManager::ask(root + ".list");
    const Ref<Group> list = addChild(
        make<Group>(Context::isLandscape() ? Group::VERTICAL_LAYOUT : Group::HORIZONTAL_LAYOUT, place["gap"].number()));
    LayoutManager::position(list.get(), place);
    for (size_t i = 0; i < friends.size(); ++i)
        list->addChild(make<HighScoresItem>(static_cast<int>(i) + 1, *friends[i], _levelNo));
}

/// Friends with a score, the best first, followed by friends who can be invited. The order of the latter is random, but
/// stays the same when the list is updated.
std::vector<const FriendVO*> HighScores::shownFriends()
{
    const FriendsModel& friends = FriendsModel::current();
    std::vector<const FriendVO*> shown = friends.getTopScoresProvider(_levelNo);
    std::vector<const FriendVO*> others = ArrayUtil::shuffle(friends.getFriendsToInvite());
    // Sorts by the position each friend had last time. Newcomers are not found and go to the end,
    // where the stable sort keeps their shuffled order: after A, B, a shuffle of C, B, A becomes
    // A, B, C. In the first call nobody is found, and the shuffle stays as it is.
    std::ranges::stable_sort(others, {},
                             [this](const FriendVO* one) { return std::ranges::find(_invitableFriends, one->userId); });
    // Cleared after the sort, which still needs the old order. All who can be invited are
    // remembered, not just those who are shown.
    _invitableFriends.clear();
    for (const FriendVO* one : others)
        _invitableFriends.push_back(one->userId);
    shown.insert(shown.end(), others.begin(), others.end());
    // Cut after joining both lists, so that scores come first: with three of them, two places are
    // left for invitations.
    shown.resize(std::min(shown.size(), MAX_SHOWN_FRIENDS));
    return shown;
}
