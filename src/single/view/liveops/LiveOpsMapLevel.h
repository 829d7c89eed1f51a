#pragma once

#include "clip/Clip.h"
#include "display/Image.h"
#include "events/OpenPanelEvent.h"
#include "model/vos/LiveOpVO.h"
#include "text/TextField.h"
#include "view/components/LiveOpToolTip.h"
#include "view/map/HitAreaButton.h"
#include "view/map/IMapControl.h"

/// A level on the map of a live event: its number, and its chest if it has one. Only the next one can be played; a
/// later one tells what opens it.
class LiveOpsMapLevel : public IMapControl {
public:
    enum State { PASSED, CURRENT, CLOSED };

    static constexpr double SCALE = 2; // of buttons and chests, whose pictures are those of the world map

    /// Stages count their levels from 1. The category is the event's.
    LiveOpsMapLevel(const LiveOpLevelVO& level, int stagePlace, const std::string& category);

    State state() const { return _state; }
    virtual void setState(State state);
    /// What the panel of its chest is opened with.
    LiveOpRewardInit makeRewardData(std::function<void(double)> callback) const;
    /// The middle of its button, on the map.
    Point fixedPos() const override;
    /// What is seen of its button, on the map, without its light.
    Rect face() const;
    /// The same with its chest, if that is still there.
    std::vector<Rect> faces() const;
    Rect room() const override;
    const LiveOpLevelVO& data() const { return level; }

    int levelNo() const override { return level.id; }
    int zone() const override { return -1; }
    bool isLevel() const override { return true; }
    Point characterPos() const override { return position() + level.character.place - Point{4, 7}; }
    int characterDir() const override { return level.character.dir; }
    Point flyingItemDestination(double height) const override;

protected:
    /// What the kinds of maps do differently.
    struct Look {
        std::string layout = "LiveOpsMapLevel";
        std::array<std::string, 3> pictures = {"mapLevelPassed", "mapLevelCurrent", "mapLevelPassed"}; // by state
        double scale = SCALE;
        double chestScale = SCALE;
        std::string hitArea = "mapLevel";
        double hitAreaGrows = 1;
        Point hitAreaOffset = {};
        bool greysClosed = true;
        bool greysNumber = true;
        double light = 0.17; // around the button, a part of its picture
    };
    LiveOpsMapLevel(const LiveOpLevelVO& level, int stagePlace, const std::string& category, Look look);

    const LiveOpLevelVO level; // its own: the event's record may be replaced
    const int shownNo;         // as the player counts it
    const Ref<Container> view; // the button's picture and its number
    const Ref<TextField> number;
    const Ref<HitAreaButton> button;
    Ref<Clip> chest;

private:
    const Look _look;
    const std::string _category;
    const Ref<Image> _picture;
    State _state = CLOSED;
    Weak<LiveOpToolTip> _toolTip;

    void createChest();
    void showWhatOpensIt();
    void onLevel();
    void showTooltip(Point place);
};
