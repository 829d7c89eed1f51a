#include "view/alerts/NoLifeAlert.h"

#include "managers/LangManager.h"
#include "model/DealsModel.h"
#include "ui/LayoutParts.h"

void NoLifeAlert::createChildren()
{
    if (const Ref<PendingAction> level = initObj.as<NoLifeInit>().pendingAction)
        level->attachTo(*this);
    const LangManager& texts = LangManager::current();
    createFrame(texts.getLang(_appearance.textKeys + "_title"), texts.getLang(_appearance.textKeys + "_body"));
    const LayoutParts parts(*this, _appearance.layout);
    parts.image("itemsSupport", "panels/itemsSupport");
    parts.image("icon", _appearance.icon);
    closeButton =
        parts.button("cancelButton", "panels/cancelButton", texts.getLang("button_cancel"), [this] { onBackKey(); });
    parts.button(_appearance.buyButton, "panels/okButton", texts.getLang(_appearance.buyLabel), [this] {
        offerMore(initObj.as<NoLifeInit>().pendingAction);
        close();
    });
    createExtras();
    closeWhen([this] { return hasLife(); });
    PictureAlert::createChildren();
    DealsModel::current().getProgressiveSale();
}

/// Called for the back key and for the "Cancel" button.
void NoLifeAlert::onBackKey()
{
    if (const Ref<PendingAction> level = initObj.as<NoLifeInit>().pendingAction)
        level->cancel();
    close([this] { onCancelled(); });
}
