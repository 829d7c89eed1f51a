/*
 * Picks a random set of friends, shows them as rows and sends a life to the selected ones. The ids
 * in `_shownFriendIds` outlast the rows, so a rebuild keeps the same friends in the same order.
 * The selection lives in the rows and is carried across a rebuild by id. Without friends there are
 * neither rows nor buttons.
 */
#include "view/panels/friends/SendLivesPanel.h"

#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "model/FriendsModel.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "ui/Group.h"
#include "utils/ArrayUtil.h"
#include "utils/LayoutManager.h"
#include "view/components/FriendLayoutParts.h"
#include "view/panels/friends/FriendsExample.h"

static const EventsMap::Route<SendLivesPanel> route{OpenPanelEvent::SEND_LIVES_PANEL,
                                                    {{""}, {"friends", {}, FriendsExample::signIn}}};

void SendLivesPanel::createChildren()
{
    resetFriendList();
    listen(*dispatcher, UserEvent::FRIENDS_CHANGE, &SendLivesPanel::onFriendsChange);
    announceContentReady();
}

void SendLivesPanel::resetFriendList()
{
    // The rows are made from the chosen ids, and the selection needs the rows, so the order of
    // these calls matters.
    chooseShownFriends();
    createViews();
    selectAll(FriendsModel::SELECT_ALL_FRIENDS_MODE == FriendsModel::SELECT_ALL_CHECKED);
}

/// Chooses the friends that are shown, in random order. Friends who can get a life now come first.
void SendLivesPanel::chooseShownFriends()
{
    std::vector<const FriendVO*> friends;
    for (const FriendVO& one : FriendsModel::current().gameFriends())
        friends.push_back(&one);
    friends = ArrayUtil::shuffle(friends);
    // The partition is stable, so both groups stay shuffled. If A and C are on cooldown, the order
    // A, B, C, D becomes B, D, A, C.
    std::ranges::stable_partition(friends, [](const FriendVO* one) { return FriendsModel::canSendLife(*one); });

    const Value maxFriends = Context::config()["SEND_LIVES_MAX_FRIENDS"];
    // Without a config value the limit is `MAX_FRIENDS`. Otherwise the value is kept between 1 and
    // that limit, so 0 still shows one friend.
    const size_t shown = maxFriends.isNone()
                             ? CallsMap::MAX_FRIENDS
                             : static_cast<size_t>(std::clamp<int64_t>(maxFriends.integer(), 1, CallsMap::MAX_FRIENDS));
    _shownFriendIds.clear();
    for (size_t i = 0; i < std::min(shown, friends.size()); ++i)
        _shownFriendIds.push_back(friends[i]->userId);
}

void SendLivesPanel::createViews()
{
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
    const LangManager& texts = LangManager::current();
    const std::string root = LayoutManager::keyForOrientation("SendLivesPanel");
    createCommonChildren(root, texts.getLang("panel_sendLives_title"));
    const FriendLayoutParts parts(*this, root);
    // With nobody to show, the usual subtitle is used, since "all sent" would make no sense.
    const bool isAsked = _shownFriendIds.empty() || FriendsModel::current().areFriendsForLives();
    parts.text("txtSubtitle", texts.getLang(isAsked ? "panel_sendLives_subtitle" : "panel_sendLives_allSent"));
    // Cleared before the early return, because `updateButtons` takes empty rows as the sign that
    // there are no buttons to update.
    _rows.clear();
    if (_shownFriendIds.empty()) {
        parts.text("txtNoFriends", texts.getLang("panel_sendLives_noFriends"));
        return;
    }
    parts.frame("holder", "panels/giftsHolder", LayoutManager::askRectangle(root + ".holder.grid"));
    const Ref<Group> group =
        LayoutParts(parts.scrollContainer("scrollContainer")->content(), root).column("livesGroup");
    for (const std::string& id : _shownFriendIds) {
        // The result of the lookup is used without a check, so each id must still belong to a
        // friend. `onFriendsChange` removes the others before it rebuilds the rows.
        _rows.push_back(group->addChild(make<SendLifeItem>(*FriendsModel::current().getFriendById(id))));
        listen(*_rows.back(), Button::Event::CHANGE, &SendLivesPanel::updateButtons);
    }
    _selectAllButton = parts.checkbox("selectAllButton", texts.getLang("button_selectAll"),
                                      [this] { selectAll(_selectAllButton->isSelected()); });
    _sendButton =
        parts.button("sendButton", "panels/playButton", texts.getLang("button_sendGift"), [this] { onSend(); });
    updateButtons();
}

void SendLivesPanel::onOrientationChange()
{
    // The selection must be read before `createViews` disposes of the rows.
    const std::vector<std::string> chosen = selectedIds();
    createViews();
    for (const Ref<SendLifeItem>& row : _rows)
        row->setSelected(!row->isOnCooldown() && ArrayUtil::arrayContainsValue(chosen, row->userId()));
    updateButtons();
}

/// If the player has signed out, the panel closes. Otherwise the list stays as it is, unless one of the shown friends
/// has changed.
void SendLivesPanel::onFriendsChange()
{
    if (!Context::isFBConnected())
        return close();
    const auto isAsBefore = [](const Ref<SendLifeItem>& row) {
        const FriendVO* one = FriendsModel::current().getFriendById(row->userId());
        // The two values are opposites as long as nothing has changed. If a row isn't on cooldown
        // but its friend can't get a life any more, both are false and the list is rebuilt.
        return one && FriendsModel::canSendLife(*one) != row->isOnCooldown();
    };
    // An empty list never counts as unchanged, so that friends who arrive later can fill it.
    if (!_rows.empty() && std::ranges::all_of(_rows, isAsBefore))
        return;
    std::erase_if(_shownFriendIds, [](const std::string& id) { return !FriendsModel::current().getFriendById(id); });
    // A new choice is made only if nobody is left. Otherwise the remaining friends are rebuilt
    // with their selection, and new friends are not added.
    if (_shownFriendIds.empty())
        resetFriendList();
    else
        onOrientationChange();
}

void SendLivesPanel::selectAll(bool isSelected)
{
    for (const Ref<SendLifeItem>& row : _rows)
        row->setSelected(isSelected && !row->isOnCooldown());
    updateButtons();
}

void SendLivesPanel::updateButtons()
{
    if (_rows.empty())
        return;
    const bool isAnybody = !selectedIds().empty();
    // Rows on cooldown can't be selected, so they don't keep the checkbox from being checked. With
    // two selected rows and one on cooldown it is checked; with all rows on cooldown `isAnybody`
    // keeps it unchecked.
    _selectAllButton->setSelected(isAnybody && std::ranges::all_of(_rows, [](const auto& row) {
                                      return row->isSelected() || row->isOnCooldown();
                                  }));
    _sendButton->setEnabled(isAnybody);
}

std::vector<std::string> SendLivesPanel::selectedIds() const
{
    std::vector<std::string> ids;
    for (const Ref<SendLifeItem>& row : _rows)
        if (row->isSelected())
            ids.push_back(row->userId());
    return ids;
}

void SendLivesPanel::onSend()
{
    FriendsModel::current().sendLife(selectedIds());
    close();
}
