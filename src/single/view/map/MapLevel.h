#pragma once

#include "display/Image.h"
#include "text/TextField.h"
#include "view/map/HitAreaButton.h"
#include "view/map/IMapControl.h"
#include "view/map/MapFriends.h"

#include <array>

struct LevelVO;
class MoreLevels;

/// A level on the world map: its number, its stars, and a key for each item that was won there.
class MapLevel : public IMapControl {
public:
    explicit MapLevel(const LevelVO& level);

    void update();
    /// Shows this as the next level to play: larger and without stars. Behind the last released level, a sign that
    /// announces more levels takes its place.
    void showCurrentLevel() { setCurrent(true); }
    void hideCurrentLevel() { setCurrent(false); }
    /// Shows or hides the level. Levels that are not released stay hidden, except the first of them.
    void setVisibleIfReleased(bool isShown);
    /// Shows at most `most` of the friends whose highest level this is, and returns how many.
    int showFriends(int most, OccupiedAreas& areas) { return _friends->show(_levelNo, most, _isCurrent, areas); }
    /// Shows the level in grey: it can't be played yet.
    void disableLevel() { setPlayable(false); }

    bool enableForCharacter = true; // the guide may stand on this level

    Rect visibleBounds() const override;
    /// Includes friends and the merchant's parcel at this level.
    Rect signBounds() const override;
    void addOccupiedAreas(OccupiedAreas& areas) const override;
    /// The bounds of the number, on the map.
    Rect numberBounds() const;
    void simulateTap() override { onTap(); }
    int levelNo() const override { return _levelNo; }
    int zone() const override { return _zone; }
    bool isLevel() const override { return true; }
    Point characterPos() const override;
    int characterDir() const override { return _characterDir; }
    Point prizePos() const override { return _prizeOffset + Point{30, -60}; }
    Point flyingItemDestination(double height) const override;
    double finishItemsFlying() override;
    std::vector<BubbleVO> asTutorialBubble() override;
    std::optional<Point> asTutorialArrow() const override;

private:
    const int _levelNo, _zone;
    const Point _characterOffset, _prizeOffset;
    const int _characterDir;

    Ref<Container> _pictureAndNumber;
    Ref<Image> _picture;
    Ref<TextField> _txtLevelNo;
    Ref<HitAreaButton> _button;
    Ref<Container> _starsAndKeys;
    std::array<Ref<Image>, 3> _stars, _keys;
    Ref<MapFriends> _friends;
    bool _isCurrent = true; // so that the first `setCurrent(false)` sets the pictures
    Ref<MoreLevels> _moreLevelsSign;

    void setPlayable(bool isPlayable);
    void setCurrent(bool isCurrent);
    void setAppearance(const std::string& look);
    void showStarsAndKeys();
    Rect tutorialBounds() const;
    void onTap() const;
};
