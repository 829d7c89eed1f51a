#include "view/alerts/InfoAlert.h"

#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/EventsMap.h"
#include "time/Timer.h"

static const DataReaders::TuningReader tuningReader{[](const Value& data) {
    InfoAlert::SHOW_BUTTON = static_cast<bool>(data["INFO_PANEL_SHOW_CLOSE_BUTTON_ENABLED"]);
}};

static const EventsMap::Route<InfoAlert> route{OpenAlertEvent::INFO_ALERT};

void InfoAlert::createChildren()
{
    const LangManager& texts = LangManager::current();
    createFrame(texts.getLang("info_panel_title"), texts.getLang("info_panel_body"));
    if (SHOW_BUTTON)
        createButton("okButton", texts.getLang("button_ok"), [this] { close(); });
    else
        closeWhenMessageIsWithdrawn();
    createMascot(1);
    PictureAlert::createChildren();
}

/// Asks the server for new game data every 15 seconds, and closes the alert when that no longer contains the message.
/// Without a network the alert closes, too, since the game does not need the server then.
void InfoAlert::closeWhenMessageIsWithdrawn()
{
    repeat(15s, [this] { dispatcher->send(UserEvent::PLAYER_RECORD_OUTDATED); });
    closeWhen([] { return !Context::config()["INFO_PANEL_SHOW"] || !Context::isOnline(); });
}

void InfoAlert::close(std::function<void()> onClose)
{
    PictureAlert::close(std::move(onClose));
    setTouchable(false);
}
