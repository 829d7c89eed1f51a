#pragma once

#include "ui/Button.h"

#include <string>

struct FriendVO;

/// A friend, or the player, and the best score in a level; a heart sends the friend a life.
class HighScoresItem : public Container {
public:
    HighScoresItem(int rank, const FriendVO& one, int levelNo);

private:
    const std::string _userId;
    Ref<Button> _sendLifeButton; // only where a life can be sent to
    Ref<Image> _maxLivesButton;  // stands in its place while one is on its way

    void onSendLife();
    void updateSendLife();
    void showSendLife(bool isPossible);
};
