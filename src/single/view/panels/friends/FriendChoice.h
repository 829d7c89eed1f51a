#pragma once

#include "records/FriendVO.h"
#include "ui/Button.h"

#include <string>

class FriendLayoutParts;

/// Base of a friend's entry in a list. A tap anywhere on the entry selects or deselects the friend, and sends
/// `Button::Event::CHANGE`. The views are only created when the entry is first added to the stage, so that a long list
/// opens quickly.
class FriendChoice : public Container {
public:
    static constexpr int TOUCH_THRESHOLD = 16; // a touch that moves farther is no tap

    const std::string& userId() const { return _userId; }
    const std::string& username() const { return name; }
    bool isSelected() const { return _isSelected; }
    void setSelected(bool isSelected);

protected:
    explicit FriendChoice(const FriendVO& one);

    virtual void createViews() = 0;
    /// Creates the friend's photo and the check mark.
    void createCommonViews(const FriendLayoutParts& parts);

private:
    const std::string _userId, _photoPath;
    bool _isSelected = false;
    Ref<Button> _checkMark;
    std::optional<Point> _pressPosition;

    void onAdded();
    void onTouch(const TouchEvent& event);
};
