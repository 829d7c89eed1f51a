#pragma once

#include "clip/Clip.h"
#include "ui/Button.h"
#include "view/components/KeyIcon.h"

#include <functional>

/// A key in the panel of a gate: marked if the player has won it, otherwise with a button that leads to its house.
class GateUnlockItem : public Container {
public:
    GateUnlockItem(int keyNo, std::function<void(int keyNo)> onFind);

    bool solved() const { return _isKeyWon; }
    void setSolved(bool isSolved);
    /// Hides the mark, so that `playMark` can draw it.
    void chargeMark() { _foundMark->jumpAndStop(1); }
    void playMark() { _foundMark->playFrom(1); }

private:
    bool _isKeyWon = false;
    Ref<Image> _background;
    Ref<KeyIcon> _icon;
    Ref<Clip> _foundMark;
    Ref<Button> _findButton;
};
