/*
 * Builds the alert that the subclasses share, from the names in `_appearance`, and calls their
 * virtual methods for whatever differs. The pending level leaves in one of two ways: it is passed
 * to the purchase or cancelled by a refusal.
 */
#include "view/alerts/NoLifeAlert.h"

#include "managers/LangManager.h"
#include "model/DealsModel.h"
#include "ui/LayoutParts.h"

void NoLifeAlert::createChildren()
{
    if (const Ref<PendingAction> level = initObj.as<NoLifeInit>().pendingAction)
        level->attachTo(*this);
    const LangManager& texts = LangManager::current();
    // The prefix `alert_noEnergy`, for example, gives the keys `alert_noEnergy_title` and
    // `alert_noEnergy_body`.
    createFrame(texts.getLang(_appearance.textKeyPrefix + "_title"),
                texts.getLang(_appearance.textKeyPrefix + "_body"));
    const LayoutParts parts(*this, _appearance.layout);
    parts.image("itemsSupport", "panels/itemsSupport");
    parts.image("icon", _appearance.icon);
    closeButton = parts.button("cancelButton", "panels/cancelButton", texts.getLang("button_cancel"),
                               [this] { closeByBackKey(); });
    parts.button(_appearance.buyButtonLayoutKey, "panels/okButton", texts.getLang(_appearance.buyButtonLabel), [this] {
        offerLivesOrEnergy(initObj.as<NoLifeInit>().pendingAction);
        close();
    });
    // This must follow `createFrame`, because an override may resize the background created there.
    createExtraOffers();
    closeWhen([this] { return hasLivesOrEnergy(); });
    PictureAlert::createChildren();
    DealsModel::current().getProgressiveSale();
}

/// The player declines, so the level won't start. Called for the back key and for the "Cancel" button.
void NoLifeAlert::closeByBackKey()
{
    if (const Ref<PendingAction> level = initObj.as<NoLifeInit>().pendingAction)
        level->cancel();
    close([this] { onCancelled(); });
}
