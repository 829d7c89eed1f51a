/*
 * Builds the two tabs for sending and receiving gifts, and keeps the list of messages up to date
 * while the panel is open. createViews() disposes of all views and creates them again for a player
 * who is signed in or not, and only a signed-in player gets _messages. Later changes arrive as
 * events: showMessages() only updates the rows that differ, while onFriendsChange() rebuilds the
 * panel if its present form no longer fits. The mascots' pictures are loaded separately, and
 * showMascots() adds them when they are there.
 */
#include "view/panels/friends/GiftsPanel.h"

#include "events/HelperEvent.h"
#include "events/UserEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "model/AssetsMap.h"
#include "model/HelpersModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/components/FriendLayoutParts.h"
#include "view/components/GiftsNotification.h"
#include "view/panels/friends/FriendsExample.h"
#include "view/panels/friends/GiftItem.h"
#include "view/panels/friends/MessageItem.h"

#include <algorithm>

static const EventsMap::Route<GiftsPanel> route{
    OpenPanelEvent::GIFTS_PANEL,
    {{""}, {"received", {}, FriendsExample::signIn}, {"send", {}, FriendsExample::signIn, [] {
                                                          // The example data contains gifts, which would open
                                                          // the other tab at first, so the "send" example has
                                                          // to switch.
                                                          if (const auto* panel =
                                                                  PopUpManager::current().getPanel<GiftsPanel>())
                                                              panel->selectSendTab();
                                                      }}}};

void GiftsPanel::createChildren()
{
    createViews();
    listen(*dispatcher, HelperEvent::MESSAGES_CHANGE, &GiftsPanel::showMessages);
    listen(*dispatcher, UserEvent::FRIENDS_CHANGE, &GiftsPanel::onFriendsChange);
    announceContentReady();
}

/// Creates the views again if the player has signed in or out, or is online again.
void GiftsPanel::onFriendsChange()
{
    // _messages shows for which case the views were built, as it is null for a player who isn't
    // signed in. If nothing of this has changed, the views stay, and with them the chosen tab and
    // the scroll position.
    if (Context::isFBConnected() != static_cast<bool>(_messages) || childByName("txtOffline"))
        createViews();
}

/// If gifts wait for the player, their tab is open at first.
void GiftsPanel::createViews()
{
    // Read before the views are replaced, so that a rebuild keeps the player's tab. Without
    // earlier tabs, three waiting gifts give 1, the received tab, and none give 0.
    const int tab = _tabs ? _tabs->selectedIndex() : HelpersModel::current().giftsPendingAccept() > 0 ? 1 : 0;
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
    // Must be cleared, since onFriendsChange() and showMessages() take a _messages that is set to
    // mean that the list exists.
    _messages = nullptr;
    const LangManager& texts = LangManager::current();
    createCommonChildren("GiftsPanel", texts.getLang("panel_gifts_title"));
    const FriendLayoutParts parts(*this, "GiftsPanel");
    _sendTab = createTab(parts, "sendTab", texts.getLang("panel_gifts_sendTab"));
    _receivedTab = createTab(parts, "receivedTab", texts.getLang("panel_gifts_receivedTab"));
    const Ref<GiftsNotification> counter = _receivedTab->container().addChild(make<GiftsNotification>());
    counter->setPosition(LayoutManager::askPoint("GiftsPanel.counter"));
    // Has to exist before createGifts(), because showMascots() centers the mascots on it.
    _holder = parts.frame("holder", "panels/purchaseTabSupport", LayoutManager::askRectangle("GiftsPanel.holder.grid"));
    createGifts(parts);
    if (Context::isFBConnected()) {
        createMessages(parts);
        _tabs.emplace(
            std::vector{_sendTab, _receivedTab}, [this] { showSelectedTab(); }, tab);
        // Needs both _tabs and _messages, so it comes after they are set.
        return showSelectedTab();
    }
    // There is no callback here, because showSelectedTab() uses _messages, which is null in this
    // case. The tabs can't be touched either, so the first one stays chosen.
    _tabs.emplace(std::vector{_sendTab, _receivedTab}, std::function<void()>(), 0);
    moveToTop(*_sendTab);
    _sendTab->setTouchable(false);
    _receivedTab->setTouchable(false);
    DisplayUtil::greyOut(*_receivedTab);
    _receivedTab->setAlpha(0.6);
    parts.addSignInButton([this] { close(); });
}

// Creates a toggle button with one picture and one label style for each of its two states. For
// "sendTab" the styles come from the keys "sendTab.label" and "sendTab.chosenLabel" of the layout.
Ref<Button> GiftsPanel::createTab(const FriendLayoutParts& parts, const std::string& name,
                                  const std::string& label) const
{
    const AssetsManager& assets = AssetsManager::current();
    return parts.add(name, Button::createToggleButton(assets.getTexture("panels/giftsTab"),
                                                      assets.getTexture("panels/giftsTabActive"), {}, label,
                                                      LayoutManager::askStyle(parts.key(name + ".label")),
                                                      LayoutManager::askStyle(parts.key(name + ".chosenLabel"))));
}

void GiftsPanel::createGifts(const FriendLayoutParts& parts)
{
    _gifts = addChild(make<Container>());
    _mascots = _gifts->addChild(make<Container>());
    _mascots->setTouchable(false);
    AssetsManager::current().loadAssets(*_mascots, AssetsMap::getAllGuidesAtlas(), [this] { showMascots(); });
    const std::vector<const HelperVO*> gifts = HelpersModel::current().giftHelpers();
    // Only the first gift is offered. The check for an empty list is needed because front()
    // requires an element.
    if (Context::isFBConnected() && !gifts.empty())
        LayoutManager::position(_gifts->addChild(make<GiftItem>(gifts.front()->name)).get(), parts.key("giftsGroup"));
}

/// Shows the guides of all worlds that the player has reached, together on a beach, the latest one at the back. Called
/// when their pictures are loaded.
void GiftsPanel::showMascots()
{
    const Ref<Image> shore = LayoutParts(*_gifts, "GiftsPanel").image("shore", "panels/giftsShore");
    shore->setTouchable(false);
    // Index 0 puts the shore behind the mascots, although it is created after them.
    _gifts->addChildAt(shore, 0);
    const LayoutParts parts(*_mascots, "GiftsPanel");
    // Counts down because later children are drawn in front: with three worlds the order is 3, 2,
    // 1, and the first guide stands at the front.
    for (int map = UserModel::current().maxMap(); map > 0; --map)
        parts.image("mascot" + std::to_string(map), "panels/mascotPoi" + std::to_string(map));
    // A single mascot would stand at its place in the group, so it gets a layout of its own.
    if (_mascots->children().size() == 1)
        LayoutManager::apply(_mascots->children().front().get(), parts.key("mascotAlone"));
    AlignUtil::center(_holder.get(), _mascots.get(), -40); // the pictures have an empty margin on the left
    tweenFrom(*shore, 0.3, {.alpha = 0});
    // The pictures' empty margins must not count as part of the panel's size, by which the panel is centred.
    _mascots->setClip(_holder->bounds(*_mascots));
    tweenFrom(*_mascots, 0.3, {.alpha = 0});
}

void GiftsPanel::createMessages(const FriendLayoutParts& parts)
{
    _messages = parts.scrollContainer("messagesScroller");
    const LayoutParts inside(_messages->content(), "GiftsPanel");
    _messageRows = inside.column("messagesGroup");
    _noMessagesView = _messages->content().addChild(make<Container>());
    const LayoutParts none(*_noMessagesView, "GiftsPanel");
    none.frame("noMassageSupport");
    none.text("txtNoMessages", LangManager::current().getLang("panel_gifts_noMessages"));
    // Fills the list at once, so _messageRows and _noMessagesView must be set by now.
    showMessages();
}

/// The chosen tab is drawn in front of the tabs' background, the other one behind it.
void GiftsPanel::showSelectedTab()
{
    const bool isSending = _tabs->selectedIndex() == 0;
    Button &chosen = isSending ? *_sendTab : *_receivedTab, &other = isSending ? *_receivedTab : *_sendTab;
    // Each layer is moved above the one before it, so the order of this list is the drawing order.
    // With the send tab chosen, the received tab is at the bottom and the send tab at the top.
    for (DisplayObject* layer :
         std::initializer_list<DisplayObject*>{&other, _holder.get(), _gifts.get(), _messages.get(), &chosen})
        moveToTop(*layer);
    _gifts->setVisible(isSending);
    _messages->setVisible(!isSending);
}

void GiftsPanel::showMessages()
{
    // The messages can also change while the player isn't signed in, and then there is no list to
    // update.
    if (!_messages)
        return;
    const std::vector<MessageVO>& messages = HelpersModel::current().messages();
    // Rows are matched by their name, which has to be the request ID of their message. Old rows
    // must go before new ones are added, because addMessageRows() uses the index of a message as
    // the index of its row.
    for (const Ref<DisplayObject>& row : std::vector(_messageRows->children()))
        if (std::ranges::find(messages, row->name, &MessageVO::requestId) == messages.end())
            row->dispose();
    addMessageRows();
    _noMessagesView->setVisible(messages.empty());
    _messages->setScroll(_messages->scroll()); // the list may be shorter than before
}

/// Adds a few rows in each frame, from the top, so that a long list doesn't block the game.
void GiftsPanel::addMessageRows()
{
    constexpr size_t ROWS_ADDED_PER_FRAME = 8;
    // Read again in each frame, because messages may have come or gone since the last one.
    const std::vector<MessageVO>& messages = HelpersModel::current().messages();
    size_t added = 0;
    for (size_t index = 0; index < messages.size(); ++index) {
        if (_messageRows->childByName(messages[index].requestId))
            continue;
        // Only missing rows count, and the ninth one ends this frame's work. Of 20 new messages,
        // 8, 8 and 4 rows are added in three frames, while exactly 8 need no second frame.
        if (added++ == ROWS_ADDED_PER_FRAME)
            return void(later(0, &GiftsPanel::addMessageRows));
        // All messages before this one already have their rows, so the index is the right place,
        // even for a new message in the middle of the list.
        _messageRows->addChildAt(make<MessageItem>(messages[index]), index);
    }
}

// The pictures are released only while isDisposed() is still false, so a repeated call doesn't
// remove them again. For this the check has to stay before Panel::dispose().
void GiftsPanel::dispose()
{
    // The callback of the tabs holds a pointer to this panel, so they go first.
    _tabs.reset();
    // The pictures are still needed if the panel has been opened again.
    if (!isDisposed() && !PopUpManager::current().getPanel<GiftsPanel>())
        AssetsManager::current().removeAssets(AssetsMap::getAllGuidesAtlas());
    Panel::dispose();
}
