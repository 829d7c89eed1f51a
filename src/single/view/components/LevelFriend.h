#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "text/TextField.h"

struct FriendVO;

/// A face and its best score in a level, on the level's tooltip.
class LevelFriend : public Container {
public:
    LevelFriend();

    /// Shows the friend, or nothing for none; answers with the score.
    int update(const FriendVO* one, int levelNo, bool best = false);

    /// The better one of two wears a star.
    bool isBest() const { return _isBest; }
    void setBest(bool isBest);

private:
    bool _isBest = false;
    Ref<Image> _frame;
    Ref<Container> _photo;
    Ref<TextField> _txtScore;

    void showPhoto(const std::string& address);
};
