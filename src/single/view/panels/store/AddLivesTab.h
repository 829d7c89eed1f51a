#pragma once

#include "view/panels/store/StoreTab.h"

/// The store's packages of lives, the most expensive first.
class AddLivesTab : public StoreTab {
public:
    AddLivesTab();
};
