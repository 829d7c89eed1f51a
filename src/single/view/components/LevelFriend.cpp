/*
 * Shows a photo in a frame with a score below the surface of one reusable view. The frame and the
 * score field stay, while the photo is built again at each update. `update` returns the score, so
 * the star can still be set afterwards with `setHasBestScore`.
 */
#include "view/components/LevelFriend.h"

#include "managers/AssetsManager.h"
#include "model/FriendsModel.h"
#include "services/Context.h"
#include "utils/StringUtil.h"
#include "view/components/FriendLayoutParts.h"

constexpr double PHOTO_RADIUS = 32;

LevelFriend::LevelFriend()
{
    const LayoutParts parts(*this, "LevelFriend");
    _photoFrame = addChild(make<Image>(AssetsManager::current().getTexture("levelFriend")));
    _txtScore = parts.text("txtScore", "");
    showPhoto("");
}

int LevelFriend::update(const FriendVO* one, int levelNo, bool best)
{
    setVisible(one);
    // The former photo and score stay in place, only hidden.
    if (!one)
        return 0;
    const int score = FriendsModel::current().getBestScore(one->userId, levelNo);
    _txtScore->setText(StringUtil::addDigitSeparators(int64_t{score}));
    showPhoto(Context::isFBConnected() ? one->photoPath : "");
    setHasBestScore(best);
    return score;
}

void LevelFriend::showPhoto(const std::string& address)
{
    // `roundPhoto` makes a new photo each time, so the former one has to go first.
    if (_photo)
        _photo->dispose();
    _photo = FriendLayoutParts(*this, "LevelFriend").roundPhoto("picture", address, PHOTO_RADIUS);
}

void LevelFriend::setHasBestScore(bool isBest)
{
    _isBest = isBest;
    _photoFrame->setTextureKeepingSize(AssetsManager::current().getTexture(isBest ? "levelFriendBest" : "levelFriend"));
}
