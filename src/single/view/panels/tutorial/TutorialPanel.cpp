#include "view/panels/tutorial/TutorialPanel.h"

#include "controller/Context.h"
#include "controller/EventsMap.h"
#include "controller/FunnelController.h"
#include "display/Stage.h"
#include "events/PanelEvent.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"
#include "model/TutorialsModel.h"
#include "systems/tutorials/TutorialGeometry.h"
#include "systems/tutorials/TutorialStep.h"
#include "text/Utf8.h"
#include "time/Clock.h"
#include "touch/Touch.h"
#include "tween/Tween.h"
#include "ui/Parts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/bars/HelpersBar.h"
#include "view/components/TutorialMessage.h"
#include "view/components/TutorialScreen.h"
#include "view/game/Board.h"
#include "view/game/BoardTutorials.h"
#include "view/screens/GameScreen.h"

#include <algorithm>

namespace {

const EventsMap::Route<TutorialPanel> route{
    OpenPanelEvent::TUTORIAL_PANEL,
    {{"",
      {.step = {
           .id = "level2_2_play", .text = "tutorial_level2_2_play", .bubbles = {{.place = {234, 900, 300, 120}}}}}}}};

constexpr Point MARGIN{10, 10};
constexpr double LETTERS_PER_SECOND = 30, FIRST_LOOK = 0.5; // of who reads quickly

/// What a message may hide, the worst first; then how far it is from where the step wants it.
struct Harm {
    double lit = 0, arrows = 0, inPlay = 0;
    auto operator<=>(const Harm&) const = default;
};

double topMargin()
{
    return MARGIN.y + DisplayUtil::belowNotch();
}

/// The free tiles of the level that is played, unless something lies over them.
std::vector<Rect> tilesInPlay()
{
    const GameScreen* level = ScreensManager::shown<GameScreen>();
    if (!level || !level->board() || PopUpManager::current().panelsNo() > 0)
        return {};
    std::vector<Tile*> free;
    for (const Ref<Tile>& tile : level->board()->allTiles())
        if (tile->selectable())
            free.push_back(tile.get());
    return level->board()->tutorials().getTutorialBubblesForTiles(free);
}

/// What the player reads and taps while the game goes on: the time, what is to be found, the boosters and the pause.
std::vector<Rect> barsInPlay()
{
    const GameScreen* level = ScreensManager::shown<GameScreen>();
    if (!level)
        return {};
    std::vector<Rect> bars{level->getTutorialBubblesForTimeLeft().place};
    for (const auto& [type, task] : GameModel::current().tasks)
        bars.push_back(level->getTaskAsTutorialBubble(type).place);
    for (const DisplayObject* bar :
         std::initializer_list<const DisplayObject*>{level->pauseButton(), level->helpersBar()})
        if (bar)
            bars.push_back(bar->bounds(Context::stage()));
    return bars;
}

} // namespace

void TutorialPanel::createChildren()
{
    const auto init = initObj.as<TutorialInit>();
    _step = init.step;
    chooseWay(init.isSilent);
    if (TutorialStep::find(_step.id).followsOn)
        removeLast();
    createDarkness();
    createMessage();
    createArrows();
    if (_step.skipButton)
        createSkipButton();
    setupTouches();
    listen(*dispatcher, TutorialEvent::TUTORIAL_OVER, &TutorialPanel::onOver);
    const double delay = init.isSilent ? 0 : TutorialStep::find(_step.id).delay;
    if (delay == 0)
        return appear();
    setVisible(true); // for fingers alone
    setAlpha(0);
    later(delay, &TutorialPanel::appear);
}

void TutorialPanel::appear()
{
    awaitReading();
    announceContentReady();
}

/// It lies over the whole stage. Two steps that follow each other at once read as one panel whose content changes: it
/// takes no time, so that no frame shows none or both.
void TutorialPanel::chooseWay(bool isSilent)
{
    constexpr double AT_ONCE = 0;
    const TutorialStep& own = TutorialStep::find(_step.id);
    const double usual = PopUpManager::TRANSITION_DURATION;
    offsets = Point();
    centerOnScreen = fitToScreen = false;
    transition = PopUpManager::panelFade();
    sounds = {isSilent ? "" : "tutorialPanel", ""};
    durations = {own.followsOn ? AT_ONCE : usual, own.leadsOn ? AT_ONCE : usual};
}

/// It may only have begun to fade.
void TutorialPanel::removeLast()
{
    PopUpManager& panels = PopUpManager::current();
    for (const Ref<DisplayObject>& each : std::vector(panels.displayRoot().children()))
        if (auto* last = dynamic_cast<TutorialPanel*>(each.get()); last && last != this)
            panels.removePanel(*last);
}

void TutorialPanel::createDarkness()
{
    const double usual = _step.invisibleBubble ? 0 : LayoutManager::ask("TutorialPanel.overlay.alpha").number();
    const double alpha = _step.disablerAlpha.value_or(usual);
    const Ref<TutorialScreen> darkness = addChild(make<TutorialScreen>(alpha));
    if (alpha > 0)
        for (const BubbleVO& bubble : _step.bubbles)
            darkness->cutOut(bubble);
    darkness->bubbles = _step.openPlaces();
}

// ---- the sentence

/// On a wide stage with little height it may have to lie flat over the bars, so that it hides nothing that is to be
/// tapped; there beside what is light, if it can.
void TutorialPanel::createMessage()
{
    constexpr Point FLAT{900, 120};
    const MessagePlaceVO& place = _step.panel;
    const Point usual = TutorialStep::messageSize();
    write({place.width == 0 ? usual.x : place.width, place.height == 0 ? usual.y : place.height});
    placeMessage();
    if (AlignUtil::STAGE_WIDTH < FLAT.x || (!hidesTiles() && !hidesPause()))
        return;
    write(FLAT);
    const double room = AlignUtil::STAGE_WIDTH - FLAT.x, places[] = {room / 2, room, 0};
    const double* free = std::ranges::find_if(places, [this](double x) {
        _message->setPosition(x, 0);
        return _step.invisibleBubble || std::ranges::none_of(_step.bubbles, [this](const BubbleVO& bubble) {
                   return intersect(_message->bounds(), bubble.place).area() > 0;
               });
    });
    if (free == std::end(places))
        _message->setX(places[0]);
}

void TutorialPanel::write(Point size)
{
    if (_message)
        _message->dispose();
    _message =
        addChild(make<TutorialMessage>(LangManager::current().getLang(_step.text, _step.textParams), size, _step.icon));
    _message->name = "tutorialMessage";
}

/// One of them so far that it is hard to know or to hit.
bool TutorialPanel::hidesTiles() const
{
    constexpr double MUCH = 0.1;
    std::vector<Rect> tiles = _step.invisibleBubble ? tilesInPlay() : std::vector<Rect>();
    for (const BubbleVO& bubble : _step.bubbles)
        if (bubble.isOfTile() && !_step.invisibleBubble)
            tiles.push_back(bubble.place);
    return std::ranges::any_of(tiles, [message = _message->bounds()](const Rect& tile) {
        return intersect(message, tile).area() > MUCH * tile.area();
    });
}

/// While the game goes on.
bool TutorialPanel::hidesPause() const
{
    const GameScreen* level = ScreensManager::shown<GameScreen>();
    const DisplayObject* pause = level && _step.invisibleBubble ? level->pauseButton() : nullptr;
    return pause && !intersect(_message->bounds(), pause->bounds(Context::stage())).isEmpty();
}

/// Where the step wants it, or beside what is light; or as near to that as it hides the least, whatever the stage's
/// size.
void TutorialPanel::placeMessage()
{
    constexpr double STEP = 10;
    constexpr double LARGE = 4; // times its own size: it may lie on a landscape
    constexpr double TILE = 30; // times as bad to hide as a bar
    const Point size{_message->width(), _message->height()};
    Point wanted = AlignUtil::screenCenter() - size * 0.5;
    if (_step.panel.x != 0 && _step.panel.y != 0) {
        wanted = {_step.panel.x, _step.panel.y};
    } else if (!_step.bubbles.empty()) {
        AlignUtil::placeAround(TutorialGeometry::getBubblesBoundingBox(_step.bubbles), _message.get(),
                               _step.panel.offsets.value_or(DEFAULT_PANEL_OFFSETS), MARGIN);
        wanted = _message->position();
    }
    const Point near{MARGIN.x, topMargin()};
    const Point far = Point{AlignUtil::STAGE_WIDTH, AlignUtil::STAGE_HEIGHT} - size - MARGIN;
    wanted = {std::clamp(wanted.x, near.x, std::max(near.x, far.x)),
              std::clamp(wanted.y, near.y, std::max(near.y, far.y))};

    const bool isBoardDark =
        !_step.bubbles.empty() && !_step.invisibleBubble && std::ranges::none_of(_step.bubbles, &BubbleVO::isOfTile);
    const std::vector<Rect> tiles = isBoardDark ? std::vector<Rect>() : tilesInPlay();
    const std::vector<Rect> bars = _step.invisibleBubble ? barsInPlay() : std::vector<Rect>();
    const auto harmAt = [&](Point place) {
        const Rect message{place.x, place.y, size.x, size.y};
        Harm harm{.inPlay = STEP * (place - wanted).length()};
        for (const BubbleVO& bubble : _step.bubbles)
            if (!_step.invisibleBubble && bubble.place.area() < LARGE * message.area())
                harm.lit += intersect(message, bubble.place).area();
        for (const ArrowVO& arrow : _step.arrows)
            harm.arrows += intersect(message, TutorialGeometry::roomOf(arrow)).area();
        for (const Rect& tile : tiles)
            harm.inPlay += TILE * intersect(message, tile).area();
        for (const Rect& bar : bars)
            harm.inPlay += intersect(message, bar).area();
        return harm;
    };
    Point best = wanted;
    Harm least = harmAt(best);
    for (double x = near.x; x <= far.x; x += STEP)
        for (double y = near.y; y <= far.y; y += STEP)
            if (const Harm harm = harmAt({x, y}); harm < least) {
                least = harm;
                best = {x, y};
            }
    _message->setPosition(best);
}

/// Beside the message.
void TutorialPanel::createArrows()
{
    std::vector<Rect> kept{_message->bounds()};
    for (const BubbleVO& bubble : _step.bubbles)
        kept.push_back(bubble.place);
    for (const ArrowVO& wanted : _step.arrows) {
        const ArrowVO arrow = TutorialGeometry::turnArrow(wanted, kept);
        kept.push_back(TutorialGeometry::roomOf(arrow));
        addChild(DisplayUtil::showArrow(AssetsManager::current().getTexture("panels/tutorialArrow"), arrow.place,
                                        {.angle = arrow.rotation, .delay = 0.1}));
    }
}

// ---- touches

void TutorialPanel::createSkipButton()
{
    const Ref<Button> button =
        Parts(*this, "TutorialPanel")
            .button("skipButton", "panels/skipTutorialButton", LangManager::current().getLang("button_skipTutorial"),
                    [this] { askToClose(); });
    AlignUtil::rightBottom(AlignUtil::stageRect(), button.get(),
                           LayoutManager::askPoint("TutorialPanel.skipButton.buttonOffset"));
}

void TutorialPanel::setupTouches()
{
    listen(Context::stage(), TouchEvent::TOUCH, &TutorialPanel::onTouchGame);
    DisplayUtil::addTouchAction(*this, {.onPress = [this](Point) { onStray(); }});
    constexpr double LOOK = 0.7; // at an offer, before a tap that was meant for the game can close it
    const bool isOffer = TutorialStep::find(_step.id).isOffer;
    _isClosedByTap = _step.type == TutorialVO::Type::SIMPLE_CLICK || isOffer;
    if (const double delay = isOffer ? LOOK : _step.simpleClickDelay; delay > 0)
        _openFrom = Clock::current().seconds() + delay + PopUpManager::TRANSITION_DURATION;
    constexpr double READ = 10;
    if (!_isClosedByTap && _step.invisibleBubble) // the game goes on around the sentence, and may want its place
        later(READ, &TutorialPanel::askToClose);
}

/// The thing was pressed. What is taught with tiles was learnt when they have gone, unless any tap will do.
void TutorialPanel::onTouchGame(const TouchEvent& event)
{
    const GameScreen* level = ScreensManager::shown<GameScreen>();
    for (const Touch& touch : event.touches) {
        if (touch.phase != Touch::Phase::BEGAN || touch.isOn(*this) ||
            !TutorialsModel::isLocationPermitted(touch.place))
            continue;
        const bool isOnBoard = level && level->isOnBoard(touch);
        if (!isOnBoard || _isClosedByTap)
            tellRead();
        if (isOnBoard && _isClosedByTap)
            askToClose();
    }
}

/// A touch of the sentence, or beside what it is about. Nobody gets stuck: who does so again and again is let go on,
/// but was not reading.
void TutorialPanel::onStray()
{
    constexpr int REPORTED = 3;
    const int mostClicks = static_cast<int>(Context::config()["CLICKS_TO_HARDCLOSE_TUTORIAL"].whole());
    ++_clickNo;
    if (Clock::current().seconds() < _openFrom) {
        FunnelController::funnel(_step.id + "simpleClickDelay_click");
        return;
    }
    if (_isClosedByTap || (mostClicks > 0 && _clickNo > mostClicks))
        return askToClose();
    if (mostClicks == 0 && !_step.countClicksKey.empty() && _clickNo <= REPORTED)
        FunnelController::funnel(_step.countClicksKey + std::to_string(_clickNo));
    awaitReading();
}

// ---- its end

void TutorialPanel::awaitReading()
{
    cancelLater(&TutorialPanel::tellRead);
    std::u32string letters;
    decodeUtf8(LangManager::current().getLang(_step.text, _step.textParams), letters);
    later(FIRST_LOOK + static_cast<double>(letters.size()) / LETTERS_PER_SECOND, &TutorialPanel::tellRead);
}

void TutorialPanel::tellRead()
{
    dispatcher->send(TutorialEvent::TUTORIAL_READ, {.tutorialId = _step.id});
}

void TutorialPanel::askToClose()
{
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL, {.tutorialId = _step.id, .isDismissed = true});
}

void TutorialPanel::onOver(const TutorialEvent& event)
{
    if (event.tutorialId != _step.id)
        return;
    if (event.isMoving)
        return PopUpManager::current().removePanel(*this);
    close(initObj.as<TutorialInit>().onGone);
    if (TutorialStep::find(_step.id).opensPanel)
        PopUpManager::current().prepareBackgroundScreen(*this);
}
