#include "view/panels/UnseenPanel.h"

#include "managers/PopUpManager.h"

void UnseenPanel::createChildren()
{
    transition = {}; // it comes and goes at once
    announceContentReady();
    setTouchable(false);
    PopUpManager::current().transparentBackgroundScreen();
    begin();
}
