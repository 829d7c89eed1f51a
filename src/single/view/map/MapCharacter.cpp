#include "view/map/MapCharacter.h"

#include "controller/Context.h"
#include "controller/FunnelController.h"
#include "display/Quad.h"
#include "display/Stage.h"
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

namespace {

constexpr double SHAKE = 2, SHAKE_TIME = 0.07;
constexpr double MOMENT = 0.01;
constexpr double SPEAKS_AFTER = 0.2;    // what it did
constexpr double ASK_AGAIN = 0.1;       // while it has to wait
constexpr double SIDE = 300, TOP = 400; // of the stage, where there is no room for a bubble
constexpr int LAST_REPORTED_LEVEL = 50;

/// Takes touches wherever he is seen, also in the air and in a boat. His feathers must not hide the level beside him.
class Body : public Quad {
public:
    explicit Body(const Ref<Clip>& clip) : Quad(1, 1), _clip(clip) { setAlpha(0); }

    Rect measure(const Matrix& space) const override
    {
        constexpr Rect SHAPE{-40, -115, 80, 110}; // seen from his feet
        return _clip ? (space * matrixTo(nullptr).inverse() * _clip->matrixTo(nullptr)).around(SHAPE) : Rect();
    }

private:
    const Ref<Clip>& _clip; // the one that shows him now
};

bool touches(const Rect& bubble, const std::vector<Rect>& rooms)
{
    return std::ranges::any_of(rooms, [&bubble](const Rect& room) { return !intersect(bubble, room).isEmpty(); });
}

/// The way that a bubble has to take from its usual place to be seen whole and hide none of the rooms: up when it hangs
/// above him, else down; and aside from the buttons at the stage's sides. None when there is no such place.
std::optional<Point> wayOut(const Rect& usual, const MapCharacter::Kept& kept, bool isAbove)
{
    constexpr double HEAD = 90, FOOT = 150, SIDE = 8;      // of the stage, with bars and buttons
    constexpr double FARTHEST_ASIDE = 160, FARTHEST = 260; // so that it still belongs to him
    Rect bubble = usual;
    const double lowest = AlignUtil::STAGE_HEIGHT - FOOT - bubble.height;
    bubble.x = std::clamp(bubble.x, SIDE, AlignUtil::STAGE_WIDTH - SIDE - bubble.width);
    bubble.y = std::clamp(bubble.y, HEAD, std::max(HEAD, lowest));
    for (size_t again = 0; again <= kept.rooms.size(); ++again) {
        for (const Rect& side : kept.sides)
            if (!intersect(bubble, side).isEmpty())
                bubble.x = side.center().x < AlignUtil::STAGE_WIDTH / 2 ? side.right() : side.x - bubble.width;
        for (const Rect& room : kept.rooms)
            if (!intersect(bubble, room).isEmpty())
                bubble.y = isAbove ? room.y - bubble.height : room.bottom();
    }
    const Point way{bubble.x - usual.x, bubble.y - usual.y};
    const bool isSeen = bubble.y >= HEAD && bubble.y <= lowest;
    if (!isSeen || touches(bubble, kept.rooms) || touches(bubble, kept.sides) || std::abs(way.x) > FARTHEST_ASIDE ||
        way.length() > FARTHEST)
        return {};
    return way;
}

} // namespace

MapCharacter::MapCharacter(Container& parent, int mapNo, double scale)
    : root(parent), mapNo(mapNo), scale(scale), container(parent.addChild(make<Container>()))
{
    container->name = "guide";
    DisplayUtil::addTouchAction(*container->addChild(make<Body>(clip)), {.onPress = [this](Point) { onPress(); }});
    listen(Context::dispatcher(), OpenPanelEvent::TUTORIAL_PANEL, &MapCharacter::fallSilent);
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

// ---- its place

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
    return clip ? roomAt(place) : Rect();
}

/// With his feathers.
Rect MapCharacter::roomAt(Point feet)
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

void MapCharacter::toLastPos()
{
    addAnimation(IDLE);
}

// ---- what it does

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
    const Point target = placeAt(*node);
    if (target == place) {
        DialoguesModel::current().currentLevel = node->levelNo();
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
            land(levelNo);
        });
    };
    clip->addListener<ClipEvent>(ClipEvent::named("stopAnimation"), *this, onAir);
}

void MapCharacter::land(int levelNo)
{
    clip->play();
    DialoguesModel::current().currentLevel = levelNo;
    report(FunnelController::FUNNEL_AFTER_POI_X_CHAR_MOVE_FINISHED,
           FunnelController::FUNNEL_AFTER_LEVEL_X_CHAR_MOVE_FINISHED);
    funnelLevelNo = 0;
}

void MapCharacter::report(const char* poiStep, const char* levelStep)
{
    if (UserModel::current().maxCompletedLevel() > LAST_REPORTED_LEVEL)
        return;
    if (*funnelPoiNo != 0)
        FunnelController::funnel(LangManager::current().setKeywords(poiStep, *funnelPoiNo));
    if (*funnelLevelNo != 0)
        FunnelController::funnel(LangManager::current().setKeywords(levelStep, *funnelLevelNo));
}

// ---- what it says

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
    if (const int poi = *funnelPoiNo) {
        FunnelController::funnel(
            LangManager::current().setKeywords(FunnelController::FUNNEL_AFTER_POI_X_CHAR_DIALOGUE_APPEAR, poi));
        funnelPoiNo = 0;
    }
    const std::string text = LangManager::current().getLang("dialogue" + std::to_string(number));
    _dialogueDelay = DialoguesModel::current().calcDialogueTime(text);
    _speech = {text, Clock::current().now() + static_cast<int64_t>(1000 * _dialogueDelay), std::move(callBack)};
    speak(_dialogueDelay);
}

/// Where there is no room for his bubble he keeps it to himself.
void MapCharacter::speak(double seconds)
{
    const std::optional<Hold> hold = freeHold();
    removeDialogue();
    if (!hold)
        return _speech.then ? _speech.then() : void();
    hang(*hold);
    dialogue->play(seconds, _speech.then);
}

/// His bubble hangs where there is room now.
void MapCharacter::onMapMoved()
{
    constexpr double LEAST = 1;
    if (dialogue)
        speak(std::max(LEAST, static_cast<double>(_speech.end - Clock::current().now()) / 1000));
}

void MapCharacter::hang(const Hold& hold)
{
    constexpr double LARGEST = 1.1; // to the stage, however near the map is
    const double size = std::min(scale, LARGEST / root.matrixTo(&Context::stage()).a);
    removeDialogue();
    dialogue = root.addChild(make<Dialogue>(mapNo, hold.direction));
    dialogue->update(_speech.text, clip->bounds(root), AlignUtil::localToLocal(clip.get(), &root, {}), size);
    dialogue->setPosition(dialogue->position() + hold.way);
    if (scale > 1)
        dialogue->setY(dialogue->y() + (hold.direction.ends_with('T') ? -dialogueLift() : dialogueLift()) * scale);
}

/// The usual one, unless the bubble would hide something there or reach over the stage's edge; then the nearest.
std::optional<MapCharacter::Hold> MapCharacter::freeHold()
{
    const std::string usual = dialogueDirection();
    constexpr Rect MIDDLE{-5, -115, 10, 110}; // seen from his feet
    Kept kept = keptFree ? keptFree() : Kept();
    kept.rooms.push_back(clip->matrixTo(&Context::stage()).around(MIDDLE));
    std::optional<Hold> best;
    for (const std::string& direction :
         {usual, std::string("LT"), std::string("RT"), std::string("LB"), std::string("RB")}) {
        hang({direction});
        const auto way = wayOut(dialogue->bounds(Context::stage()), kept, direction.ends_with('T'));
        if (way && (!best || way->length() < best->way.length()))
            best = {direction, *way};
    }
    if (best)
        best->way = best->way * (1 / root.matrixTo(&Context::stage()).a);
    return best;
}

/// He speaks in a lesson now.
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
