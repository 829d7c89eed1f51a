/*
 * Fills a store tab with one item per package of lives, from the highest price down, and has it
 * updated when the products or the player's lives change.
 */
#include "view/panels/store/AddLivesTab.h"

#include "events/LifeEvent.h"
#include "model/ProductsModel.h"
#include "services/Context.h"
#include "utils/LayoutManager.h"
#include "view/panels/store/LifeItem.h"

#include <algorithm>

AddLivesTab::AddLivesTab()
{
    const std::string layout = LayoutManager::keyForOrientation("AddLivesTab");
    std::vector<const ProductVO*> packages = ProductsModel::current().livesProducts();
    // Packages of equal price keep their order from the catalogue.
    std::ranges::stable_sort(packages, std::ranges::greater(), &ProductVO::price);
    for (const ProductVO* package : packages) {
        // The index is taken before the item is added. Three packages get the numbers 3, 2 and 1
        // and the layout keys ending in packages0 to packages2.
        const size_t place = _storeItems.size();
        _storeItems.push_back(addChild(make<LifeItem>(static_cast<int>(packages.size() - place), *package)));
        LayoutManager::position(_storeItems.back().get(), layout + ".packages" + std::to_string(place));
    }
    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, ProductEvent::PRODUCTS_LOADED, &AddLivesTab::update);
    listen(dispatcher, LifeEvent::LIVES_CHANGE, &AddLivesTab::update);
}
