#pragma once

#include "ui/Button.h"

#include <string>

struct FriendVO;

/// A row of `HighScores`: a friend or the player with the best score in a level. A button sends the friend a life.
class HighScoresItem : public Container {
public:
    HighScoresItem(int rank, const FriendVO& one, int levelNo);

private:
    const std::string _userId;
    Ref<Button> _sendLifeButton; // null for the player and for friends who are only invited
    Ref<Image> _fullLivesIcon;   // replaces the button while the friend can't receive a life

    void onSendLife();
    void updateSendLifeButton();
    void setSendLifeButtonVisible(bool isPossible);
};
