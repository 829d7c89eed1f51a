#pragma once

#include "display/Image.h"
#include "text/TextField.h"
#include "view/map/HitAreaButton.h"
#include "view/map/IMapControl.h"
#include "view/map/MapFriends.h"

#include <array>

struct LevelVO;
class MoreLevels;

/// A level of the road: its number, its stars, and a key for each item that was got there.
class MapLevel : public IMapControl {
public:
    explicit MapLevel(const LevelVO& level);

    /// As the player's record has it.
    void update();
    /// The one to be played next is larger and has no stars yet. Behind the last level that is out, a sign promises
    /// more.
    void showCurrentLevel() { setCurrent(true); }
    void hideCurrentLevel() { setCurrent(false); }
    /// Never one far behind the released levels.
    void setShown(bool isShown);
    /// Of those whose furthest level it is, at most so many; answers with their number.
    int showFriends(int most, MapRooms& rooms) { return _friends->show(_levelNo, most, _isCurrent, rooms); }
    /// It can be seen, but not be played yet.
    void disableLevel() { setPlayable(false); }

    bool enableForCharacter = true; // the map's character may stand here

    Rect room() const override;
    void addRooms(MapRooms& rooms) const override;
    /// On the map.
    Rect number() const;
    void press() override { onTap(); }
    int levelNo() const override { return _levelNo; }
    int zone() const override { return _zone; }
    bool isLevel() const override { return true; }
    Point characterPos() const override;
    int characterDir() const override { return _characterDir; }
    Point prizePos() const override { return _prize + Point{30, -60}; }
    Point flyingItemDestination(double height) const override;
    double finishItemsFlying() override;
    std::vector<BubbleVO> asTutorialBubble() override;
    std::optional<Point> asTutorialArrow() const override;

private:
    const int _levelNo, _zone;
    const Point _character, _prize;
    const int _characterDir;

    Ref<Container> _view; // the button's picture and its number
    Ref<Image> _picture;
    Ref<TextField> _number;
    Ref<HitAreaButton> _button;
    Ref<Container> _info;
    std::array<Ref<Image>, 3> _stars, _keys;
    Ref<MapFriends> _friends;
    bool _isCurrent = true; // until it has its first look
    Ref<MoreLevels> _moreLevels;

    void setPlayable(bool isPlayable);
    void setCurrent(bool isCurrent);
    void setLook(const std::string& look);
    void showStarsAndKeys();
    Rect halo() const;
    void onTap() const;
};
