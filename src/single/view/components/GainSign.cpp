/*
 * Shows a gain as an icon with a number that pops up, rises by 110 and fades out. show() puts the
 * sign on the display root of the pop-ups and starts its movement, and showBought() calls it for a
 * purchase with the centre of the source in stage coordinates.
 */
#include "view/components/GainSign.h"

#include "controller/Context.h"
#include "display/Stage.h"
#include "managers/PopUpManager.h"
#include "model/ProductsModel.h"
#include "tween/Tween.h"
#include "ui/Parts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/StringUtil.h"

void GainSign::show(Point place, const char* texture, int amount)
{
    constexpr double RISES = 1.5, HEIGHT = 110, APPEARS = 0.3;
    const Ref<GainSign> sign = PopUpManager::current().displayRoot().addChild(make<GainSign>(texture, amount));
    AlignUtil::pivotCenter(sign.get());
    sign->setPosition(place);
    // Both movements start together and don't disturb each other, since this one changes scale and
    // alpha and the next one just y.
    sign->tweenFrom(*sign, APPEARS, {.scale = 0.3, .alpha = 0}, Ease::backOut);
    sign->tween(*sign, RISES, {.y = place.y - HEIGHT}, Ease::cubicOut).then([sign = sign.get()] {
        DisplayUtil::fade(*sign);
    });
}

void GainSign::showBought(const std::string& productId, const DisplayObject& source)
{
    const ProductVO* product = ProductsModel::current().getProductById(productId);
    // An unknown product or one without coins shows no sign.
    if (product && product->award.coins > 0)
        show(source.bounds(Context::stage()).center(), "bars/coin", product->award.coins);
}

GainSign::GainSign(const char* texture, int amount)
{
    const Parts parts(*this, "GainSign");
    parts.image("icon", texture);
    parts.text("txtAmount", "+" + StringUtil::addDigitSeparators(int64_t{amount}));
    setTouchable(false);
}
