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

/// Base of all pop-up panels. `PopUpManager` sets the panel's options, among them its parameters (`initObj`), and calls
/// `init`. The panel then creates its content in `createChildren` and calls `announceContentReady` when that is
/// complete, which opens it. `close` asks the manager to close it.
class Panel : public Container, public PanelOptions {
public:
    /// The type of `initObj`. Panels with parameters define their own.
    using Init = NoInit;

    Panel() { offsets = Point{5, 20}; }

    EventSender* dispatcher = nullptr; // the event bus, set by `PopUpManager`

    bool isReady() const { return _isContentReady; }

    virtual void init();
    /// The device was rotated. Panels with one layout for portrait and one for landscape create their content again.
    virtual void onOrientationChange() {}
    /// The stage has changed its size, and the panel has already been moved to its new position.
    virtual void onResize() {}
    /// Closes the panel; `onClose` is called when it has been removed. A panel that is closing can't be touched.
    virtual void close(std::function<void()> onClose = {});
    DisplayObject* hitTest(Point local) override { return _isClosing ? nullptr : Container::hitTest(local); }
    void dispose() override;

protected:
    /// Creates the content, then calls `announceContentReady`, immediately or when everything has been loaded.
    virtual void createChildren() {}
    void announceContentReady();

    /// The device's back key was pressed while this was the topmost panel.
    virtual void handleBackKey();
    /// The back key was pressed, and the panel has a close button that can be pressed. Alerts override this to do what
    /// their harmless button does.
    virtual void closeByBackKey() { close(); }

    /// The names of the layout entries and textures for the panel's frame.
    struct CommonElements {
        struct Decoration {
            std::string layout;
            std::string texture = {}; // if empty, "panels/" and the name in `layout`
        };
        std::string offsets = "offsets";
        std::string support = "support", supportTexture = "panels/panelBack";
        std::string header = "header", headerTexture = "panels/header";
        std::string closeSupport = "closeSupport", closeSupportTexture = "panels/closeSupport";
        std::string closeButton = "closeButton", closeButtonTexture = "panels/closeButton";
        std::string txtTitle = "txtTitle";
        std::vector<Decoration> decorations = {};
    };
    /// Creates background, header, decorations, close button and title, if the layout has an entry for them.
    void createCommonChildren(const std::string& layoutKey, const std::string& title, const CommonElements& elements,
                              std::function<void()> onClose = {});
    void createCommonChildren(const std::string& layoutKey, const std::string& title = "")
    {
        createCommonChildren(layoutKey, title, {});
    }

    /// Moves a child directly above the background (`support`), and so below the header.
    void moveAboveBackground(DisplayObject& child) { moveChild(child, *indexOf(*support) + 1); }
    /// Gives the background (`support`) the size in a layout entry, for example because the panel has one more button,
    /// and positions the panel.
    void resizeBackground(const std::string& entry);

    /// Closes the panel as soon as the condition is true and no modal panel lies above it. Does nothing if the
    /// condition is true from the start: then the panel was opened for another reason.
    void closeWhen(std::function<bool()> condition);

    /// Shows a bouncing arrow that points at the button, from the left or, if there is no room, from above.
    void showArrowAt(const DisplayObject& button);

    // The parts of the frame that the layout has; `support` is the background.
    Ref<DisplayObject> support, header;
    Ref<Image> closeSupport;
    Ref<Button> closeButton;
    std::map<std::string, Ref<Image>> decorations;
    Ref<TextField> txtTitle;

private:
    friend class PopUpManager;
    Tween _openTransition;
    bool _isClosing = false;
    bool _isContentReady = false;
    std::function<void()> _onClose;

    Ref<DisplayObject> createFramePart(const std::string& layout, const std::string& name, const std::string& texture);
};
