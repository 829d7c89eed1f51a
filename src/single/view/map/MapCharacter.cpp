#include "view/map/MapCharacter.h"

#include "display/Quad.h"
#include "display/Stage.h"
#include "events/MapEvent.h"
#include "events/OpenPanelEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "model/DialoguesModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/FunnelController.h"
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

constexpr double GUIDE_SHAKE_DISTANCE = 2, GUIDE_SHAKE_TIME = 0.07;
constexpr double ARRIVAL_CALLBACK_DELAY = 0.01;
constexpr double SPEECH_DELAY_AFTER_ANIMATION = 0.2; // the guide speaks this many seconds after his animation has ended
constexpr double SPEECH_CHECK_INTERVAL = 0.1;        // seconds between two checks whether the guide may speak
// If the guide is closer than this to an edge of the display stage, his speech bubble is on his other side.
constexpr double MIN_SPACE_BESIDE_GUIDE_FOR_SPEECH = 300, MIN_SPACE_ABOVE_GUIDE_FOR_SPEECH = 400;
constexpr int LAST_LEVEL_WITH_REPORTED_GUIDE_ARRIVAL = 50;

/// An invisible area that takes touches on the guide, also while he flies or sits in a boat. It leaves out his wings
/// and tail, which would take taps from the level beside him.
class GuideTouchArea : public Quad {
public:
    explicit GuideTouchArea(const Ref<Clip>& clip) : Quad(1, 1), _clip(clip) { setAlpha(0); }

    Rect transformedBounds(const Matrix& space) const override
    {
        constexpr Rect GUIDE_TOUCH_BOUNDS{-40, -115, 80, 110}; // relative to the guide's feet
        return _clip ? (space * matrixTo(nullptr).inverse() * _clip->matrixTo(nullptr)).boundsOf(GUIDE_TOUCH_BOUNDS)
                     : Rect();
    }

private:
    const Ref<Clip>& _clip; // the clip that shows the guide at the moment
};

/// Whether the bubble is completely visible between the screen's bars and buttons, and covers nothing that must be
/// visible.
bool isSpeechBubbleVisible(const Rect& bubble, const MapCharacter::SpeechBubbleObstacles& kept)
{
    const auto isHidden = [&bubble](const Rect& area) { return !intersect(bubble, area).isEmpty(); };
    return unite(bubble, kept.areaBetweenBars) == kept.areaBetweenBars && std::ranges::none_of(kept.areas, isHidden) &&
           std::ranges::none_of(kept.buttons, isHidden);
}

} // namespace

MapCharacter::MapCharacter(Container& parent, int mapNo, double scale)
    : root(parent), mapNo(mapNo), scale(scale), container(parent.addChild(make<Container>()))
{
    container->name = "guide";
    DisplayUtil::addTouchAction(*container->addChild(make<GuideTouchArea>(clip)),
                                {.onPress = [this](Point) { onPress(); }});
    listen(Context::dispatcher(), OpenPanelEvent::TUTORIAL_PANEL, &MapCharacter::endSpeech);
    listen(Context::dispatcher(), MapEvent::SET_FOCUS_AND_HIGHLIGHT, &MapCharacter::endSpeech);
}

MapCharacter::~MapCharacter()
{
    clear();
    container->dispose();
}

void MapCharacter::clear()
{
    _arrivalCallback = {};
    removeAnimation();
    removeDialogue();
    state.clear();
}

Point MapCharacter::positionAt(const IMapControl& node) const
{
    return node.characterPos() + Point{0, node.isPoi() ? OFFSET_Y : 0};
}

void MapCharacter::moveTo(const IMapControl& node)
{
    position = positionAt(node);
    direction = node.characterDir();
}

Rect MapCharacter::occupiedArea() const
{
    return clip ? guideAreaAt(position) : Rect();
}

bool MapCharacter::isFlyingInArea(const Rect& window) const
{
    const auto isIn = [&](Point feet) { return window.contains(root.toGlobal(guideAreaAt(feet).center())); };
    return state == FLY && (isIn(clip->position()) || isIn(position));
}

/// The area of the whole guide, with wings and tail, if his feet are at this point.
Rect MapCharacter::guideAreaAt(Point feet)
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

void MapCharacter::resumeAnimation()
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

Ref<Clip> MapCharacter::createClip(const std::string& name) const
{
    const std::string variant = name == GLAD ? std::to_string(MathUtil::randomInt(1, 2)) : "";
    return AssetsManager::current().createClipOrEmpty(name + variant, "Zone" + std::to_string(mapNo));
}

void MapCharacter::addAnimation(const std::string& name)
{
    root.moveToTop(*container);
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
    clip->setPosition(position);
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
    later(SPEECH_DELAY_AFTER_ANIMATION, &MapCharacter::checkDialogue);
    addAnimation(IDLE);
    runCallBack();
}

void MapCharacter::runCallBack()
{
    if (_arrivalCallback)
        later(ARRIVAL_CALLBACK_DELAY, std::exchange(_arrivalCallback, nullptr));
}

void MapCharacter::onPress()
{
    if (state != IDLE)
        return;
    container->setX(-GUIDE_SHAKE_DISTANCE);
    tween(*container, GUIDE_SHAKE_TIME, {.x = GUIDE_SHAKE_DISTANCE}).repeat(3).alternatingDirection().then([this] {
        container->setX(0);
    });
    DialoguesModel::current().chargeDialogue(DialoguesModel::DIALOGUE_IDLE_LEVEL);
    checkDialogue();
}

void MapCharacter::emotion(const IMapControl* node, bool isWon, Callback callBack, const std::string& timing)
{
    setCallBack(std::move(callBack));
    if (!node || timing == MapCharacterInit::CALLBACK_AT_ANIMATION_START)
        runCallBack();
    if (node)
        addAnimation(isWon ? GLAD : SAD);
}

void MapCharacter::fly(const IMapControl* node, Callback callBack, const std::string& timing)
{
    setCallBack(std::move(callBack));
    if (!node || timing == MapCharacterInit::CALLBACK_AT_ANIMATION_START)
        runCallBack();
    if (!node)
        return;
    reportFunnelStep(FunnelController::FUNNEL_AFTER_POI_X_CHAR_MOVE_START,
                     FunnelController::FUNNEL_AFTER_LEVEL_X_CHAR_MOVE_START);
    // Over a short distance, the guide slides to the node instead of flying.
    constexpr double MAX_SHORT_MOVE_DISTANCE = 30, SHORT_MOVE_TIME = 0.3;
    const Point target = positionAt(*node);
    if (clip && (target - position).length() <= MAX_SHORT_MOVE_DISTANCE) {
        if (target == position) // the guide is there already
            DialoguesModel::current().currentLevel = node->levelNo();
        else
            reportArrival(node->levelNo());
        moveTo(*node);
        clip->setScaleX(direction * scale);
        tween(*clip, SHORT_MOVE_TIME, {.x = target.x, .y = target.y}).then(&MapCharacter::onMapMoved);
        return runCallBack();
    }
    removeDialogue();
    addAnimation(FLY);
    moveTo(*node);
    startFlight(target, node->levelNo(), timing == MapCharacterInit::CALLBACK_DURING_ANIMATION);
}

void MapCharacter::startFlight(Point target, int levelNo, bool callsInTheAir)
{
    const auto onAir = [this, target, levelNo, callsInTheAir](const ClipEvent&) {
        if (callsInTheAir)
            runCallBack();
        clip->stop();
        tween(*clip, flyDuration(), {.x = target.x, .y = target.y}, Ease::cubicOut).then([this, levelNo] {
            clip->play();
            reportArrival(levelNo);
        });
    };
    clip->addListener<ClipEvent>(ClipEvent::named("stopAnimation"), *this, onAir);
}

void MapCharacter::reportArrival(int levelNo)
{
    DialoguesModel::current().currentLevel = levelNo;
    reportFunnelStep(FunnelController::FUNNEL_AFTER_POI_X_CHAR_MOVE_FINISHED,
                     FunnelController::FUNNEL_AFTER_LEVEL_X_CHAR_MOVE_FINISHED);
    FunnelController::funnelLevelNo = 0;
}

void MapCharacter::reportFunnelStep(const char* poiStep, const char* levelStep)
{
    if (UserModel::current().maxCompletedLevel() > LAST_LEVEL_WITH_REPORTED_GUIDE_ARRIVAL)
        return;
    if (*FunnelController::funnelPoiNo != 0)
        FunnelController::funnel(LangManager::current().setKeywords(poiStep, *FunnelController::funnelPoiNo));
    if (*FunnelController::funnelLevelNo != 0)
        FunnelController::funnel(LangManager::current().setKeywords(levelStep, *FunnelController::funnelLevelNo));
}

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
    if (isSpeechBlocked && isSpeechBlocked()) {
        later(SPEECH_CHECK_INTERVAL, &MapCharacter::showDialogue, callBack);
        return;
    }
    const int number = DialoguesModel::current().takeNextDialogue();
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
    showSpeechBubble(_dialogueDelay);
}

/// Shows the speech bubble for `seconds`. If there is no room for it, the guide says nothing.
void MapCharacter::showSpeechBubble(double seconds)
{
    const std::optional<SpeechBubblePlacement> hold = findSpeechBubblePlacement();
    if (!hold)
        return endSpeech();
    createSpeechBubble(*hold);
    dialogue->play(seconds, [this] { endSpeech(); });
}

/// Moves the speech bubble to where there is room now, unless it closes within a second anyway.
void MapCharacter::onMapMoved()
{
    constexpr double MIN_SPEECH_SECONDS_LEFT = 1;
    if (const double left = static_cast<double>(_speech.end - Clock::current().now()) / 1000;
        dialogue && left > MIN_SPEECH_SECONDS_LEFT)
        showSpeechBubble(left);
}

void MapCharacter::createSpeechBubble(const SpeechBubblePlacement& hold)
{
    // Relative to the guide's feet. The bubble's tip ends at one of the upper corners.
    constexpr Rect GUIDE_HEAD_AREA{-50, -105, 100, 50};
    constexpr double MAX_SCALE = 1.1; // on the display stage, however much the map is magnified
    const double size = std::min(scale, MAX_SCALE / root.matrixTo(&Context::stage()).a);
    const Rect head = clip->matrixTo(&root).boundsOf(GUIDE_HEAD_AREA);
    removeDialogue();
    dialogue = root.addChild(make<Dialogue>(mapNo, hold.direction, _speech.text, hold.paperOffset));
    dialogue->setPosition(Point{hold.direction.starts_with('L') ? head.x : head.right(), head.y} +
                          hold.tipOffset * size);
    dialogue->setScale(size);
}

/// Returns the default position of the speech bubble, unless it would cover something there or leave the display stage.
/// Then it returns the free position at which the bubble's tip is closest to the guide's head, if there is one nearby.
std::optional<MapCharacter::SpeechBubblePlacement> MapCharacter::findSpeechBubblePlacement()
{
    constexpr Rect GUIDE_BODY_AREA{-30, -115, 60, 110}; // relative to the guide's feet
    constexpr double BUBBLE_SEARCH_STEP = 8, MAX_BUBBLE_TIP_DISTANCE = 144;
    // The last two placements are below the guide's feet.
    const SpeechBubblePlacement holds[] = {{dialogueDirection()}, {"LT"}, {"RT"}, {"LB"}, {"RB"}, {"LB", 0, {50, 113}},
                                           {"RB", 0, {-50, 113}}};
    SpeechBubbleObstacles kept = findSpeechBubbleObstacles ? findSpeechBubbleObstacles() : SpeechBubbleObstacles();
    kept.areas.push_back(clip->matrixTo(&Context::stage()).boundsOf(GUIDE_BODY_AREA));
    std::optional<SpeechBubblePlacement> best;
    double least = MAX_BUBBLE_TIP_DISTANCE;
    for (const SpeechBubblePlacement& hold : holds) {
        createSpeechBubble(hold);
        const Rect usual = dialogue->bounds(Context::stage());
        const double size = dialogue->matrixTo(&Context::stage()).a;
        const Point aside{hold.direction.starts_with('L') ? -1.0 : 1.0, 0},
            off{0, hold.direction.ends_with('T') ? -1.0 : 1.0};
        const auto freeSlide = [&](Point away) -> std::optional<double> {
            for (double slide = 0; slide <= Dialogue::MAX_PAPER_OFFSET_FROM_TIP; slide += BUBBLE_SEARCH_STEP) {
                const Point moved = (away - aside * slide) * size;
                if (isSpeechBubbleVisible({usual.x + moved.x, usual.y + moved.y, usual.width, usual.height}, kept))
                    return slide;
            }
            return {};
        };
        for (double away = 0; away < least; away += BUBBLE_SEARCH_STEP)
            for (const Point way : {(aside + off) * (std::numbers::sqrt2 / 2), aside, off})
                if (const std::optional<double> slide = freeSlide(way * away)) {
                    least = away;
                    best = {hold.direction, *slide, hold.tipOffset + way * away};
                }
    }
    return best;
}

/// Removes the speech bubble and calls the function that waits for its end.
void MapCharacter::endSpeech()
{
    if (!dialogue)
        return;
    removeDialogue();
    if (const Callback then = std::exchange(_speech.onEnd, {}))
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
    const bool isLeft = onStage.x > AlignUtil::STAGE_WIDTH - MIN_SPACE_BESIDE_GUIDE_FOR_SPEECH ||
                        (onStage.x >= MIN_SPACE_BESIDE_GUIDE_FOR_SPEECH && direction > 0);
    return std::string(isLeft ? "L" : "R") + (onStage.y < MIN_SPACE_ABOVE_GUIDE_FOR_SPEECH ? "B" : "T");
}
