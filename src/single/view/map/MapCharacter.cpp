#include "view/map/MapCharacter.h"

#include "controller/Context.h"
#include "controller/FunnelController.h"
#include "display/Quad.h"
#include "display/Stage.h"
#include "events/MapEvent.h"
#include "events/OpenPanelEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "model/DialoguesModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "time/Clock.h"
#include "tween/Tween.h"
#include "tween/Tweens.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/MathUtil.h"
#include "view/map/IMapControl.h"

#include <algorithm>
#include <numbers>

namespace {

constexpr double SHAKE = 2, SHAKE_TIME = 0.07;
constexpr double MOMENT = 0.01;
constexpr double SPEAKS_AFTER = 0.2;    // seconds after an animation
constexpr double ASK_AGAIN = 0.1;       // seconds between two checks whether the guide may speak
constexpr double SIDE = 300, TOP = 400; // no bubble fits between the guide and a closer edge
constexpr int LAST_REPORTED_LEVEL = 50;

/// An invisible area that takes touches on the guide, also while he flies or sits in a boat. It leaves out his wings
/// and tail, which would take taps from the level beside him.
class Body : public Quad {
public:
    explicit Body(const Ref<Clip>& clip) : Quad(1, 1), _clip(clip) { setAlpha(0); }

    Rect measure(const Matrix& space) const override
    {
        constexpr Rect SHAPE{-40, -115, 80, 110}; // relative to the guide's feet
        return _clip ? (space * matrixTo(nullptr).inverse() * _clip->matrixTo(nullptr)).around(SHAPE) : Rect();
    }

private:
    const Ref<Clip>& _clip; // the clip that shows the guide at the moment
};

/// Whether the bubble is completely visible between the screen's bars and buttons, and covers nothing that must be
/// visible.
bool isFree(const Rect& bubble, const MapCharacter::Kept& kept)
{
    constexpr double TOP_BAR_HEIGHT = 90, BOTTOM_BAR_HEIGHT = 150; // the heights of the bars above and below
    const auto isHidden = [&bubble](const Rect& area) { return !intersect(bubble, area).isEmpty(); };
    return bubble.x >= 0 && bubble.right() <= AlignUtil::STAGE_WIDTH && bubble.y >= TOP_BAR_HEIGHT &&
           bubble.bottom() <= AlignUtil::STAGE_HEIGHT - BOTTOM_BAR_HEIGHT &&
           std::ranges::none_of(kept.rooms, isHidden) && std::ranges::none_of(kept.sides, isHidden);
}

} // namespace

MapCharacter::MapCharacter(Container& parent, int mapNo, double scale)
    : root(parent), mapNo(mapNo), scale(scale), container(parent.addChild(make<Container>()))
{
    container->name = "guide";
    DisplayUtil::addTouchAction(*container->addChild(make<Body>(clip)), {.onPress = [this](Point) { onPress(); }});
    listen(Context::dispatcher(), OpenPanelEvent::TUTORIAL_PANEL, &MapCharacter::fallSilent);
    listen(Context::dispatcher(), MapEvent::SET_FOCUS_AND_HIGHLIGHT, &MapCharacter::fallSilent);
}

MapCharacter::~MapCharacter()
{
    clear();
    container->dispose();
}

void MapCharacter::clear()
{
    _callBack = {};
    removeAnimation();
    removeDialogue();
    state.clear();
}

// ---- position

Point MapCharacter::placeAt(const IMapControl& node) const
{
    return node.characterPos() + Point{0, node.isPoi() ? OFFSET_Y : 0};
}

void MapCharacter::moveTo(const IMapControl& node)
{
    place = placeAt(node);
    direction = node.characterDir();
}

Rect MapCharacter::room() const
{
    return clip ? areaAtFeet(place) : Rect();
}

bool MapCharacter::isFlyingIn(const Rect& window) const
{
    const auto isIn = [&](Point feet) { return window.contains(root.toGlobal(areaAtFeet(feet).center())); };
    return state == FLY && (isIn(clip->position()) || isIn(place));
}

/// The whole guide, with wings and tail.
Rect MapCharacter::areaAtFeet(Point feet)
{
    return {feet.x - 60, feet.y - 125, 120, 125};
}

void MapCharacter::toControl(const IMapControl* node, bool speaks, bool setLevel)
{
    if (!node)
        return;
    if (setLevel)
        DialoguesModel::current().currentLevel = node->levelNo();
    removeDialogue();
    moveTo(*node);
    addAnimation(IDLE);
    chargeIdleDialogue(speaks);
}

void MapCharacter::toControlAndStop(const IMapControl* node)
{
    if (!node)
        return;
    removeDialogue();
    moveTo(*node);
    addAnimation(IDLE);
    clip->stop(true);
}

void MapCharacter::moveAgain()
{
    if (state != IDLE || clip->isPlaying())
        return;
    clip->play(true);
    chargeIdleDialogue();
}

void MapCharacter::toLastPos()
{
    addAnimation(IDLE);
}

// ---- animations

Ref<Clip> MapCharacter::createClip(const std::string& name) const
{
    const std::string variant = name == GLAD ? std::to_string(MathUtil::randomInt(1, 2)) : "";
    return AssetsManager::current().createClip(name + variant, "Zone" + std::to_string(mapNo));
}

void MapCharacter::addAnimation(const std::string& name)
{
    root.raise(*container);
    if (std::exchange(state, name) != name) {
        removeAnimation();
        clip = container->addChild(createClip(name));
        clip->setLooping(false);
        clip->setTouchable(false);
        clip->setScale(scale);
        clip->addListener<ClipEvent>(ClipEvent::COMPLETE, *this, [this](const ClipEvent&) { onAnimationComplete(); });
        clip->playFrom(1);
    }
    clip->setScaleX(direction * scale);
    clip->setPosition(place);
}

void MapCharacter::removeAnimation()
{
    cancelLater(&MapCharacter::showDialogue);
    if (clip)
        std::exchange(clip, nullptr)->dispose();
}

void MapCharacter::onAnimationComplete()
{
    if (state == IDLE) {
        clip->playFrom(1);
        return;
    }
    cancelLater(&MapCharacter::checkDialogue);
    later(SPEAKS_AFTER, &MapCharacter::checkDialogue);
    addAnimation(IDLE);
    runCallBack();
}

void MapCharacter::runCallBack()
{
    if (_callBack)
        later(MOMENT, std::exchange(_callBack, nullptr));
}

void MapCharacter::onPress()
{
    if (state != IDLE)
        return;
    container->setX(-SHAKE);
    tween(*container, SHAKE_TIME, {.x = SHAKE}).repeat(3).returning().then([this] { container->setX(0); });
    DialoguesModel::current().chargeDialogue(DialoguesModel::DIALOGUE_IDLE_LEVEL);
    checkDialogue();
}

void MapCharacter::emotion(const IMapControl* node, bool isWon, Callback callBack, const std::string& timing)
{
    setCallBack(std::move(callBack));
    if (!node || timing == MapCharacterInit::AT_ONCE)
        runCallBack();
    if (node)
        addAnimation(isWon ? GLAD : SAD);
}

void MapCharacter::fly(const IMapControl* node, Callback callBack, const std::string& timing)
{
    setCallBack(std::move(callBack));
    if (!node || timing == MapCharacterInit::AT_ONCE)
        runCallBack();
    if (!node)
        return;
    report(FunnelController::FUNNEL_AFTER_POI_X_CHAR_MOVE_START,
           FunnelController::FUNNEL_AFTER_LEVEL_X_CHAR_MOVE_START);
    constexpr double NEARBY_DISTANCE = 30, SHORT_MOVE_TIME = 0.3; // seconds
    const Point target = placeAt(*node);
    if (clip && (target - place).length() <= NEARBY_DISTANCE) {
        if (target == place) // the guide is there already
            DialoguesModel::current().currentLevel = node->levelNo();
        else
            arrive(node->levelNo());
        moveTo(*node);
        clip->setScaleX(direction * scale);
        tween(*clip, SHORT_MOVE_TIME, {.x = target.x, .y = target.y}).then(&MapCharacter::onMapMoved);
        return runCallBack();
    }
    removeDialogue();
    addAnimation(FLY);
    moveTo(*node);
    takeOff(target, node->levelNo(), timing == MapCharacterInit::IN_THE_AIR);
}

void MapCharacter::takeOff(Point target, int levelNo, bool callsInTheAir)
{
    const auto onAir = [this, target, levelNo, callsInTheAir](const ClipEvent&) {
        if (callsInTheAir)
            runCallBack();
        clip->stop();
        tween(*clip, flyDuration(), {.x = target.x, .y = target.y}, Ease::cubicOut).then([this, levelNo] {
            clip->play();
            arrive(levelNo);
        });
    };
    clip->addListener<ClipEvent>(ClipEvent::named("stopAnimation"), *this, onAir);
}

void MapCharacter::arrive(int levelNo)
{
    DialoguesModel::current().currentLevel = levelNo;
    report(FunnelController::FUNNEL_AFTER_POI_X_CHAR_MOVE_FINISHED,
           FunnelController::FUNNEL_AFTER_LEVEL_X_CHAR_MOVE_FINISHED);
    FunnelController::funnelLevelNo = 0;
}

void MapCharacter::report(const char* poiStep, const char* levelStep)
{
    if (UserModel::current().maxCompletedLevel() > LAST_REPORTED_LEVEL)
        return;
    if (*FunnelController::funnelPoiNo != 0)
        FunnelController::funnel(LangManager::current().setKeywords(poiStep, *FunnelController::funnelPoiNo));
    if (*FunnelController::funnelLevelNo != 0)
        FunnelController::funnel(LangManager::current().setKeywords(levelStep, *FunnelController::funnelLevelNo));
}

// ---- speech

void MapCharacter::chargeIdleDialogue(bool charge)
{
    cancelLater(&MapCharacter::showDialogue);
    if (state != IDLE)
        return;
    DialoguesModel& dialogues = DialoguesModel::current();
    if (charge)
        dialogues.chargeDialogue(DialoguesModel::DIALOGUE_IDLE_LEVEL);
    later(dialogues.dialogueTimeout(), &MapCharacter::showDialogue, [this] { chargeIdleDialogue(); });
}

void MapCharacter::checkDialogue()
{
    showDialogue([this] { chargeIdleDialogue(); });
}

void MapCharacter::showDialogue(Callback callBack)
{
    removeDialogue();
    if (hasToWait && hasToWait()) {
        later(ASK_AGAIN, &MapCharacter::showDialogue, callBack);
        return;
    }
    const int number = DialoguesModel::current().takeChargedDialogue();
    if (number == 0 || !clip || !clip->stage() || TutorialsModel::isTutorialDisplayed()) {
        if (callBack)
            callBack();
        return;
    }
    if (const int poi = *FunnelController::funnelPoiNo) {
        FunnelController::funnel(
            LangManager::current().setKeywords(FunnelController::FUNNEL_AFTER_POI_X_CHAR_DIALOGUE_APPEAR, poi));
        FunnelController::funnelPoiNo = 0;
    }
    const std::string text = LangManager::current().getLang("dialogue" + std::to_string(number));
    _dialogueDelay = DialoguesModel::current().calcDialogueTime(text);
    _speech = {text, Clock::current().now() + static_cast<int64_t>(1000 * _dialogueDelay), std::move(callBack)};
    speak(_dialogueDelay);
}

/// Shows the speech bubble for so many seconds. If there is no room for it, the guide says nothing.
void MapCharacter::speak(double seconds)
{
    const std::optional<Hold> hold = freeHold();
    if (!hold)
        return fallSilent();
    hang(*hold);
    dialogue->play(seconds, [this] { fallSilent(); });
}

/// Moves the speech bubble to where there is room now, unless it closes within a second anyway.
void MapCharacter::onMapMoved()
{
    constexpr double MIN_SECONDS_LEFT = 1;
    if (const double left = static_cast<double>(_speech.end - Clock::current().now()) / 1000;
        dialogue && left > MIN_SECONDS_LEFT)
        speak(left);
}

void MapCharacter::hang(const Hold& hold)
{
    // Relative to the guide's feet. The bubble's tip ends at one of the upper corners.
    constexpr Rect HEAD_AREA{-50, -105, 100, 50};
    constexpr double MAX_SCALE = 1.1; // on the display stage, however much the map is magnified
    const double size = std::min(scale, MAX_SCALE / root.matrixTo(&Context::stage()).a);
    const Rect head = clip->matrixTo(&root).around(HEAD_AREA);
    removeDialogue();
    dialogue = root.addChild(make<Dialogue>(mapNo, hold.direction, _speech.text, hold.slide));
    dialogue->setPosition(Point{hold.direction.starts_with('L') ? head.x : head.right(), head.y} + hold.away * size);
    dialogue->setScale(size);
}

/// Returns the default position of the speech bubble, unless it would cover something there or leave the display stage.
/// Then it returns the free position at which the bubble's tip is closest to the guide's head, if there is one nearby.
std::optional<MapCharacter::Hold> MapCharacter::freeHold()
{
    constexpr Rect BODY_AREA{-30, -115, 60, 110}; // relative to the guide's feet
    constexpr double SEARCH_STEP = 8, MAX_TIP_DISTANCE = 144;
    // The last two are below the guide's feet.
    const Hold holds[] = {{dialogueDirection()}, {"LT"}, {"RT"}, {"LB"}, {"RB"}, {"LB", 0, {50, 113}},
                          {"RB", 0, {-50, 113}}};
    Kept kept = keptFree ? keptFree() : Kept();
    kept.rooms.push_back(clip->matrixTo(&Context::stage()).around(BODY_AREA));
    std::optional<Hold> best;
    double least = MAX_TIP_DISTANCE;
    for (const Hold& hold : holds) {
        hang(hold);
        const Rect usual = dialogue->bounds(Context::stage());
        const double size = dialogue->matrixTo(&Context::stage()).a;
        const Point aside{hold.direction.starts_with('L') ? -1.0 : 1.0, 0},
            off{0, hold.direction.ends_with('T') ? -1.0 : 1.0};
        const auto freeSlide = [&](Point away) -> std::optional<double> {
            for (double slide = 0; slide <= Dialogue::SLIDE; slide += SEARCH_STEP) {
                const Point moved = (away - aside * slide) * size;
                if (isFree({usual.x + moved.x, usual.y + moved.y, usual.width, usual.height}, kept))
                    return slide;
            }
            return {};
        };
        for (double away = 0; away < least; away += SEARCH_STEP)
            for (const Point way : {(aside + off) * (std::numbers::sqrt2 / 2), aside, off})
                if (const std::optional<double> slide = freeSlide(way * away)) {
                    least = away;
                    best = {hold.direction, *slide, hold.away + way * away};
                }
    }
    return best;
}

/// Removes the speech bubble and calls the function that waits for its end.
void MapCharacter::fallSilent()
{
    if (!dialogue)
        return;
    removeDialogue();
    if (const Callback then = std::exchange(_speech.then, {}))
        then();
}

void MapCharacter::removeDialogue()
{
    cancelLater(&MapCharacter::showDialogue);
    if (dialogue)
        std::exchange(dialogue, nullptr)->dispose();
}

std::string MapCharacter::dialogueDirection() const
{
    const Point onStage = clip->toGlobal({});
    const bool isLeft = onStage.x > AlignUtil::STAGE_WIDTH - SIDE || (onStage.x >= SIDE && direction > 0);
    return std::string(isLeft ? "L" : "R") + (onStage.y < TOP ? "B" : "T");
}
