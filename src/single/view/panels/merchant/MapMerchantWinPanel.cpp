/*
 * Says goodbye after the last parcel: takes the merchant's level out of the model, then has the
 * base class build the views.
 */
#include "view/panels/merchant/MapMerchantWinPanel.h"

#include "model/MapMerchantModel.h"
#include "services/EventsMap.h"
#include "view/panels/merchant/MerchantExample.h"

// All nine levels of the example event are won.
static const EventsMap::Route<MapMerchantWinPanel> route{OpenPanelEvent::MAP_MERCHANT_WIN,
                                                         {{"", {}, [] { MerchantExample::startAfterWonLevels(9); }}}};

void MapMerchantWinPanel::createChildren()
{
    sounds = {"merchantWin", "closePanel"};
    MapMerchantModel::current().removeMerchantLevel();
    createViews("map_merchant_win", "merchantWinIcon");
}
