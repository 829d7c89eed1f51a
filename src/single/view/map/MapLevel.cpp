/*
 * Shows one level on the map and opens its start panel on a tap. The look depends on two separate
 * settings, grey or playable and passed or current, and update() resets both before it takes the
 * visibility from the player's progress. Stars and keys are read anew from the models each time
 * the current state is set and when the items change. Where a sign for more levels replaces the
 * button, the bounds and the character's place follow the sign. Most bounds are in the parent's
 * coordinates, while those for tutorials are on the stage.
 */
#include "view/map/MapLevel.h"

#include "controller/AutoPopController.h"
#include "events/ItemsEvent.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/ToolTipManager.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "ui/TouchSheet.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/map/Hop.h"
#include "view/map/LevelToolTip.h"
#include "view/map/MoreLevels.h"

namespace {

constexpr double SMALL_LEVEL_BUTTON_SCALE = 0.8; // levels are smaller on the maps of the last worlds
constexpr int FIRST_WORLD_WITH_SMALL_LEVEL_BUTTONS = 14;
constexpr Point FINGER_TO_TOOLTIP_OFFSET{
    0, 45}; // from the finger to the tooltip, so that the level's number stays visible
constexpr double HALF_GUIDE_WIDTH = 50;

} // namespace

// The members are initialized in the order in which the header declares them, and later ones use
// earlier ones: the picture and the number go into their container, and the button then takes that
// container. Keep that order when you move a declaration.
MapLevel::MapLevel(const LevelVO& level)
    : _levelNo(level.number),
      _zone(level.zone),
      _characterOffset{static_cast<double>(level.chrOffsetX), static_cast<double>(level.chrOffsetY)},
      _prizeOffset{static_cast<double>(level.prOffsetX), static_cast<double>(level.prOffsetY)},
      _characterDir(level.chrDir),
      _pictureAndNumber(make<Container>()),
      _picture(_pictureAndNumber->addChild(make<Image>())),
      _txtLevelNo(_pictureAndNumber->addChild(make<TextField>(0, 0, std::to_string(_levelNo)))),
      _button(addChild(make<HitAreaButton>(_pictureAndNumber, "mapLevel", 1))),
      _starsAndKeys(addChild(make<Container>()))
{
    name = "level" + std::to_string(_levelNo);
    _button->setAction([this] { onTap(); });
    ToolTipManager::current().assignCustomToolTip(
        make<LevelToolTip>(_levelNo, *_button), *_button,
        {.align = std::string(AlignUtil::ALIGN_CENTER_TOP), .offset = FINGER_TO_TOOLTIP_OFFSET});

    // Stars and keys are added after the button and so lie in front of it. They must not catch the
    // touches that are meant for it.
    _starsAndKeys->setTouchable(false);
    const LayoutParts parts(*_starsAndKeys, "MapLevel");
    for (size_t i = 0; i < 3; ++i) {
        const std::string no = std::to_string(i + 1);
        _stars[i] = parts.image("star" + no, "emptyLevelStar");
        _keys[i] = parts.image("key" + no, "mapLevelKey");
    }
    _friends = addChild(make<MapFriends>());
    listen(Context::dispatcher(), ItemsEvent::ITEMS_DATA_CHANGE, &MapLevel::showStarsAndKeys);
    if (level.map >= FIRST_WORLD_WITH_SMALL_LEVEL_BUTTONS)
        setScale(SMALL_LEVEL_BUTTON_SCALE);
    setPosition(level.pos);
    setCurrent(false);
}

// Undoes disableLevel() and showCurrentLevel(), so whoever wants either must call it after this.
// If the next level is 12, levels up to 12 are shown and 13 is hidden.
void MapLevel::update()
{
    setPlayable(true);
    setCurrent(false);
    setVisibleIfReleased(_levelNo <= UserModel::current().nextLevel());
}

void MapLevel::setVisibleIfReleased(bool isShown)
{
    setVisible(isShown && _levelNo <= UserModel::lastReleasedLevel() + 1);
}

void MapLevel::setCurrent(bool isCurrent)
{
    // The pictures change only with the state. What follows runs on every call, so that it picks
    // up a new last released level or new stars.
    if (std::exchange(_isCurrent, isCurrent) != isCurrent)
        setAppearance(isCurrent ? "Current" : "Passed");
    // If 100 is the last released level, level 101 turns into the sign once it is current. As a
    // passed level it keeps its button.
    const bool isPromise = isCurrent && _levelNo == UserModel::lastReleasedLevel() + 1;
    _button->setVisible(!isPromise);
    _starsAndKeys->setVisible(!isPromise);
    if (isPromise && !_moreLevelsSign) {
        _moreLevelsSign = addChild(make<MoreLevels>());
        LayoutManager::position(_moreLevelsSign.get(), "MapLevel.moreLevels");
    } else if (!isPromise && _moreLevelsSign) {
        // The member is emptied before the sign is disposed, since visibleBounds() and
        // characterPos() take a set member to mean that the sign is shown.
        std::exchange(_moreLevelsSign, nullptr)->dispose();
    }
    for (const Ref<Image>& star : _stars)
        star->setVisible(!isCurrent);
    showStarsAndKeys();
}

void MapLevel::setAppearance(const std::string& look)
{
    // The look is part of both names: "Passed" leads to the texture mapLevelPassed, the layout
    // entry MapLevel.levelButtonPassed and the text style below it.
    const std::string key = "MapLevel.levelButton" + look;
    _picture->setTexture(AssetsManager::current().getTexture("mapLevel" + look));
    TextStyle::applyStyle(*_txtLevelNo, LayoutManager::askStyle(key + ".label"));
    LayoutManager::position(_button.get(), key);
}

void MapLevel::showStarsAndKeys()
{
    const auto stars = static_cast<size_t>(UserModel::current().getLevelStars(_levelNo));
    const auto keys = static_cast<size_t>(ItemsModel::current().collectedAmountForLevel(_levelNo));
    // With 2 stars and 1 key, the first two stars get the full picture, the third keeps the one it
    // has, and only the first key is visible.
    for (size_t i = 0; i < 3; ++i) {
        if (i < stars)
            _stars[i]->setTexture(AssetsManager::current().getTexture("fullLevelStar"));
        _keys[i]->setVisible(i < keys);
    }
}

void MapLevel::setPlayable(bool isPlayable)
{
    _button->setTouchable(isPlayable);
    if (isPlayable)
        DisplayUtil::clearFilter(*_button);
    else
        DisplayUtil::greyOut(*_button);
    // Alpha hides the stars here because setCurrent() controls their visibility. That way neither
    // call undoes the other.
    for (const Ref<Image>& star : _stars)
        star->setAlpha(isPlayable ? 1 : 0);
}

Rect MapLevel::visibleBounds() const
{
    // A fixed square around the level's origin, whatever the picture's size. A passed level is 88
    // wide, which the matrix turns into 70.4 at the scale of 0.8.
    const double half = _isCurrent ? 52 : 44;
    return matrix().boundsOf(_moreLevelsSign ? _moreLevelsSign->bounds() : Rect{-half, -half, 2 * half, 2 * half});
}

Rect MapLevel::signBounds() const
{
    Rect sign = visibleBounds();
    // The button, the stars and the keys are left out because visibleBounds() already stands for
    // them. Children that are hidden or have empty bounds add nothing.
    for (const Ref<DisplayObject>& child : children())
        if (child != _button && child != _starsAndKeys && child->isVisible() && !child->bounds().isEmpty())
            sign = unite(sign, matrix().boundsOf(child->bounds()));
    return sign;
}

Rect MapLevel::numberBounds() const
{
    return matrix().boundsOf({-28, -18, 56, 36});
}

/// Adds the number of the next level with a high weight, since nothing may cover it.
void MapLevel::addOccupiedAreas(OccupiedAreas& areas) const
{
    IMapControl::addOccupiedAreas(areas);
    if (_isCurrent)
        areas.add(numberBounds(), 3 * OccupiedAreas::TEXT_OVERLAP_WEIGHT, this);
}

void MapLevel::onTap() const
{
    if (EventsMap::isPanelOpen(OpenPanelEvent::LEVEL_START_PANEL.name) ||
        EventsMap::isPanelOpen(OpenPanelEvent::POI_START_PANEL.name))
        return;
    LivesModel& lives = LivesModel::current();
    // With at least one full life, waiting events of AutoPopController hold the panel back. With
    // none, only canDo() decides. The tutorial is closed even if no panel opens.
    if (lives.fullLives() > 0 ? !AutoPopController::current().hasEvents() : ToolTipManager::canDo())
        lives.openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, _levelNo);
    Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
}

/// If a sign that announces more levels is shown here, the guide stands beside it.
Point MapLevel::characterPos() const
{
    if (!_moreLevelsSign)
        return position() + _characterOffset - Point{4, 7};
    // The direction picks the side: if the sign reaches from -80 to 80, the character stands at
    // 130 for a positive direction and at -130 otherwise.
    const Rect sign = _moreLevelsSign->bounds();
    return position() +
           Point{_characterDir > 0 ? sign.right() + HALF_GUIDE_WIDTH : sign.x - HALF_GUIDE_WIDTH, sign.bottom()};
}

Point MapLevel::flyingItemDestination(double height) const
{
    return position() + Hop(*this).randomLandingOffset(height);
}

double MapLevel::finishItemsFlying()
{
    // Nothing is left to show here after the landing, so the map is told to wait 0 seconds.
    setTouchable(true);
    return 0;
}

/// The area around the button that tutorials leave lit, on the display stage.
Rect MapLevel::tutorialBounds() const
{
    // The corner is already in stage units, so the picture's size and the margins are multiplied
    // by the zoom. A picture 100 wide gives 124 times the zoom, 12 on each side. Without a parent,
    // the corner counts as the stage's origin.
    const double zoom = TouchSheet::SCALE, width = _pictureAndNumber->width(), height = _pictureAndNumber->height();
    const Point corner = parent() ? parent()->toGlobal(position() - Point{width / 2, height / 2}) : Point();
    return {corner.x - 12 * zoom, corner.y - 25 * zoom, (width + 24) * zoom, height * zoom + 12};
}

std::vector<BubbleVO> MapLevel::asTutorialBubble()
{
    return {{.type = BubbleVO::Type::ELLIPSE, .bounds = tutorialBounds(), .target = _button.get()}};
}

std::optional<Point> MapLevel::asTutorialArrow() const
{
    return tutorialBounds().center() - Point{0, 30};
}
