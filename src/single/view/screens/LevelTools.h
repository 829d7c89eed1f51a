#pragma once

#include "view/bars/RigInformationBar.h"
#include "view/bars/TracesBar.h"

struct KeyEvent;

/// What helps developers in a level: buttons that win and lose it, and texts about the deal and the board's state.
/// With Ctrl and Shift, I shows the deal and D the state.
class LevelTools : public Container {
public:
    /// The function tells the board's state.
    LevelTools(EventSender& dispatcher, std::function<std::string()> report);

    /// On and off.
    void showRigInfo();

private:
    EventSender& _dispatcher;
    const std::function<std::string()> _report;
    Weak<RigInformationBar> _rigInfo;
    Ref<TracesBar> _traces;
    Weak<TextField> _warning;

    void addButton(const char* label, void (LevelTools::*onClick)());
    void win();
    void lose();
    void onKeyDown(const KeyEvent& event);
    void showTraces();
    void onBoardStart();
    void checkGold();
    void layOut();
};
