#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "text/TextField.h"
#include "tween/Tween.h"
#include "ui/Button.h"
#include "ui/PanelOptions.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

/// Base of every panel that pops up. `PopUpManager` makes it known what it is opened with (`initObj`) and calls `init`;
/// the panel builds its content in `createChildren`, says when that is ready, and asks to be closed. Its frame comes
/// from the layout entries that bear its name.
class Panel : public Container, public PanelOptions {
public:
    /// The record that it is opened with; a panel that needs one names its own.
    using Init = NoInit;

    Panel() { offsets = Point{5, 20}; }

    EventSender* dispatcher = nullptr; // the bus, set by the manager

    bool isReady() const { return _isReady; }

    virtual void init();
    /// The device was turned: a panel with a layout for each way of holding it builds its content anew.
    virtual void onTurn() {}
    /// After the stage has changed and the manager has put the panel in its new place.
    virtual void onResize() {}
    /// Asks the manager to close it; the function runs once it has gone. What leaves can't be pressed.
    virtual void close(std::function<void()> onClose = {});
    DisplayObject* hitTest(Point local) override { return _isClosing ? nullptr : Container::hitTest(local); }
    void dispose() override;

protected:
    /// Builds the content; ends with `announceContentReady`, at once or when all has arrived.
    virtual void createChildren() {}
    void announceContentReady();

    /// The device's back key was pressed, and nothing lies above.
    virtual void takeBackKey();
    /// The same while the close button can be pressed. An alert's is the one that changes nothing.
    virtual void onBackKey() { close(); }

    /// Which layout entries and textures make the frame.
    struct CommonElements {
        struct Decoration {
            std::string layout;
            std::string texture = {}; // "panels/" and the layout's name if not told
        };
        std::string offsets = "offsets";
        std::string support = "support", supportTexture = "panels/panelBack";
        std::string header = "header", headerTexture = "panels/header";
        std::string closeSupport = "closeSupport", closeSupportTexture = "panels/closeSupport";
        std::string closeButton = "closeButton", closeButtonTexture = "panels/closeButton";
        std::string txtTitle = "txtTitle";
        std::vector<Decoration> decorations = {};
    };
    /// Plate, header, decorations, close button and title, as far as the layout has them.
    void createCommonChildren(const std::string& layoutKey, const std::string& title, const CommonElements& elements,
                              std::function<void()> onClose = {});
    void createCommonChildren(const std::string& layoutKey, const std::string& title = "")
    {
        createCommonChildren(layoutKey, title, {});
    }

    /// Gives the plate the size of this layout entry, such as for another button, and the panel its place.
    void resizePlate(const std::string& entry);

    /// It goes by itself when this comes true, such as by time alone, as soon as nothing lies above it.
    void closeOnce(std::function<bool()> isOver);

    /// An arrow that bounces towards the button to press, from the left, without leaving the panel.
    void showArrowAt(const DisplayObject& button);

    Ref<DisplayObject> support, header;
    Ref<Image> closeSupport;
    Ref<Button> closeButton;
    std::map<std::string, Ref<Image>> decorations;
    Ref<TextField> txtTitle;

private:
    friend class PopUpManager;
    Tween _openTransition;
    bool _isClosing = false;
    bool _isReady = false;
    std::function<void()> _onClose;

    Ref<DisplayObject> createPlate(const std::string& layout, const std::string& name, const std::string& texture);
};
