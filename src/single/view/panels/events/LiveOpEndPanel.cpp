/*
 * Runs the closing scene of a live event: createChildren finds the event, acknowledges it and
 * draws the texts, and onPanelOpened then adds the voices. The outcome given by the subclass is
 * part of both the text keys and the sound names, so a new outcome needs resources named to match.
 */
#include "view/panels/events/LiveOpEndPanel.h"

#include "controller/VoiceLines.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "model/LiveOpsModel.h"
#include "utils/MathUtil.h"

#include <map>

namespace {

/// How many sounds an event has for each outcome, by its category.
const std::map<std::string, int, std::less<>> EVENT_SOUND_COUNTS{{"training", 3}};
constexpr double EVENT_SOUND_DELAY = 1.3; // seconds that the world's guide speaks before the event's own sound

} // namespace

LiveOpEndPanel::LiveOpEndPanel(std::string layout, PictureIndex art, std::string mascot, std::string kind,
                               std::string ending, std::string otherVoice)
    : LiveOpPanel(std::move(layout), art, std::move(mascot)),
      _outcome(std::move(kind)),
      _voiceLineKind(std::move(ending)),
      _defaultEventSound(std::move(otherVoice))
{
}

void LiveOpEndPanel::createChildren()
{
    if (!setEventOrClose(initObj.as<LiveOpInit>().eventId))
        return;
    // Done here and not in createViews, which runs again on each change of orientation and would
    // repeat the acknowledgement.
    LiveOpsModel::current().liveOpsAckEvent(liveOp()->event_id);
    createViews();
    timer(10ms, &LiveOpEndPanel::announceContentReady);
}

void LiveOpEndPanel::createContent(const LiveOpVO& op, const LayoutParts& parts)
{
    const LangManager& texts = LangManager::current();
    // With the outcome "fail", the title's key is "panel_fail_liveop_event_title_" plus the
    // event's locale name.
    const std::string key = "panel_" + _outcome + "_liveop_event_";
    parts.text("txtEvent", texts.getLang(key + "title_" + op.localeName()));
    parts.text("txtDescription", texts.getLang(key + "description_" + op.localeName()));
    createContinueButton(parts, "okButton", texts.getLang("button_continue"), [this] { onCloseButton(); });
}

void LiveOpEndPanel::onPanelOpened()
{
    VoiceLines::playEndCurrentSound(_voiceLineKind);
    // The event may have disappeared since the panel was created. The category is then empty and
    // the default sound is chosen.
    const std::string category = liveOp() ? liveOp()->category : "";
    const auto own = EVENT_SOUND_COUNTS.find(category);
    // For "training", the outcome "fail" and a random 2, this gives "training_fail_2".
    const std::string answer =
        own == EVENT_SOUND_COUNTS.end()
            ? _defaultEventSound
            : category + "_" + _outcome + "_" + std::to_string(MathUtil::randomInt(1, own->second));
    later(EVENT_SOUND_DELAY, [answer] { SoundsManager::current().playSound(answer); });
    // The base method must still run, since it makes the continue button touchable.
    LiveOpPanel::onPanelOpened();
}
