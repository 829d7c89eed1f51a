#include "view/alerts/NoLifeAlert.h"

#include "managers/LangManager.h"
#include "model/DealsModel.h"
#include "ui/Parts.h"

void NoLifeAlert::createChildren()
{
    if (const Ref<PlayerWish> level = initObj.as<NoLifeInit>().wish)
        level->lieWith(*this);
    const LangManager& texts = LangManager::current();
    createFrame(texts.getLang(_look.texts + "_title"), texts.getLang(_look.texts + "_body"));
    const Parts parts(*this, _look.layout);
    parts.image("itemsSupport", "panels/itemsSupport");
    parts.image("icon", _look.icon);
    closeButton =
        parts.button("cancelButton", "panels/cancelButton", texts.getLang("button_cancel"), [this] { onBackKey(); });
    parts.button(_look.addButton, "panels/okButton", texts.getLang(_look.addLabel), [this] {
        onAdd(initObj.as<NoLifeInit>().wish);
        close();
    });
    createExtras();
    closeOnce([this] { return hasLife(); });
    PictureAlert::createChildren();
    DealsModel::current().getProgressiveSale();
}

/// Called for the back key and for the "Cancel" button.
void NoLifeAlert::onBackKey()
{
    if (const Ref<PlayerWish> level = initObj.as<NoLifeInit>().wish)
        level->forget();
    close([this] { onCancelled(); });
}
