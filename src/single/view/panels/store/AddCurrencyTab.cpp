/*
 * Lists the packages of one currency as rows and dresses the tab for a running sale. The
 * constructor looks up the sale, stacks one row per product from the top down into _storeItems,
 * then adds the decorations and schedules the value tags. Decorations are handled in two steps
 * that both start from _saleName: createDecorations makes the images that the layout has a place
 * for, and showTween finds them again by name and slides them in. A decoration's layout key is
 * therefore also the name of its child.
 */
#include "view/panels/store/AddCurrencyTab.h"

#include "managers/AssetsManager.h"
#include "model/ProductsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "tween/Tween.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DeviceUtil.h"
#include "utils/LayoutManager.h"
#include "view/panels/store/CurrencyItem.h"

#include <algorithm>
#include <map>

namespace {

constexpr size_t MAX_PRODUCT_ROWS = 6, MAX_PRODUCT_ROWS_IOS = 5;

enum class Side { TOP, LEFT, RIGHT };
// The layout key identifies one decoration, so it must be unique within a sale, while the picture
// may repeat: heartsDecoration1 and heartsDecoration2 share one picture.
struct Decoration {
    const char* layoutKey;
    const char* picture;
    Side side; // the side from which the decoration slides in
};

// Returns a copy of the list for this sale. A name without an entry gives an empty list, so that
// the callers can loop over it without a check.
std::vector<Decoration> decorationsOf(const std::string& sale)
{
    constexpr Decoration CANOPY{"saleCanopy", "saleCanopy", Side::TOP};
    static const std::map<std::string, std::vector<Decoration>> all{
        {ProductsModel::SALE_VALENTINES,
         {CANOPY,
          {"heartsDecoration1", "heartsDecoration", Side::LEFT},
          {"heartsDecoration2", "heartsDecoration", Side::RIGHT}}},
        {ProductsModel::SALE_THANKSGIVING,
         {CANOPY,
          {"applesDecoration", "applesDecoration", Side::LEFT},
          {"grapesDecoration", "grapesDecoration", Side::RIGHT}}},
        {ProductsModel::SALE_SPRING,
         {CANOPY,
          {"flowersDecoration1", "flowersDecoration", Side::LEFT},
          {"flowersDecoration2", "flowersDecoration", Side::RIGHT}}},
        {ProductsModel::SALE_GENERAL, {CANOPY}},
        {ProductsModel::SALE_PATRICK,
         {CANOPY,
          {"patrickHatDecoration", "patrickHatDecoration", Side::TOP},
          {"shamrockDecoration1", "shamrockDecoration", Side::LEFT},
          {"shamrockDecoration2", "shamrockDecoration", Side::RIGHT}}},
        {ProductsModel::SALE_HALLOWEEN,
         {CANOPY,
          {"halloweenHatDecoration", "halloweenHatDecoration", Side::TOP},
          {"halloweenPumpkinDecoration", "halloweenPumpkinDecoration", Side::RIGHT},
          {"spiderDecoration", "spiderDecoration", Side::TOP}}},
        {ProductsModel::SALE_XMAS,
         {CANOPY,
          {"xmasHatDecoration", "xmasHatDecoration", Side::LEFT},
          {"iceDecoration1", "iceDecoration", Side::RIGHT},
          {"iceDecoration2", "iceDecoration", Side::LEFT},
          {"snowDecoration", "snowDecoration", Side::TOP},
          {"giftsDecoration", "giftsDecoration", Side::TOP}}},
        {ProductsModel::SALE_EASTER, {{"bunnyDecoration", "bunnyDecoration", Side::LEFT}}}};
    const auto found = all.find(sale);
    return found == all.end() ? std::vector<Decoration>() : found->second;
}

/// If the layout has a height for all rows together, a long list gets smaller gaps, which may be negative since the
/// rows have transparent margins.
double gapBetweenRows(const Value& layout, double rowHeight, size_t rowCount)
{
    const double gap = layout["gap"].number(), height = layout["height"].number();
    // A height of 0 means that the layout sets no limit. Fewer than two rows have no gap between
    // them, and a single row would lead to a division by zero below.
    if (height == 0 || rowCount < 2)
        return gap;
    // Takes the gap at which the last row ends exactly at the given height, unless the layout's
    // gap is smaller. Six rows of 100 in a height of 500 give (500 - 100) / 5 - 100 = -20, which
    // wins over a gap of 10. In a height of 700 the result would be 20, so the gap stays 10.
    return std::min(gap, (height - rowHeight) / static_cast<double>(rowCount - 1) - rowHeight);
}

} // namespace

AddCurrencyTab::AddCurrencyTab(const std::string& currency)
{
    const ProductsModel& catalogue = ProductsModel::current();
    const bool isCash = currency == UserModel::CASH_CURRENCY;
    // Coins and cash can be on sale independently. A currency other than cash is treated as coins.
    _saleName = catalogue.getSale(isCash ? ProductsModel::CASH_PANEL_TYPE : ProductsModel::COINS_PANEL_TYPE);
    const std::vector<const ProductVO*> products = isCash ? catalogue.cashProducts() : catalogue.coinsProducts();
    const bool isIos = DeviceUtil::getPlatform() == DeviceUtil::IOS_SYSTEM;
    // Products beyond the limit get no row. Of eight products, iOS shows the first five and other
    // platforms the first six.
    const size_t count = std::min(products.size(), isIos ? MAX_PRODUCT_ROWS_IOS : MAX_PRODUCT_ROWS);

    const Value place = LayoutManager::ask(LayoutManager::keyForOrientation("AddCurrencyTab") + ".packages");
    double y = place["y"].number();
    for (size_t i = 0; i < count; ++i) {
        // Items are numbered downwards while the index goes up: with five rows the top one gets 5
        // and the last one 1.
        const Ref<CurrencyItem> row =
            // Each row is drawn above the next one.
            addChildAt(make<CurrencyItem>(static_cast<int>(count - i), *products[i], currency), 0);
        row->setPosition(place["x"].number(), y);
        // The gap is computed from this row's height, so the list fits the layout's height exactly
        // only if the rows are equally high.
        y += row->height() + gapBetweenRows(place, row->height(), count);
        _storeItems.push_back(row);
    }
    createDecorations();
    timer(100ms, &AddCurrencyTab::showGoodValueTags);
    listen(Context::dispatcher(), ProductEvent::PRODUCTS_LOADED, &AddCurrencyTab::update);
}

void AddCurrencyTab::showGoodValueTags()
{
    // The numbers are row indexes from the top, so the first and the third row get a tag. A list
    // of two rows gets only the first tag. The cast below relies on the constructor putting
    // nothing but CurrencyItem rows into _storeItems.
    constexpr std::pair<size_t, const char*> TAGS[] = {{0, "bestValue"}, {2, "goodValue"}};
    for (const auto& [row, tag] : TAGS)
        if (row < _storeItems.size())
            static_cast<CurrencyItem&>(*_storeItems[row]).setTag(tag);
}

void AddCurrencyTab::showMascot()
{
    if (!_storeItems.empty())
        static_cast<CurrencyItem&>(*_storeItems.front()).showMascot();
}

void AddCurrencyTab::createDecorations()
{
    const LayoutParts parts(*this, LayoutManager::keyForOrientation("AddCurrencyTab"));
    for (const Decoration& each : decorationsOf(_saleName))
        if (LayoutManager::has(parts.key(each.layoutKey))) // a wide store has a canopy already
            parts.image(each.layoutKey, std::string("panels/") + each.picture)->setTouchable(false);
}

void AddCurrencyTab::showTween(double duration)
{
    constexpr double DELAY = 1, DECORATION_SLIDE_TIME = 1;
    for (const Decoration& each : decorationsOf(_saleName)) {
        DisplayObject* image = childByName(each.layoutKey);
        // createDecorations skips decorations without a place in the layout, so there may be no
        // child of this name.
        if (!image)
            continue;
        // Only the starting values are given here. The image ends at the place where the layout
        // has put it.
        DisplayValues from{.alpha = 0};
        // The values are relative to the tab, so the tab's own position is subtracted to get to
        // the edge of the stage. For a tab at y = 150 and a picture 80 high, from.y is -230, which
        // is 80 above the top edge if the tab's parent starts there.
        if (each.side == Side::TOP)
            from.y = -y() - image->height();
        else
            from.x = each.side == Side::LEFT ? -x() - image->width() : AlignUtil::STAGE_WIDTH - x() + image->width();
        tweenFrom(*image, DECORATION_SLIDE_TIME, from, Ease::backOut).after(DELAY);
    }
    // The given duration is meant for the base class alone. The decorations use their own fixed
    // delay and slide time.
    StoreTab::showTween(duration);
}
