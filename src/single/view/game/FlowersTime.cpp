/*
 * Runs the flower bonus of a level: a splash animation, then waves of flowers that the player
 * touches for points. The constructor starts the splash; its end leads either straight to the
 * waves or, when a tutorial is due, to a stopped second clip with one sample flower that has to be
 * tapped first. Waves follow one another by timer, and the flowers on stage are kept in `_flowers`
 * from creation until they have faded out. A touch collects a flower and a frame check lands those
 * that have dropped below the stage; both ways end in the same fade and removal. The bonus ends
 * once, as soon as that list is empty.
 */
#include "view/game/FlowersTime.h"

#include "clip/Clip.h"
#include "display/Image.h"
#include "display/Quad.h"
#include "display/Stage.h"
#include "events/GameEvent.h"
#include "events/ScreenEvent.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/TutorialsModel.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/FunnelController.h"
#include "touch/Touch.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"

#include <algorithm>
#include <string>

static const DataReaders::TuningReader tuningReader{FlowersTime::readTuning};

namespace {

constexpr int TUTORIAL_FLOWER_SCORE = 30;
// In the coordinates of the clip. Its center, 625 + 60 = 685 and 493 + 60 = 553, is also the
// center of the splash animation, which is 1370 x 1106.
constexpr Rect TUTORIAL_FLOWER_BOUNDS{625, 493, 120, 120}; // the flower's position in the splash animation

constexpr FlowersTime::Range FLY_DURATION{3, 5};   // shortest and longest time of a fall from the top, in seconds
constexpr double FLOWER_DISTANCE_BELOW_STAGE = 45; // the distance below the stage at which flowers start or end
constexpr int FLOWER_PICTURE_COUNT = 6;

void playSound(const std::string& id)
{
    SoundsManager::current().playSound(id);
}

} // namespace

/// A flower that falls or flies over the stage, with a number: the points that the player gets for touching it.
class FlowersTime::FlowersView : public Container {
public:
    // Called when the flower has faded out. It has to be set before the flower is collected or
    // lands, because `vanish` reads it then.
    std::function<void()> onRemoved;

    FlowersView()
        : _kind(std::to_string(MathUtil::randomInt(1, FLOWER_PICTURE_COUNT))),
          _points(MathUtil::randomIntFromRange(*FLOWERS_SCORES)),
          _picture(addChild(make<Image>(AssetsManager::current().getTexture("flowers/flower" + _kind))))
    {
        // `FlowersTime` receives the touches and asks each flower through `isHit`.
        setTouchable(false);
        // With the pivot in the middle, the picture turns around the flower's origin. The number
        // is centered on the same point below.
        _picture->setPivot(_picture->width() / 2, _picture->height() / 2);
        _picture->setScale(AlignUtil::STAGE_WIDTH / DESIGN_STAGE_WIDTH);
        const Ref<TextField> points =
            addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("Flower.txtScore")));
        points->setText(std::to_string(_points));
        points->setPosition(-points->width() / 2, -points->height() / 2);

        // Measured after both children are added. The flower waits above the upper edge, out of
        // sight, until `start` is called, and far enough from the sides not to be cut off.
        const double halfWidth = width() / 2;
        setPosition(MathUtil::randomNumber(halfWidth, AlignUtil::STAGE_WIDTH - halfWidth),
                    -height() + MathUtil::randomInt(-99, -10));
    }

    void start()
    {
        if (MathUtil::flipCoin(0.6))
            fall();
        else
            fly();
        startRotation();
    }

    /// After a rotation of the device, the flower continues from the same relative position.
    void onStageResized(Point growth)
    {
        // A flower that has not started or is already completed only moves. One in flight has a
        // path made for the old stage size, so it gets a new fall from here, even if it was thrown
        // up before.
        setPosition(x() * growth.x, y() * growth.y);
        if (!_flight.isUnfinished())
            return;
        _flight.stop();
        fall();
    }

    /// The touch area is a little smaller than the picture.
    bool isHit(Point stage) const
    {
        constexpr double UNTOUCHABLE_MARGIN = 10;
        const Rect box = _picture->bounds();
        const Point place = fromGlobal(stage);
        // A collected flower stays on stage during its blast and fade, so it must not be hit and
        // scored again.
        return !_isCompleted && place.x > box.x + UNTOUCHABLE_MARGIN &&
               place.x < box.x + box.width - UNTOUCHABLE_MARGIN && place.y > box.y + UNTOUCHABLE_MARGIN &&
               place.y < box.y + box.height - UNTOUCHABLE_MARGIN;
    }

    /// Ends the flight early when the flower is below the stage. Flights slow down at their end, so the game would
    /// otherwise wait for a flower that is hardly visible.
    void landIfBelowStage()
    {
        // A thrown flower starts below the stage too, so only the second half of a flight counts.
        // On a stage 1000 high, flights end at 1045 and a flower lands once it is past 1022.5.
        if (!_isCompleted && _flight.progress() > 0.5 &&
            y() > AlignUtil::STAGE_HEIGHT + FLOWER_DISTANCE_BELOW_STAGE / 2)
            land();
    }

    void collect()
    {
        constexpr double FLOWER_RISE_HEIGHT = 30;
        complete();
        // The sound depends on the points as a percentage of the highest possible score. With a
        // maximum of 50, 19 points give 38 and the first sound, 20 give 40 and the second, 40 give
        // 80 and the third. The lower limit of 1 prevents a division by zero.
        const int share = 100 * _points / std::max(1, static_cast<int>((*FLOWERS_SCORES)[1]));
        playSound(share < 40 ? "collectFlower1" : share < 80 ? "collectFlower2" : "collectFlower3");
        _picture->setVisible(false);
        // Index 0 puts the blast behind the number, which stays readable while the flower rises.
        // The fade starts only when the blast has played, but the points are added at once.
        const Ref<Clip> blast =
            addChildAt(AssetsManager::current().createClipOrEmpty("BlastFlower" + _kind, "GameAll"), 0);
        DisplayUtil::playAndDispose(*blast, [this] { vanish(); });
        GameModel::current().updateFlowersScore(_points);
        tween(*this, 1, {.y = y() - FLOWER_RISE_HEIGHT});
    }

private:
    static constexpr double DESIGN_STAGE_WIDTH = 760; // the width of the stage for which the pictures were drawn

    const std::string _kind;
    const int _points;
    const Ref<Image> _picture;
    bool _isCompleted = false;
    Tween _flight, _rotationTween;

    void fall()
    {
        const double width = AlignUtil::STAGE_WIDTH;
        const Point end{MathUtil::randomNumber(50, width - 50), AlignUtil::STAGE_HEIGHT + FLOWER_DISTANCE_BELOW_STAGE};
        const double part = MathUtil::randomNumber(0.2, 0.9);
        // A random point on the way, shifted sideways by up to 90, bends the path. The larger
        // `part` is, the closer the point is to the start: from y = -100 to 1045, 0.2 gives 816
        // and 0.9 gives 14.5.
        const Point middle = position() * part + end * (1 - part) + Point{1.0 * MathUtil::randomInt(-90, 90), 0};
        // the remaining part of the height of the stage
        const double remainingPart = std::clamp(1 - y() / AlignUtil::STAGE_HEIGHT, 0.0, 1.0);
        // Keeps the speed similar when a fall begins in the middle of the stage after a resize.
        // From above the stage the part is limited to 1, so the fall takes 3 to 5 seconds; from
        // half the height it takes 1.5 to 2.5.
        _flight = tween(*this, remainingPart * MathUtil::randomNumberFromRange(FLY_DURATION),
                        {.path = Path::through({middle, end})}, Ease::linear);
        _flight.then(&FlowersView::land);
    }

    /// Throws the flower up from beside the stage. The beginning of the flight is skipped, so that the flower appears
    /// at once.
    void fly()
    {
        constexpr double FLIGHT_START_PROGRESS = 0.4;
        const int side = MathUtil::flipCoin() ? 1 : -1;
        const double middle = std::floor(AlignUtil::STAGE_WIDTH / 2),
                     bottom = AlignUtil::STAGE_HEIGHT + FLOWER_DISTANCE_BELOW_STAGE;
        const double size = std::floor(2 * width()), far = 250;
        // The distance from the edge of the stage. Twice the flower's width may be less or more
        // than 250, so the two limits are sorted first.
        const double before =
            MathUtil::randomInt(static_cast<int>(std::min(size, far)), static_cast<int>(std::max(size, far)));
        const double distance = side * MathUtil::randomInt(500, 800);
        const double arc = MathUtil::randomNumber(0.5, 1) + AlignUtil::STAGE_HEIGHT / 1500;
        // Side 1 starts left of the stage and flies right, side -1 the reverse. With a width of
        // 760 and `before` = 250, x is 380 - 630 = -250 or 380 + 630 = 1010.
        setPosition(middle - (middle + before) * side, bottom);
        // The top lies halfway, and its height grows with the distance: a distance of 600 and an
        // arc of 1.5 lead 900 above the start. Higher arcs also take longer.
        const Point top{x() + distance / 2, bottom - arc * std::abs(distance)};
        _flight = tween(*this, MathUtil::randomNumberFromRange(FLY_DURATION) * (1.8 + arc),
                        {.path = Path::through({top, {x() + distance, bottom}})}, Ease::quadInOut);
        _flight.then(&FlowersView::land);
        _flight.setProgress(FLIGHT_START_PROGRESS);
    }

    void startRotation()
    {
        // Only the picture turns, so the number stays upright.
        const int side = MathUtil::flipCoin() ? 1 : -1;
        if (MathUtil::flipCoin(0.3))
            _rotationTween =
                tween(*_picture, 5, {.rotation = side * MathUtil::TWO_PI}).repeat(3).alternatingDirection();
        else
            _rotationTween = tween(*_picture, MathUtil::randomNumber(1, 2),
                                   {.rotation = MathUtil::degreesToRadians(MathUtil::randomNumber(15, 45))})
                                 .repeat(10)
                                 .alternatingDirection();
    }

    // Common first step of `collect` and `land`. Afterwards the flower can neither be hit nor land
    // again, and the stopped flight does not disturb the rise in `collect`.
    void complete()
    {
        _isCompleted = true;
        _flight.stop();
        _rotationTween.stop();
    }
    void land()
    {
        complete();
        vanish();
    }
    void vanish() { tween(*this, 0.5, {.alpha = 0}).then(onRemoved); }
};

// A key that is absent or has fewer than two numbers leaves its range as it is.
void FlowersTime::readTuning(const Value& data)
{
    const auto read = [&data](const char* key, Static<Range>& range) {
        if (const Value ends = data[key]; ends.size() >= 2)
            range = {ends[size_t{0}].number(), ends[size_t{1}].number()};
    };
    read("FLOWERS_DURATION", FLOWERS_DURATION);
    read("FLOWERS_AMOUNT", FLOWERS_AMOUNT);
    read("FLOWERS_SCORES", FLOWERS_SCORES);
}

FlowersTime::FlowersTime(int levelNo, EventSender& dispatcher)
    : _levelNo(levelNo),
      _dispatcher(dispatcher),
      _isTutorial(TutorialsModel::findTutorialByTrigger("flowerTimeStart")),
      _modalBackground(
          addChild(make<Quad>(AlignUtil::STAGE_WIDTH, AlignUtil::STAGE_HEIGHT, PopUpManager::BACKGROUND_SCREEN_COLOR)))
{
    constexpr double MODAL_BACKGROUND_ALPHA = 0.3;
    _modalBackground->setAlpha(0);
    tween(*_modalBackground, 0.4, {.alpha = MODAL_BACKGROUND_ALPHA});
    showSplashAnimation(_isTutorial ? "FlowersSplashTutor" : "FlowersSplash");
    listen(*_splashClip, ClipEvent::COMPLETE, &FlowersTime::onSplashEnd);
    _splashClip->playFrom(1);
    playSound("flowerTime");
    funnel(FunnelController::FUNNEL_LEVEL_X_FLOWER_START);
    listen(*this, TouchEvent::TOUCH, &FlowersTime::onTouch);
    listen(_dispatcher, TutorialEvent::CLOSE_TUTORIAL, &FlowersTime::onCloseTutorial);
    listen(_dispatcher, ScreenEvent::RESIZE, &FlowersTime::onResize);
}

// Defined here because `FlowersView`, which `_flowers` refers to, is a complete type only in this
// source file.
FlowersTime::~FlowersTime() = default;

void FlowersTime::dispose()
{
    // Checked before the base class disposes, so that a repeated call does not report the end
    // twice.
    if (!isDisposed())
        funnel(FunnelController::FUNNEL_LEVEL_X_FLOWER_END);
    Container::dispose();
}

void FlowersTime::funnel(const char* step) const
{
    constexpr int LEVELS = 50;
    if (_levelNo <= LEVELS)
        FunnelController::funnel(LangManager::current().setKeywords(step, _levelNo));
}

// Overwrites `_splashClip`, so the caller must have disposed of the previous clip.
void FlowersTime::showSplashAnimation(const char* name)
{
    _splashClip = addChild(AssetsManager::current().createClipOrEmpty(name, "GameAll"));
    _splashClip->setLooping(false);
    positionSplashAnimation();
}

/// Centers the splash animation on the stage. The clip's origin is its upper left corner.
void FlowersTime::positionSplashAnimation()
{
    constexpr Point SPLASH_SIZE{1370, 1106};
    _splashClip->setPosition(AlignUtil::screenCenter() - SPLASH_SIZE * 0.5);
}

void FlowersTime::onSplashEnd()
{
    std::exchange(_splashClip, nullptr)->dispose();
    if (!_isTutorial)
        return startWaves();
    showSplashAnimation("FlowersSplashTutorEnd");
    // The clip stands still until the tutorial is closed. `isWaitingForTutorialTap` recognizes
    // this state by the stopped clip.
    _splashClip->jumpAndStop(1);
    listen(*_splashClip, ClipEvent::COMPLETE, &FlowersTime::onTutorialEnd);
    TutorialsModel::showTutorialForEvent({.trigger = "flowerTimeStart"});
}

Rect FlowersTime::getFlowerAsTutorialBubble() const
{
    // Without a clip, the area lies at the origin.
    const Point corner =
        _splashClip ? _splashClip->toGlobal({TUTORIAL_FLOWER_BOUNDS.x, TUTORIAL_FLOWER_BOUNDS.y}) : Point{};
    return {corner.x, corner.y, TUTORIAL_FLOWER_BOUNDS.width, TUTORIAL_FLOWER_BOUNDS.height};
}

void FlowersTime::onCloseTutorial()
{
    // Tutorials may also close while the first splash is playing, or during the waves; these must
    // not restart a clip.
    if (isWaitingForTutorialTap())
        _splashClip->playFrom(1);
}

bool FlowersTime::isWaitingForTutorialTap() const
{
    return _isTutorial && _splashClip && !_splashClip->isPlaying();
}

void FlowersTime::onTutorialEnd()
{
    std::exchange(_splashClip, nullptr)->dispose();
    GameModel::current().updateFlowersScore(TUTORIAL_FLOWER_SCORE);
    startWaves();
}

void FlowersTime::startWaves()
{
    _dispatcher.send(GameEvent::READY_FLOWERS_TIME);
    // The range counts waves. They start one second apart, so it is roughly a duration in seconds
    // as well.
    _remainingWaves = MathUtil::randomIntFromRange(*FLOWERS_DURATION);
    if (Stage* stage = this->stage())
        listen(*stage, FrameEvent::FRAME, &FlowersTime::onFrame);
    startNextWave();
}

void FlowersTime::startNextWave()
{
    constexpr double DELAY_BETWEEN_FLOWERS = 0.15;
    // With 3 waves, the fourth call ends up here. If flowers are still on stage then, the removal
    // of the last one ends the bonus instead.
    if (_remainingWaves-- <= 0)
        return endIfNoFlowersLeft();
    const int count = MathUtil::randomIntFromRange(*FLOWERS_AMOUNT);
    for (int i = 0; i < count; ++i) {
        const Ref<FlowersView> flower = addChild(make<FlowersView>());
        // Captures a plain reference, because a `Ref` held by the flower's own callback would keep
        // the flower alive forever.
        flower->onRemoved = [this, &flower = *flower] { onFlowerRemoved(flower); };
        // Added before it starts, so that a waiting flower keeps the bonus from ending.
        _flowers.push_back(flower);
        later(DELAY_BETWEEN_FLOWERS * i, [flower] { flower->start(); });
    }
    later(1, &FlowersTime::startNextWave);
}

/// Ends the bonus when no flower is left, even if more waves would follow.
void FlowersTime::onFlowerRemoved(FlowersView& flower)
{
    // Keeps the flower alive after it has left the list, until it is disposed of.
    const Ref<FlowersView> kept = &flower;
    std::erase(_flowers, kept);
    flower.dispose();
    endIfNoFlowersLeft();
}

void FlowersTime::endIfNoFlowersLeft()
{
    // The flag is set only when the list is empty, and then the end is announced just once. The
    // wave that may still be scheduled is canceled, as it would bring new flowers after the end.
    if (!_flowers.empty() || std::exchange(_isFlowersTimeOver, true))
        return;
    cancelLater(&FlowersTime::startNextWave);
    _dispatcher.send(GameEvent::END_FLOWERS_TIME);
}

/// The player can wipe over several flowers, unless the configuration requires a tap for each.
void FlowersTime::onTouch(const TouchEvent& event)
{
    const bool isClickMode = static_cast<bool>(Context::config()["MOBILE_FLOWER_TIME_USE_CLICK"]);
    for (const Touch* touch : event.findTouches(*this)) {
        const bool isNew = touch->phase == Touch::Phase::BEGAN;
        if (touch->phase == Touch::Phase::ENDED || (isClickMode && !isNew))
            continue;
        // Loops over a copy, so that a change of `_flowers` during `collect` does no harm.
        // Overlapping flowers are all collected by one touch.
        for (const Ref<FlowersView>& flower : std::vector(_flowers))
            if (flower->isHit(touch->position))
                flower->collect();
        if (isWaitingForTutorialTap() && getFlowerAsTutorialBubble().contains(touch->position)) {
            playSound("collectFlower1");
            _dispatcher.send(TutorialEvent::TUTORIAL_READ);
            // Also reaches `onCloseTutorial`, which plays the rest of the clip; `onTutorialEnd`
            // then adds the points for the sample flower.
            _dispatcher.send(TutorialEvent::CLOSE_TUTORIAL);
        }
    }
}

void FlowersTime::onFrame()
{
    // Loops over the list itself, so landing must not remove a flower at once. It only starts the
    // fade, and the removal follows half a second later.
    for (const Ref<FlowersView>& flower : _flowers)
        flower->landIfBelowStage();
}

void FlowersTime::onResize()
{
    // The background still has the old stage size, so this must come before its resize below. From
    // 800 to 1200 wide, the growth is 1.5 and a flower at x = 400 moves to 600.
    const Point growth{AlignUtil::STAGE_WIDTH / _modalBackground->width(),
                       AlignUtil::STAGE_HEIGHT / _modalBackground->height()};
    for (const Ref<FlowersView>& flower : _flowers)
        flower->onStageResized(growth);
    _modalBackground->setWidth(AlignUtil::STAGE_WIDTH);
    _modalBackground->setHeight(AlignUtil::STAGE_HEIGHT);
    if (_splashClip)
        positionSplashAnimation();
}
