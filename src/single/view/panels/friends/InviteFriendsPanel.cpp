/*
 * Lets the player pick friends and then sends a gift, asks for one or invites, depending on the
 * panel's init data. `_allItems` holds one item for each friend on offer and carries the
 * selection, while the grid shows only those that match the search. Items therefore outlive the
 * views: a search refills the grid, a rotation rebuilds everything except the items, and a changed
 * friend list replaces the items. Sending reads the selection from `_allItems` and closes the
 * panel.
 */
#include "view/panels/friends/InviteFriendsPanel.h"

#include "events/UserEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "model/FriendsModel.h"
#include "model/HelpersModel.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "utils/AlignUtil.h"
#include "utils/ArrayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"
#include "view/components/FriendLayoutParts.h"
#include "view/panels/friends/FriendsExample.h"

#include <set>

// The named entries add a sign-in step and cover the invite, gift and ask modes.
static const EventsMap::Route<InviteFriendsPanel> route{OpenPanelEvent::INVITE_FRIENDS_PANEL,
                                                        {{""},
                                                         {"invite", {}, FriendsExample::signIn},
                                                         {"gift", {.gift = "bomb"}, FriendsExample::signIn},
                                                         {"ask", {.askGift = true}, FriendsExample::signIn}}};

// A scroll position that is at most `SCROLL_END_TOLERANCE` from the end counts as the end.
constexpr double PAGE_SCROLL_TIME = 0.3, SCROLL_END_TOLERANCE = 8;

/// Treats the Turkish "ı" as an "i", since a capital "I" can stand for either of them.
static std::string toSearchText(const std::string& name)
{
    // Lowercasing comes first, so that an "ı" produced by it is replaced too. For example, "ır"
    // becomes "ir".
    return StringUtil::replace(StringUtil::toLower(name), "ı", "i");
}

void InviteFriendsPanel::createChildren()
{
    // The init data decides which friends are listed, and `createViews` fills the grid from the
    // items, so this order has to stay.
    _init = initObj.as<InviteFriendsInit>();
    createFriendItems();
    createViews("");
    // The checkbox is set before the call because `onSelectAll` copies its state to the items. A
    // hidden checkbox leaves nobody selected at the start.
    if (_selectAllButton->isVisible() && FriendsModel::SELECT_ALL_FRIENDS_MODE == FriendsModel::SELECT_ALL_CHECKED) {
        _selectAllButton->setSelected(true);
        onSelectAll();
    }
    listen(*dispatcher, UserEvent::FRIENDS_CHANGE, &InviteFriendsPanel::onFriendsChange);
    announceContentReady();
}

const std::vector<FriendVO>& InviteFriendsPanel::friends() const
{
    const FriendsModel& model = FriendsModel::current();
    // Only a named gift switches to the game friends; asking for a gift uses the same list as
    // inviting.
    return _init.gift.empty() ? model.invitableFriends() : model.gameFriends();
}

void InviteFriendsPanel::createFriendItems()
{
    // The member is emptied before the loop, so it never holds items that are already disposed.
    for (const Ref<InviteFriendItem>& item : std::exchange(_allItems, {}))
        item->dispose();
    for (const FriendVO& one : friends()) {
        _allItems.push_back(make<InviteFriendItem>(one));
        listen(*_allItems.back(), Button::Event::CHANGE, &InviteFriendsPanel::updateButtons);
    }
}

void InviteFriendsPanel::createViews(const std::string& searched)
{
    const LangManager& texts = LangManager::current();
    const std::string root = LayoutManager::keyForOrientation("InviteFriendsPanel");
    // A named gift outranks `askGift` if both are set. The button's label and `onSend` test them
    // in the same order and must agree with this.
    const std::string mode = !_init.gift.empty() ? "sendGift" : _init.askGift ? "askGift" : "inviteFriends";
    createCommonChildren(root, texts.getLang("panel_" + mode + "_title"));
    const FriendLayoutParts parts(*this, root);
    const std::string gift = _init.gift.empty() ? "" : texts.getLang("helper_" + _init.gift);
    parts.text("txtSubtitle", texts.getLang("panel_" + mode + "_subtitle", gift));
    createSearchField(parts, searched);

    parts.frame("holder", "panels/giftsHolder", LayoutManager::askRectangle(root + ".holder.grid"));
    _list = parts.scrollContainer("scrollContainer", ScrollContainer::Direction::HORIZONTAL);
    _grid = LayoutParts(_list->content(), root).grid("friendsGroup");
    createPageButtons(parts);

    const char* label = !_init.gift.empty() ? "button_sendGiftAll"
                        : _init.askGift     ? "button_askGift"
                                            : "button_inviteAll";
    _sendButton = parts.button("inviteButton", "panels/okButton", texts.getLang(label), [this] { onSend(); });
    parts.image("giftSymbol", "gift")->setTouchable(false);
    _selectAllButton = parts.checkbox("selectAllButton", texts.getLang("button_selectAll"), [this] { onSelectAll(); });
    // The checkbox is created even if the config hides it, because `updateButtons` uses it without
    // a check.
    _selectAllButton->setVisible(static_cast<bool>(Context::config()["INVITE_PANEL_SELECT_ALL"]));
    // This has to come last, since it uses the search field, the grid, the list and the buttons
    // created above.
    showMatchingFriends();
}

void InviteFriendsPanel::createSearchField(const FriendLayoutParts& parts, const std::string& searched)
{
    parts.image("searchBox", "panels/searchBox")->setTouchable(false);
    const TextStyle style = LayoutManager::askStyle(parts.key("txtSearch"));
    _searchInput = parts.add("txtSearch", make<TextInput>(style.width, style.height));
    _searchInput->setFont(style.font);
    _searchInput->setSize(style.size);
    _searchInput->setColor(style.color);
    // The text is restored before the listeners are added, so it can't start a search while the
    // grid doesn't exist yet.
    _searchInput->setText(searched);
    _searchInput->placeholder().setText(LangManager::current().getLang("panel_inviteFriends_search"));
    _searchInput->placeholder().setItalic(true);
    _searchInput->placeholder().setAlpha(0.6);
    listen(*_searchInput, TextInputEvent::CHANGE, &InviteFriendsPanel::showMatchingFriends);
    listen(*_searchInput, TextInputEvent::FOCUS_IN, &InviteFriendsPanel::clearSearch);
}

void InviteFriendsPanel::createPageButtons(const FriendLayoutParts& parts)
{
    _leftButton = parts.button("scrollLeftButton", "panels/scrollSmallButton", "", [this] { turnPage(-1); });
    AlignUtil::flip(*_leftButton, AlignUtil::FLIP_HORIZONTAL);
    _rightButton = parts.button("scrollRightButton", "panels/scrollSmallButton", "", [this] { turnPage(1); });
    // Every scroll refreshes the arrows, whether it comes from a page turn or from dragging the
    // list.
    listen(*_list, ScrollContainer::Event::SCROLL, &InviteFriendsPanel::updatePageButtons);
}

void InviteFriendsPanel::onOrientationChange()
{
    // The text is read before the search field is disposed below.
    const std::string searched = _searchInput->text();
    for (const Ref<InviteFriendItem>& item : _allItems)
        item->removeFromParent(); // not disposed, since the items know which friends are selected
    // The loop runs over a copy, so it doesn't depend on `children()` staying the same while they
    // are disposed.
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
    // `turnPage` blocks touches until its tween ends. The list that the tween moves is gone now,
    // so the block is lifted here instead of waiting for `onPageTurned`.
    setTouchable(true);
    createViews(searched);
}

void InviteFriendsPanel::onFriendsChange()
{
    if (!Context::isFBConnected())
        return close();
    // Ids are compared in order, so an added, missing or moved friend leads to new items, while a
    // changed name alone does not.
    if (std::ranges::equal(
            _allItems, friends(), {}, [](const auto& item) { return item->userId(); }, &FriendVO::userId))
        return; // the player keeps his search and his selection
    // The selection is carried over by id. If a and b were chosen and the new list has b and c,
    // only b is selected afterwards.
    std::set<std::string> chosen;
    for (const Ref<InviteFriendItem>& item : _allItems)
        if (item->isSelected())
            chosen.insert(item->userId());
    createFriendItems();
    for (const Ref<InviteFriendItem>& item : _allItems)
        item->setSelected(chosen.contains(item->userId()));
    showMatchingFriends();
}

void InviteFriendsPanel::clearSearch()
{
    _searchInput->setText("");
    showMatchingFriends();
}

/// Shows the friends whose names begin with the searched text, sorted by name. If there are too many, chance decides
/// which of them are shown.
void InviteFriendsPanel::showMatchingFriends()
{
    // Names and search go through the same conversion. An empty search matches every friend,
    // because every name starts with an empty text.
    const std::string searched = toSearchText(_searchInput->text());
    // Layout updates are held back while the children are swapped, and requested once at the end.
    _grid->isUpdateBlocked = true;
    _grid->removeChildren();
    std::vector<Ref<InviteFriendItem>> found = _allItems;
    std::erase_if(found, [&](const auto& item) { return !toSearchText(item->username()).starts_with(searched); });
    // Shuffling before the cut makes the choice random, and sorting after it orders only those who
    // are left. If 80 matched and the limit were 50, a random 50 would appear in order of name.
    // The other 30 stay in `_allItems` and keep their selection.
    found = ArrayUtil::shuffle(found);
    found.resize(std::min(found.size(), CallsMap::MAX_FRIENDS));
    std::ranges::stable_sort(found, {}, [](const auto& item) { return item->username(); });
    for (const Ref<InviteFriendItem>& item : found)
        _grid->addChild(item);
    _grid->isUpdateBlocked = false;
    _grid->invalidate();
    _list->setScroll(0);
    updateButtons();
    timer(10ms, &InviteFriendsPanel::updatePageButtons); // after the grid has updated its layout
}

void InviteFriendsPanel::updateButtons()
{
    const auto isSelected = [](const Ref<InviteFriendItem>& item) { return item->isSelected(); };
    // All items count here, including those not shown. The check for an empty list is needed
    // because `all_of` is true for no items.
    _selectAllButton->setSelected(!_allItems.empty() && std::ranges::all_of(_allItems, isSelected));
    _sendButton->setEnabled(std::ranges::any_of(_allItems, isSelected));
}

void InviteFriendsPanel::onSelectAll()
{
    // The items that the search hides are changed as well.
    for (const Ref<InviteFriendItem>& item : _allItems)
        item->setSelected(_selectAllButton->isSelected());
    updateButtons();
}

void InviteFriendsPanel::updatePageButtons()
{
    _leftButton->setEnabledOrGreyedOut(_list->scroll() > 0);
    // With a `maxScroll` of 500, the button is enabled at 491 and greyed out from 492 on.
    _rightButton->setEnabledOrGreyedOut(_list->scroll() < _list->maxScroll() - SCROLL_END_TOLERANCE);
}

void InviteFriendsPanel::turnPage(int direction)
{
    // Touches stay blocked until `onPageTurned`, so the player can't drag the list against the
    // tween.
    setTouchable(false);
    _pageTween.stop();
    // One page is the visible length, cut off at both ends. With 400 visible, a maximum of 500 and
    // a position of 300, a step forward ends at 500 and a step back at 0.
    const double target = std::clamp(_list->scroll() + direction * _list->visibleLength(), 0., _list->maxScroll());
    _pageTween =
        tween<&ScrollContainer::scroll, &ScrollContainer::setScroll>(*_list, PAGE_SCROLL_TIME, target, Ease::circOut)
            .then(&InviteFriendsPanel::onPageTurned);
}

void InviteFriendsPanel::onSend()
{
    std::vector<std::string> chosen;
    for (const Ref<InviteFriendItem>& item : _allItems)
        if (item->isSelected())
            chosen.push_back(item->userId());
    // A life has its own call, so it must be tested before the branch for the other gifts.
    if (_init.gift == HelpersModel::LIFE_GIFT)
        FriendsModel::current().sendLife(chosen);
    else if (!_init.gift.empty())
        CallsMap::current().sendGifts(_init.gift, chosen);
    else if (!_init.askGift) // in this version the player can't ask for gifts
        CallsMap::current().inviteFriends(chosen);
    close();
}

void InviteFriendsPanel::dispose()
{
    // Items that aren't in the grid at the moment are not among the panel's descendants, so the
    // panel has to dispose of them itself.
    for (const Ref<InviteFriendItem>& item : std::exchange(_allItems, {}))
        item->dispose();
    Panel::dispose();
}
