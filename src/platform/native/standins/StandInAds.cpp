#include "native/standins/StandInAds.h"

#include "app/Renderer.h"
#include "display/Quad.h"
#include "display/Stage.h"
#include "native/DebugCommands.h"
#include "text/TextField.h"
#include "time/Clock.h"
#include "time/Timer.h"
#include "touch/Touch.h"

StandInAds::StandInAds()
{
    DebugCommands::current().add(*this, "ad", "complete|stay|close|fail|none|mute|slow|late",
                                 [this](std::string_view outcome) {
                                     _loadDuration = outcome == "slow" ? SLOW_LOAD_DURATION : LOAD_DURATION;
                                     _startDelay = outcome == "late" ? LATE_START_DELAY : 0ms;
                                     _presetOutcome = outcome == "slow" || outcome == "late" ? "" : outcome;
                                 });
}

void StandInAds::load(Kind kind)
{
    timer(_loadDuration, [this, kind] {
        _isReady[static_cast<size_t>(kind)] = _presetOutcome != "none";
        if (isReady(kind))
            send(Event::READY, {kind, "stand-in"});
        else
            send(Event::FAILED, {kind, "nothing to show"});
    });
}

void StandInAds::show(Kind kind)
{
    if (!std::exchange(_isReady[static_cast<size_t>(kind)], false))
        return;
    timer(_startDelay, [this, kind] { send(Event::AD_SHOWN, {kind}); });
    if (_presetOutcome.empty() && !Clock::current().isHeld())
        timer(_startDelay, [this, kind] { showOutcomeChoice(kind); });
    else
        timer(_startDelay + 2000ms, [this, kind, outcome = _presetOutcome] { finish(kind, outcome); });
}

void StandInAds::showOutcomeChoice(Kind kind)
{
    Stage& stage = Renderer::current().stage();
    const double width = stage.stageWidth(), height = stage.stageHeight();
    _adScreen = stage.addChild(make<Container>());
    _adScreen->addChild(make<Quad>(width, height, 0x101820));
    if (kind == Kind::REWARDED)
        addButton(kind, "watched", "complete", {width / 2, height * 0.4});
    addButton(kind, "closed", "close", {width / 2, height * 0.6});
}

void StandInAds::addButton(Kind kind, const std::string& word, const std::string& outcome, Point place)
{
    constexpr double BUTTON_WIDTH = 360, BUTTON_HEIGHT = 110, FONT_SIZE = 54;
    const Ref<TextField> answer = _adScreen->addChild(make<TextField>(BUTTON_WIDTH, BUTTON_HEIGHT, word));
    answer->setSize(FONT_SIZE);
    answer->setColor(0xffffff);
    answer->setBorder(true);
    answer->setPosition(place.x - BUTTON_WIDTH / 2, place.y - BUTTON_HEIGHT / 2);
    answer->addListener<TouchEvent>(TouchEvent::TOUCH, *this,
                                    [this, kind, outcome, field = answer.get()](const TouchEvent& event) {
                                        if (event.findTouch(*field, Touch::Phase::ENDED))
                                            timer(0ms, [this, kind, outcome] {
                                                if (_adScreen)
                                                    finish(kind, outcome);
                                            });
                                    });
}

void StandInAds::finish(Kind kind, const std::string& outcome)
{
    if (const Ref<Container> screen = std::exchange(_adScreen, nullptr))
        screen->dispose();
    if (outcome == "mute")
        return;
    if (outcome == "fail")
        return send(Event::FAILED, {kind, "the film has broken"});
    if (kind == Kind::REWARDED && outcome != "close")
        send(Event::AD_COMPLETED, {kind});
    timer(outcome == "stay" ? LATE_DISMISS_DELAY : 0ms, [this, kind] { send(Event::AD_DISMISSED, {kind}); });
}
