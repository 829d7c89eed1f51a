#pragma once

#include "view/bars/RigInformationBar.h"
#include "view/bars/TracesBar.h"

class Game;
struct KeyEvent;

/// What helps developers in a level: buttons that win and lose it, and texts about the deal and the board's state.
/// With Ctrl and Shift, I shows the deal and D the state. In the testing mode each match shows its times.
class LevelTools : public Container {
public:
    LevelTools(EventSender& dispatcher, const Game& game);

    /// On and off.
    void showRigInfo();

private:
    EventSender& _dispatcher;
    const Game& _game;
    Weak<RigInformationBar> _rigInfo;
    Ref<TracesBar> _traces;
    Ref<InformationBar> _matchInfo;
    Weak<TextField> _warning;

    void addButton(const char* label, void (LevelTools::*onClick)());
    void win();
    void lose();
    void onKeyDown(const KeyEvent& event);
    void showTraces();
    void onBoardStart();
    void checkGold();
    void onMakePair();
    void showMatchInfo();
    void layOut();
};
