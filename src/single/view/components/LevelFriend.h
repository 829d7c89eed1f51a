#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "text/TextField.h"

struct FriendVO;

/// A friend's photo and best score, shown in the tooltip of a level.
class LevelFriend : public Container {
public:
    LevelFriend();

    /// Shows the friend, or hides the view if there is none. Returns the friend's score.
    int update(const FriendVO* one, int levelNo, bool best = false);

    /// Whether the photo is marked with a star, because this score is the higher one of the two in the tooltip.
    bool isBest() const { return _isBest; }
    void setHasBestScore(bool isBest);

private:
    bool _isBest = false;
    Ref<Image> _photoFrame;
    Ref<Container> _photo;
    Ref<TextField> _txtScore;

    void showPhoto(const std::string& address);
};
