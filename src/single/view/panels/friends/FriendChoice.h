#pragma once

#include "model/vos/FriendVO.h"
#include "ui/Button.h"

#include <string>

class FriendParts;

/// A friend in a list to choose from: a tap anywhere on it sets or takes back a tick, which `Button::Event::CHANGE`
/// tells. It is built when it first comes on the stage, so that a long list costs little.
class FriendChoice : public Container {
public:
    static constexpr int TOUCH_THRESHOLD = 16; // units that a finger may move and still taps

    const std::string& userId() const { return _userId; }
    const std::string& username() const { return name; }
    bool isSelected() const { return _isSelected; }
    void setSelected(bool isSelected);

protected:
    explicit FriendChoice(const FriendVO& one);

    virtual void build() = 0;
    /// Picture and tick.
    void createCommon(const FriendParts& parts);

private:
    const std::string _userId, _photoPath;
    bool _isSelected = false;
    Ref<Button> _tick;
    std::optional<Point> _pressedAt;

    void onAdded();
    void onTouch(const TouchEvent& event);
};
