/*
 * Announces the end of the merchant's visit with two voice sounds, and reports the timeout to the
 * model while it builds the panel.
 */
#include "view/panels/merchant/MapMerchantFailPanel.h"

#include "managers/SoundsManager.h"
#include "model/MapMerchantModel.h"
#include "services/EventsMap.h"
#include "view/panels/merchant/MerchantExample.h"

static const EventsMap::Route<MapMerchantFailPanel> route{
    OpenPanelEvent::MAP_MERCHANT_FAIL,
    {{"", {MerchantExample::EVENT_ID}, [] { MerchantExample::startAfterWonLevels(2); }}}};

void MapMerchantFailPanel::createChildren()
{
    constexpr double SECOND_SOUND_DELAY = 1.5; // seconds that the merchant speaks before the second sound
    sounds = {"merchantFail2", "closePanel"};
    later(SECOND_SOUND_DELAY, [] { SoundsManager::current().playSound("merchantFail"); });
    // The timeout is reported for the event named in the opening data, and without waiting for the
    // player to close the panel.
    MapMerchantModel::current().onEventTimeOut(initObj.as<MerchantFailInit>().event_id);
    createViews("map_merchant_fail", "merchantFailIcon");
}
