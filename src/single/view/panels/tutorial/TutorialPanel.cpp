#include "view/panels/tutorial/TutorialPanel.h"

#include "display/Stage.h"
#include "events/PanelEvent.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"
#include "model/MessagePlace.h"
#include "model/TutorialGeometry.h"
#include "model/TutorialStep.h"
#include "model/TutorialsModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "services/FunnelController.h"
#include "text/Utf8.h"
#include "time/Clock.h"
#include "touch/Touch.h"
#include "tween/Tween.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/bars/HelpersBar.h"
#include "view/components/NarrowTutorialMessage.h"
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
           .id = "level2_2_play", .text = "tutorial_level2_2_play", .bubbles = {{.bounds = {234, 900, 300, 120}}}}}}}};

// A message counts as read after the time that a quick reader needs.
constexpr double LETTERS_READ_PER_SECOND = 30, MIN_READING_TIME = 0.5;

/// How many taps may miss a step's purpose. The next one ends the step, so that nobody gets stuck. 0 means no limit.
int maxTapsOutsideHighlights()
{
    return static_cast<int>(Context::config()["CLICKS_TO_HARDCLOSE_TUTORIAL"].integer());
}

/// The free tiles of the level in play. Empty if a panel is open above the level.
std::vector<Rect> freeTilesBounds()
{
    const GameScreen* level = ScreensManager::currentScreenAs<GameScreen>();
    if (!level || !level->board() || PopUpManager::current().panelsNo() > 0)
        return {};
    std::vector<Tile*> free;
    for (const Ref<Tile>& tile : level->board()->allTiles())
        if (tile->selectable())
            free.push_back(tile.get());
    return level->board()->tutorials().getTutorialBubblesForTiles(free);
}

/// The bars that the player needs during an attempt: the time, the tasks, the boosters and the pause button.
std::vector<Rect> barAreasToKeepVisible()
{
    const GameScreen* level = ScreensManager::currentScreenAs<GameScreen>();
    if (!level)
        return {};
    std::vector<Rect> bars{level->getTutorialBubblesForTimeLeft().bounds};
    for (const auto& [type, task] : GameModel::current().tasks)
        bars.push_back(level->getTaskAsTutorialBubble(type).bounds);
    for (const DisplayObject* bar :
         std::initializer_list<const DisplayObject*>{level->pauseButton(), level->helpersBar()})
        if (bar)
            bars.push_back(bar->bounds(Context::stage()));
    return bars;
}

/// A tap there selects or deselects a tile.
bool isOnFreeTile(const GameScreen& level, Point place)
{
    const Board* board = level.board();
    const Tile* tile = board ? board->tileAt(board->fromGlobal(place)) : nullptr;
    return tile && tile->selectable();
}

/// Collects what a tutorial about a panel should not cover: texts, buttons and icons as `importantAreas`, and
/// everything else as `otherAreas`: large pictures such as the background, and grey buttons.
void collectAreasToKeepVisible(const DisplayObject& view, AreasToKeepVisible& kept)
{
    constexpr double MAX_ICON_SIZE = 150;
    if (!view.isVisible() || view.alpha() == 0)
        return;
    const Matrix toStage = view.matrixTo(nullptr);
    const auto* text = dynamic_cast<const TextField*>(&view);
    const auto* container = dynamic_cast<const Container*>(&view);
    const auto* button = dynamic_cast<const Button*>(&view);
    if (container && !container->clip() && !button) {
        for (const Ref<DisplayObject>& child : container->children())
            collectAreasToKeepVisible(*child, kept);
        return;
    }
    const Rect area = text ? toStage.boundsOf(text->textBounds()) : view.transformedBounds(toStage);
    const bool isImportant = button ? button->isEnabled() && button->isTouchable()
                                    : text || container || std::max(area.width, area.height) <= MAX_ICON_SIZE;
    (isImportant ? kept.importantAreas : kept.otherAreas).push_back(area);
}

} // namespace

void TutorialPanel::createChildren()
{
    const auto init = initObj.as<TutorialInit>();
    _step = init.step;
    setTransition(init.skipsTransition);
    if (TutorialStep::find(_step.id).replacesPreviousStep || init.skipsTransition)
        transition.open->alpha = removePreviousPanel();
    createOverlay();
    createMessage();
    createArrows();
    if (_step.skipButton)
        createSkipButton();
    setupTouches();
    listen(*dispatcher, TutorialEvent::TUTORIAL_CLOSED, &TutorialPanel::onTutorialOver);
    const double delay = init.skipsTransition ? 0 : TutorialStep::find(_step.id).delay;
    if (delay == 0)
        return appear();
    setVisible(true); // still transparent, but touches are blocked already
    setAlpha(0);
    later(delay, &TutorialPanel::appear);
}

void TutorialPanel::appear()
{
    restartReadingTime();
    announceContentReady();
}

/// The panel covers the whole stage. If two steps directly follow each other, the second one replaces the first without
/// an animation, so that they look like one panel whose content changes.
void TutorialPanel::setTransition(bool isSilent)
{
    constexpr double NO_TRANSITION_SECONDS = 0;
    const TutorialStep& own = TutorialStep::find(_step.id);
    const double usual = PopUpManager::TRANSITION_DURATION;
    offsets = Point();
    centerOnScreen = fitToScreen = false;
    transition = PopUpManager::panelFade();
    sounds = {isSilent ? "" : "tutorialPanel", ""};
    durations = {own.replacesPreviousStep ? NO_TRANSITION_SECONDS : usual,
                 own.isReplacedByNext ? NO_TRANSITION_SECONDS : usual};
}

/// Removes the panel of the previous step, which may still be fading out, or that of the same step in its former
/// position. Returns how opaque it was, so that this panel can continue from there.
double TutorialPanel::removePreviousPanel()
{
    PopUpManager& panels = PopUpManager::current();
    double opacity = 0;
    for (const Ref<DisplayObject>& each : std::vector(panels.displayRoot().children())) {
        auto* last = dynamic_cast<TutorialPanel*>(each.get());
        if (!last || last == this)
            continue;
        opacity = std::max(opacity, last->alpha());
        panels.removePanel(*last);
    }
    return opacity;
}

void TutorialPanel::createOverlay()
{
    const char* usualKey = explainedPanel() ? "TutorialPanel.overlayOnPanel.alpha" : "TutorialPanel.overlay.alpha";
    const double usual = _step.invisibleBubble ? 0 : LayoutManager::ask(usualKey).number();
    const double alpha = _step.disablerAlpha.value_or(usual);
    const Ref<TutorialScreen> darkness = addChild(make<TutorialScreen>(alpha));
    if (alpha > 0)
        for (const BubbleVO& bubble : _step.bubbles)
            darkness->addHighlight(bubble);
    darkness->bubbles = _step.touchAreas();
}

std::string TutorialPanel::messageText() const
{
    return LangManager::current().getLang(_step.text, _step.textParams);
}

/// The panel that contains the highlighted things. Null if they are on the screen below all panels.
const Panel* TutorialPanel::explainedPanel() const
{
    const Panel* top = PopUpManager::current().getTopPanel<Panel>();
    const auto isOnTop = [top](const BubbleVO& bubble) { return bubble.target && bubble.target->isDescendantOf(*top); };
    return top && std::ranges::any_of(_step.bubbles, isOnTop) ? top : nullptr;
}

/// If the device is held wide, a message that covers tiles or the pause button gets flat and moves to the upper edge,
/// if possible beside the highlights.
void TutorialPanel::createMessage()
{
    if (const Panel* panel = explainedPanel())
        return createMessageAbout(*panel);
    constexpr double MAX_FLAT_MESSAGE_WIDTH = 900, FLAT_MESSAGE_HEIGHT = 120;
    const MessageBoundsVO& place = _step.panel;
    const Point usual = TutorialStep::defaultMessageSize();
    createMessageView({place.width == 0 ? usual.x : place.width, place.height == 0 ? usual.y : place.height});
    positionMessage();
    if (!AlignUtil::isLandscape() || (!coversTiles() && !coversPauseButton()))
        return;
    const double width = std::min<double>(MAX_FLAT_MESSAGE_WIDTH, AlignUtil::STAGE_WIDTH);
    createMessageView({width, FLAT_MESSAGE_HEIGHT});
    const double room = AlignUtil::STAGE_WIDTH - width, places[] = {room / 2, room, 0};
    const double* free = std::ranges::find_if(places, [this](double x) {
        _message->setPosition(x, 0);
        return _step.invisibleBubble || std::ranges::none_of(_step.bubbles, [this](const BubbleVO& bubble) {
                   return intersect(_message->bounds(), bubble.bounds).area() > 0;
               });
    });
    if (free == std::end(places))
        _message->setX(places[0]);
}

/// Creates the message in the first shape that covers nothing of the panel, or otherwise in the one that covers least.
/// Held wide, that is a narrow message beside the panel, if there is room.
void TutorialPanel::createMessageAbout(const Panel& panel)
{
    constexpr double MIN_NARROW_MESSAGE_WIDTH = 230, MAX_NARROW_MESSAGE_WIDTH = 380,
                     NARROW_MESSAGE_WIDTH_ON_UPRIGHT_STAGE = 320;
    constexpr Point FLAT_MESSAGE_SIZE_BESIDE_PANEL{740, 150};
    constexpr CoveredAreas NEGLIGIBLE_COVERED_AREAS{.others = 5000};
    AreasToKeepVisible kept;
    collectAreasToKeepVisible(panel, kept);
    for (ArrowVO& arrow : _step.arrows)
        arrow = TutorialGeometry::chooseArrowSide(arrow, kept.importantAreas);

    MessagePlace best;
    const auto tryMessage = [&](const Ref<Container>& message, Point center) {
        const Point size{message->width(), message->height()};
        const MessagePlace place = MessagePlace::find(_step, size, center - size * 0.5, kept);
        if (_message && (best.coveredAreas < NEGLIGIBLE_COVERED_AREAS || place.coveredAreas >= best.coveredAreas))
            return;
        best = place;
        showMessage(message);
        message->setPosition(place.position);
    };
    const Rect bounds = panel.bounds(Context::stage());
    const Rect highlights = TutorialGeometry::getBubblesBoundingBox(_step.bubbles);
    if (AlignUtil::isLandscape()) {
        const bool isOnRight = highlights.x > bounds.center().x;
        const double left = isOnRight ? bounds.right() : 0, right = isOnRight ? AlignUtil::STAGE_WIDTH : bounds.x;
        const double width = std::clamp(right - left, MIN_NARROW_MESSAGE_WIDTH, MAX_NARROW_MESSAGE_WIDTH);
        tryMessage(make<NarrowTutorialMessage>(messageText(), width), {(left + right) / 2, highlights.center().y});
    }
    for (const Point size : {TutorialStep::defaultMessageSize(), FLAT_MESSAGE_SIZE_BESIDE_PANEL})
        tryMessage(make<TutorialMessage>(messageText(), size, _step.icon), highlights.center());
    if (!AlignUtil::isLandscape())
        tryMessage(make<NarrowTutorialMessage>(messageText(), NARROW_MESSAGE_WIDTH_ON_UPRIGHT_STAGE),
                   highlights.center());
}

void TutorialPanel::createMessageView(Point size)
{
    showMessage(make<TutorialMessage>(messageText(), size, _step.icon));
}

void TutorialPanel::showMessage(const Ref<Container>& message)
{
    if (_message)
        _message->dispose();
    _message = addChild(message);
    _message->name = "tutorialMessage";
}

/// The message covers so much of a tile that the player could hardly recognize or hit it.
bool TutorialPanel::coversTiles() const
{
    constexpr double MAX_COVERED_TILE_SHARE = 0.1;
    std::vector<Rect> tiles = _step.invisibleBubble ? freeTilesBounds() : std::vector<Rect>();
    for (const BubbleVO& bubble : _step.bubbles)
        if (bubble.isTile() && !_step.invisibleBubble)
            tiles.push_back(bubble.bounds);
    return std::ranges::any_of(tiles, [message = _message->bounds()](const Rect& tile) {
        return intersect(message, tile).area() > MAX_COVERED_TILE_SHARE * tile.area();
    });
}

/// Always false if the game stands still during the tutorial, since nobody needs the pause button then.
bool TutorialPanel::coversPauseButton() const
{
    const GameScreen* level = ScreensManager::currentScreenAs<GameScreen>();
    const DisplayObject* pause = level && _step.invisibleBubble ? level->pauseButton() : nullptr;
    return pause && !intersect(_message->bounds(), pause->bounds(Context::stage())).isEmpty();
}

/// Puts the message where the step asks for it, or beside the highlights, unless it would cover something there.
void TutorialPanel::positionMessage()
{
    const Point size{_message->width(), _message->height()};
    Point wanted = AlignUtil::screenCenter() - size * 0.5;
    if (_step.panel.x != 0 && _step.panel.y != 0) {
        wanted = {_step.panel.x, _step.panel.y};
    } else if (!_step.bubbles.empty()) {
        AlignUtil::placeAround(TutorialGeometry::getBubblesBoundingBox(_step.bubbles), _message.get(),
                               _step.panel.offsets.value_or(DEFAULT_PANEL_OFFSETS),
                               {MessagePlace::STAGE_MARGIN, MessagePlace::STAGE_MARGIN});
        wanted = _message->position();
    }
    const bool isBoardDark =
        !_step.bubbles.empty() && !_step.invisibleBubble && std::ranges::none_of(_step.bubbles, &BubbleVO::isTile);
    const AreasToKeepVisible kept{.importantAreas = isBoardDark ? std::vector<Rect>() : freeTilesBounds(),
                                  .otherAreas = _step.invisibleBubble ? barAreasToKeepVisible() : std::vector<Rect>()};
    _message->setPosition(MessagePlace::find(_step, size, wanted, kept).position);
}

/// Arrows that would cover the message or a highlight are turned. On a panel that was shrunk to fit the stage, they are
/// smaller, too.
void TutorialPanel::createArrows()
{
    const Panel* panel = explainedPanel();
    const double scale = panel ? panel->scaleX() : 1;
    std::vector<Rect> occupied{_message->bounds()};
    for (const BubbleVO& bubble : _step.bubbles)
        occupied.push_back(bubble.bounds);
    for (const ArrowVO& wanted : _step.arrows) {
        const ArrowVO arrow = TutorialGeometry::chooseArrowSide(wanted, occupied);
        occupied.push_back(TutorialGeometry::arrowBounds(arrow));
        addChild(DisplayUtil::showArrow(AssetsManager::current().getTexture("panels/tutorialArrow"), arrow.position,
                                        {.angle = arrow.rotation, .scale = scale, .delay = 0.1}));
    }
}

void TutorialPanel::createSkipButton()
{
    const Ref<Button> button =
        LayoutParts(*this, "TutorialPanel")
            .button("skipButton", "panels/skipTutorialButton", LangManager::current().getLang("button_skipTutorial"),
                    [this] { requestClose(); });
    AlignUtil::rightBottom(AlignUtil::stageRect(), button.get(),
                           LayoutManager::askPoint("TutorialPanel.skipButton.buttonOffset"));
}

void TutorialPanel::setupTouches()
{
    listen(Context::stage(), TouchEvent::TOUCH, &TutorialPanel::onHighlightTouch);
    DisplayUtil::addTouchAction(*this, {.onPress = [this](Point) { onTapOutsideHighlights(); }});
    // Any tap closes an optional step. But a tap in the first moment was probably meant for the board, so it is
    // ignored.
    constexpr double OPTIONAL_STEP_CLOSE_DELAY = 0.7;
    const bool isOffer = TutorialStep::find(_step.id).isOptional;
    _isClosedByTap = _step.type == TutorialVO::Type::SIMPLE_CLICK || isOffer;
    if (const double delay = isOffer ? OPTIONAL_STEP_CLOSE_DELAY : _step.simpleClickDelay; delay > 0)
        _closableFromTime = Clock::current().seconds() + delay + PopUpManager::TRANSITION_DURATION;
    constexpr double MESSAGE_DISPLAY_TIME = 10;
    if (!_isClosedByTap && _step.invisibleBubble) // the game continues, and the message may be in its way
        later(MESSAGE_DISPLAY_TIME, &TutorialPanel::requestClose);
}

/// Handles touches in a highlight, outside this panel. They mean that the player has read the message. Touches on the
/// board don't mean that yet, only the removal of tiles does, unless a tap anywhere closes the panel.
void TutorialPanel::onHighlightTouch(const TouchEvent& event)
{
    const GameScreen* level = ScreensManager::currentScreenAs<GameScreen>();
    for (const Touch& touch : event.touches) {
        if (touch.phase != Touch::Phase::BEGAN || touch.isOn(*this) ||
            !TutorialsModel::isLocationPermitted(touch.position))
            continue;
        const bool isOnBoard = level && level->isOnPlayground(touch);
        if (!isOnBoard || _isClosedByTap)
            reportMessageRead();
        if (!isOnBoard || !isOnFreeTile(*level, touch.position))
            ++_tapsWithoutEffect; // if a tap on a button has an effect, that ends the step
        if ((isOnBoard && _isClosedByTap) || isPlayerStuck())
            requestClose();
    }
}

bool TutorialPanel::isPlayerStuck() const
{
    return maxTapsOutsideHighlights() > 0 && _tapsWithoutEffect > maxTapsOutsideHighlights();
}

/// Handles taps on the message or outside the highlights. If such taps end the step, the message doesn't count as read.
void TutorialPanel::onTapOutsideHighlights()
{
    constexpr int MAX_REPORTED_TAPS = 3;
    ++_tapsWithoutEffect;
    if (Clock::current().seconds() < _closableFromTime) {
        FunnelController::funnel(_step.id + "simpleClickDelay_click");
        return;
    }
    if (_isClosedByTap || isPlayerStuck())
        return requestClose();
    if (maxTapsOutsideHighlights() == 0 && !_step.countClicksKey.empty() && _tapsWithoutEffect <= MAX_REPORTED_TAPS)
        FunnelController::funnel(_step.countClicksKey + std::to_string(_tapsWithoutEffect));
    restartReadingTime();
}

void TutorialPanel::restartReadingTime()
{
    cancelLater(&TutorialPanel::reportMessageRead);
    std::u32string letters;
    decodeUtf8(messageText(), letters);
    later(MIN_READING_TIME + static_cast<double>(letters.size()) / LETTERS_READ_PER_SECOND,
          &TutorialPanel::reportMessageRead);
}

void TutorialPanel::reportMessageRead()
{
    dispatcher->send(TutorialEvent::TUTORIAL_READ, {.tutorialId = _step.id});
}

void TutorialPanel::requestClose()
{
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL, {.tutorialId = _step.id, .isDismissed = true});
}

void TutorialPanel::onTutorialOver(const TutorialEvent& event)
{
    if (event.tutorialId != _step.id)
        return;
    unlisten(*dispatcher, TutorialEvent::TUTORIAL_CLOSED, &TutorialPanel::onTutorialOver);
    if (event.willReopen) // as a new panel
        return close();
    close(initObj.as<TutorialInit>().onEnd);
    if (TutorialStep::find(_step.id).leadsToPanel)
        PopUpManager::current().showBackgroundForNextPanel(*this);
}
