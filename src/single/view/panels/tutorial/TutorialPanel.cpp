#include "view/panels/tutorial/TutorialPanel.h"

#include "controller/Context.h"
#include "controller/EventsMap.h"
#include "controller/FunnelController.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "systems/tutorials/TutorialGeometry.h"
#include "systems/tutorials/TutorialStep.h"
#include "time/Clock.h"
#include "touch/Touch.h"
#include "tween/Tween.h"
#include "ui/Parts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/components/TutorialMessage.h"

#include <algorithm>

namespace {

const EventsMap::Route<TutorialPanel> route{
    OpenPanelEvent::TUTORIAL_PANEL,
    {{"",
      {.step = {
           .id = "level2_2_play", .text = "tutorial_level2_2_play", .bubbles = {{.place = {234, 900, 300, 120}}}}}}}};

constexpr Point MARGIN{10, 10};
constexpr double ARROW = 130; // its height, and its swing

/// The room that it takes, on its way as well.
Rect around(const ArrowVO& arrow)
{
    constexpr double HALF_WIDTH = 38;
    const Point middle = arrow.place + Point{std::sin(arrow.rotation), -std::cos(arrow.rotation)} * (ARROW / 2);
    const double x = std::max(HALF_WIDTH, std::abs(std::sin(arrow.rotation)) * ARROW / 2);
    const double y = std::max(HALF_WIDTH, std::abs(std::cos(arrow.rotation)) * ARROW / 2);
    return {middle.x - x, middle.y - y, 2 * x, 2 * y};
}

/// How much lies below the message of what is to be seen.
double hiddenArea(const Rect& message, const TutorialVO& step)
{
    double area = 0;
    const auto add = [&](const Rect& place) {
        const Rect hidden = intersect(message, place);
        area += hidden.width * hidden.height;
    };
    for (const BubbleVO& bubble : step.bubbles)
        add(bubble.place);
    for (const ArrowVO& arrow : step.arrows)
        add(around(arrow));
    return area;
}

} // namespace

void TutorialPanel::createChildren()
{
    offsets = Point();
    centerOnScreen = false;
    _step = initObj.as<TutorialInit>().step;
    createDarkness();
    createMessage();
    createArrows();
    if (_step.skipButton)
        createSkipButton();
    setupTouches();
    announceContentReady();
}

void TutorialPanel::dispose()
{
    if (isDisposed())
        return;
    Panel::dispose();
    if (const auto onGone = initObj.as<TutorialInit>().onGone)
        onGone();
}

void TutorialPanel::createDarkness()
{
    const double usual = _step.invisibleBubble ? 0 : LayoutManager::ask("TutorialPanel.overlay.alpha").number();
    const double alpha = _step.disablerAlpha.value_or(usual);
    _disablerScreen = addChild(make<TutorialScreen>(alpha));
    if (alpha > 0)
        for (const BubbleVO& bubble : _step.bubbles)
            _disablerScreen->cutOut(bubble);
    _disablerScreen->bubbles = _step.openPlaces();
}

// ---- the sentence

void TutorialPanel::createMessage()
{
    const MessagePlaceVO& place = _step.panel;
    const Point usual = TutorialStep::messageSize();
    const Point size{place.width == 0 ? usual.x : place.width, place.height == 0 ? usual.y : place.height};
    _message =
        addChild(make<TutorialMessage>(LangManager::current().getLang(_step.text, _step.textParams), size, _step.icon));
    _message->name = "tutorialMessage";
    _message->setTouchable(false); // what lies below it may be touched where the step allows it
    placeMessage();
}

/// Where the step wants it, or beside what is light; and where it hides the least of that, whatever the stage's size.
void TutorialPanel::placeMessage()
{
    const MessagePlaceVO& wanted = _step.panel;
    const Point size{_message->width(), _message->height()}, middle = AlignUtil::screenCenter() - size * 0.5;
    if (_step.bubbles.empty())
        return _message->setPosition(middle);

    std::vector<Point> places;
    const auto add = [&](Point place) {
        _message->setPosition(place);
        AlignUtil::keepOnScreen(*_message, MARGIN);
        places.push_back(_message->position());
    };
    if (wanted.x != 0 && wanted.y != 0)
        add({wanted.x, wanted.y});
    Point distance = wanted.offsets.value_or(DEFAULT_PANEL_OFFSETS);
    if (!_step.arrows.empty())
        distance.y = std::max(distance.y, ARROW);
    AlignUtil::placeAround(TutorialGeometry::getBubblesBoundingBox(_step.bubbles), _message.get(), distance, MARGIN);
    add(_message->position());
    const Point far{AlignUtil::STAGE_WIDTH - size.x - MARGIN.x, AlignUtil::STAGE_HEIGHT - size.y - MARGIN.y};
    for (const double x : {middle.x, MARGIN.x, far.x})
        for (const double y : {MARGIN.y, far.y, middle.y})
            add({x, y});
    _message->setPosition(*std::ranges::min_element(places, {}, [&](Point place) {
        return hiddenArea({place.x, place.y, size.x, size.y}, _step);
    }));
}

void TutorialPanel::createArrows()
{
    for (const ArrowVO& arrow : _step.arrows)
        addChild(DisplayUtil::showArrow(AssetsManager::current().getTexture("panels/tutorialArrow"), arrow.place,
                                        {.angle = arrow.rotation, .delay = 0.1}));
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

/// Touches that go through are not seen here.
void TutorialPanel::setupTouches()
{
    const int mostClicks = static_cast<int>(Context::config()["CLICKS_TO_HARDCLOSE_TUTORIAL"].whole());
    if (_step.type == TutorialVO::Type::SIMPLE_CLICK) {
        const double wait =
            _step.simpleClickDelay == 0 ? 0 : _step.simpleClickDelay + PopUpManager::TRANSITION_DURATION;
        _openFrom = static_cast<double>(Clock::current().now()) + 1000 * wait;
        listen(*this, TouchEvent::TOUCH, &TutorialPanel::onTouch);
    } else if (_step.invisibleBubble) { // the game goes on around the sentence, whatever becomes of it
        constexpr double READ = 10;
        later(READ, &TutorialPanel::askToClose);
    } else if (mostClicks > 0 || !_step.countClicksKey.empty()) {
        DisplayUtil::addTouchAction(*this, {.onPress = [this, mostClicks](Point) { onMiss(mostClicks); }});
    }
}

void TutorialPanel::onTouch(const TouchEvent& event)
{
    if (!event.on(*this, Touch::Phase::BEGAN))
        return;
    if (static_cast<double>(Clock::current().now()) < _openFrom)
        FunnelController::funnel(_step.id + "simpleClickDelay_click");
    else
        askToClose();
}

/// Nobody gets stuck: whoever taps elsewhere again and again is let go on.
void TutorialPanel::onMiss(int mostClicks)
{
    constexpr int REPORTED = 3;
    ++_clickNo;
    if (mostClicks > 0 && _clickNo > mostClicks)
        return askToClose();
    if (mostClicks == 0 && _clickNo <= REPORTED)
        FunnelController::funnel(_step.countClicksKey + std::to_string(_clickNo));
}

void TutorialPanel::askToClose()
{
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
}
