#include "view/panels/merchant/MapMerchantFailPanel.h"

#include "controller/EventsMap.h"
#include "managers/SoundsManager.h"
#include "model/MapMerchantModel.h"
#include "view/panels/merchant/MerchantExample.h"

static const EventsMap::Route<MapMerchantFailPanel> route{
    OpenPanelEvent::MAP_MERCHANT_FAIL, {{"", {MerchantExample::EVENT_ID}, [] { MerchantExample::prepare(2); }}}};

void MapMerchantFailPanel::createChildren()
{
    constexpr double SPEECH_TIME = 1.5; // seconds that the merchant speaks before the second sound
    sounds = {"merchantFail2", "closePanel"};
    later(SPEECH_TIME, [] { SoundsManager::current().playSound("merchantFail"); });
    MapMerchantModel::current().onTimeOut(initObj.as<MerchantFailInit>().event_id);
    build("map_merchant_fail", "merchantFailIcon");
}
