/*
 * Builds one row of a score list from layout parts and fills it according to the best score in the
 * level. A row without a score ends with an invite button and the player's own row ends with the
 * score. Another friend's row also gets a button that sends a life, and an icon that can take its
 * place. The button, the icon and the listener are thus created together or not at all, and the
 * listener keeps the two in step with the friends model.
 */
#include "view/components/HighScoresItem.h"

#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "model/FriendsModel.h"
#include "model/HelpersModel.h"
#include "model/UserModel.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "utils/StringUtil.h"
#include "view/components/FriendLayoutParts.h"

constexpr double PHOTO_RADIUS = 14;

HighScoresItem::HighScoresItem(int rank, const FriendVO& one, int levelNo) : _userId(one.userId)
{
    name = one.username;
    const bool isWide = Context::isLandscape();
    const int score = FriendsModel::current().getBestScore(_userId, levelNo);
    const bool isMyself = score > 0 && _userId == UserModel::current().userId();
    const FriendLayoutParts parts(*this, isWide ? "HighScoresItem" : "HighScoresItem_Portrait");
    // Both choices go into the picture's name: the player's own row in portrait uses
    // "panels/highScoreItemActiveP".
    parts.image("support", std::string("panels/highScoreItem") + (isMyself ? "Active" : "") + (isWide ? "" : "P"));
    parts.roundPhoto("pictureHolder", one.photoPath, PHOTO_RADIUS);
    parts.text("txtRank", std::to_string(rank));
    parts.friendName("txtName", one.username);
    if (score == 0) {
        parts.button("inviteButton", "panels/inviteAllButton", LangManager::current().getLang("highScores_invite"),
                     [id = _userId] { CallsMap::current().inviteFriends({id}); });
        return;
    }
    parts.text("txtScore", StringUtil::addDigitSeparators(int64_t{score}));
    if (isMyself)
        return;
    _sendLifeButton = parts.button("sendLifeButton", "panels/sendLifeButton", "", [this] { onSendLife(); });
    _fullLivesIcon = parts.image("maxLivesButton", "panels/maxLivesButton");
    updateSendLifeButton();
    // Comes after both parts exist, because the handler uses the button and the icon without
    // checking them for null.
    listen(Context::dispatcher(), UserEvent::FRIENDS_LIVES_SENT, &HighScoresItem::updateSendLifeButton);
}

/// Hides the button at once. `FRIENDS_LIVES_SENT` shows it again if the life was not sent.
void HighScoresItem::onSendLife()
{
    FriendsModel::current().sendLife({_userId});
    setSendLifeButtonVisible(false);
}

void HighScoresItem::updateSendLifeButton()
{
    setSendLifeButtonVisible(FriendsModel::current().canSendLife(_userId));
}

void HighScoresItem::setSendLifeButtonVisible(bool isPossible)
{
    _sendLifeButton->setVisible(isPossible);
    // While `ENABLE_LIFE_GIFT` is off the icon stays hidden, so a row may show neither.
    _fullLivesIcon->setVisible(!isPossible && HelpersModel::ENABLE_LIFE_GIFT);
}
