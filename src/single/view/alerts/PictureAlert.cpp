#include "view/alerts/PictureAlert.h"

#include "display/Image.h"
#include "display/NineSlice.h"
#include "managers/AssetsManager.h"
#include "utils/LayoutManager.h"

void PictureAlert::createFrame(const std::string& title, const std::string& message)
{
    const AssetsManager& assets = AssetsManager::current();
    support =
        make<NineSlice>(assets.getTexture("panels/panelBack"), LayoutManager::askRectangle(_layout + ".support.grid"));
    LayoutManager::apply(support.get(), _layout + ".support");
    addChild(support);
    if (LayoutManager::has(_layout + ".imagesSupport")) {
        const Ref<NineSlice> frame =
            addChild(make<NineSlice>(assets.getTexture("panels/imagesSupport"), Rect{50, 35, 210, 150}));
        LayoutManager::apply(frame.get(), _layout + ".imagesSupport");
    }

    this->title = title;
    titleStyle = LayoutManager::askStyle(_layout + ".titleStyle");
    this->message = message;
    messageStyle = LayoutManager::askStyle(_layout + ".messageStyle");
}

Ref<Button> PictureAlert::createButton(const std::string& name, const std::string& label, std::function<void()> action)
{
    const std::string key = _layout + "." + name;
    const Ref<Button> button =
        addChild(Button::createButton(AssetsManager::current().getTexture("panels/okButton"), std::move(action), label,
                                      LayoutManager::askStyle(key + ".label")));
    button->addShadow();
    LayoutManager::apply(button.get(), key);
    return button;
}

void PictureAlert::createMascot(int map)
{
    const AssetsManager& assets = AssetsManager::current();
    const std::string no = std::to_string(std::max(1, map));
    const Ref<Image> plate = addChild(make<Image>(assets.getTexture("panels/itemsSupport")));
    LayoutManager::apply(plate.get(), "ServerErrorAlert.itemsSupport");
    const Ref<Image> mascot = addChild(make<Image>(assets.getTexture("panels/levelStartPicture" + no)));
    LayoutManager::apply(mascot.get(), "ServerErrorAlert.mascot" + no);
}
