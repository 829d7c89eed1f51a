#pragma once

#include "clip/Clip.h"
#include "display/Image.h"
#include "events/OpenPanelEvent.h"
#include "records/LiveOpVO.h"
#include "text/TextField.h"
#include "view/components/LiveOpToolTip.h"
#include "view/map/HitAreaButton.h"
#include "view/map/IMapControl.h"

/// A level on the map of a live event: a button with its number, and a chest if the level has one. Only the next level
/// can be played. Later ones have a tooltip that says which level comes before.
class LiveOpsMapLevel : public IMapControl {
public:
    enum State { PASSED, CURRENT, CLOSED };

    /// The scale of buttons and chests, whose pictures are made for the smaller world map.
    static constexpr double SCALE = 2;

    /// `stagePlace` is the level's number within its stage, from 1. `category` is that of the event.
    LiveOpsMapLevel(const LiveOpLevelVO& level, int stagePlace, const std::string& category);

    State state() const { return _state; }
    virtual void setState(State state);
    /// The data with which the panel of the level's chest is opened.
    LiveOpRewardInit makeRewardData(std::function<void(double)> callback) const;
    /// The middle of the button, on the map.
    Point fixedPos() const override;
    /// The bounds of the button on the map, without the glow around it.
    Rect buttonBounds() const;
    /// The bounds of the button, and of the chest if it is still there.
    std::vector<Rect> visiblePartsBounds() const;
    Rect visibleBounds() const override;
    const LiveOpLevelVO& data() const { return level; }

    int levelNo() const override { return level.id; }
    int zone() const override { return -1; }
    bool isLevel() const override { return true; }
    Point characterPos() const override { return position() + level.character.position - Point{4, 7}; }
    int characterDir() const override { return level.character.dir; }
    Point flyingItemDestination(double height) const override;

protected:
    /// What differs between the levels of the different event maps.
    struct Appearance {
        std::string layout = "LiveOpsMapLevel";
        // textures by `State`
        std::array<std::string, 3> textures = {"mapLevelPassed", "mapLevelCurrent", "mapLevelPassed"};
        double scale = SCALE;
        double chestScale = SCALE;
        std::string hitAreaName = "mapLevel";
        double hitAreaScale = 1;
        Point hitAreaOffset = {};
        bool isGreyWhenClosed = true;
        bool isNumberGreyWhenClosed = true;
        double glowShareOfPicture = 0.17; // width of the glow around the button, as a share of the picture
    };
    LiveOpsMapLevel(const LiveOpLevelVO& level, int stagePlace, const std::string& category, Appearance look);

    const LiveOpLevelVO level;  // a copy, because the event's record may be replaced
    const int displayedLevelNo; // on the button: in some events, each stage counts its levels from 1
    const Ref<Container> view;  // the button's picture and its number
    const Ref<TextField> number;
    const Ref<HitAreaButton> button;
    Ref<Clip> chest;

private:
    const Appearance _appearance;
    const std::string _category;
    const Ref<Image> _picture;
    State _state = CLOSED;
    Weak<LiveOpToolTip> _toolTip;

    void createChest();
    void updateLockedToolTip();
    void onLevel();
    void showTooltip(Point place);
};
