#pragma once

#include "view/panels/store/StoreTab.h"

/// The packages of lives, the most generous first.
class AddLivesTab : public StoreTab {
public:
    AddLivesTab();
};
