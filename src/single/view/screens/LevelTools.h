#pragma once

#include "view/bars/RigInformationBar.h"
#include "view/bars/TracesBar.h"

class Game;
struct KeyEvent;

/// Tools for developers during a level: buttons that win or lose it, and texts about the deal (Ctrl+Shift+I) and the
/// state of the board (Ctrl+Shift+D). In testing mode, each match shows its times.
class LevelTools : public Container {
public:
    LevelTools(EventSender& dispatcher, const Game& game);

    /// Shows the text about the deal, or hides it.
    void showRigInfo();

private:
    EventSender& _dispatcher;
    const Game& _game;
    Weak<RigInformationBar> _rigInfo;
    Ref<TracesBar> _traceInfoBar;
    Ref<InformationBar> _matchInfo;
    Weak<TextField> _goldenPairWarning;

    void addButton(const char* label, void (LevelTools::*onClick)());
    void winLevel();
    void loseLevel();
    void onKeyDown(const KeyEvent& event);
    void toggleTraceInfo();
    void onBoardStart();
    void warnIfGoldenPairBlocked();
    void onMakePair();
    void showMatchInfo();
    void updateLayout();
};
