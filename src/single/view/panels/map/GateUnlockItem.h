#pragma once

#include "clip/Clip.h"
#include "ui/Button.h"
#include "view/components/KeyIcon.h"

#include <functional>

/// The place of one of a gate's keys: won, or a way to where it can be won.
class GateUnlockItem : public Container {
public:
    GateUnlockItem(int keyNo, std::function<void(int keyNo)> onFind);

    bool solved() const { return _isSolved; }
    void setSolved(bool isSolved);
    /// Its tick is still to be drawn.
    void chargeMark() { _foundMark->stopAt(1); }
    void playMark() { _foundMark->playFrom(1); }

private:
    bool _isSolved = false;
    Ref<Image> _support;
    Ref<KeyIcon> _icon;
    Ref<Clip> _foundMark;
    Ref<Button> _findButton;
};
