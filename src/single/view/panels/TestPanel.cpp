/*
 * Opens on `OpenPanelEvent::TEST_PANEL` and lists the screen size, system, model, manufacturer and
 * name of the device in one text field.
 */
#include "view/panels/TestPanel.h"

#include "services/EventsMap.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

static const EventsMap::Route<TestPanel> route{OpenPanelEvent::TEST_PANEL};

void TestPanel::createChildren()
{
    // The title is empty because the description carries the content.
    createCommonChildren("TestPanel", "");
    const DeviceRecord device = DisplayUtil::getMobileDeviceInfo();
    const Ref<TextField> text =
        addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("TestPanel.txtDescription")));
    text->setText("screen resolution " + std::to_string(device.width) + "x" + std::to_string(device.height) + "\n os " +
                  device.systemDescription + "\n model " + device.model + "\n manufacturer " + device.manufacturer +
                  "\n name" + device.name);
    announceContentReady();
}
