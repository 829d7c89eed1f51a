#pragma once

#include "display/Container.h"
#include "services/Context.h"
#include "text/TextField.h"

#include <memory>

class CometTail;
class InjectorMap;
class LoadingIndicator;

/// The root view, which is also the event bus. When it is added to the display stage, it creates all services and the
/// first screen.
class GameApp : public Container {
public:
    GameApp();
    ~GameApp() override;

private:
    const Ref<Container> _screenContainer = addChild(make<Container>());
    std::unique_ptr<Context> _context;
    std::unique_ptr<InjectorMap> _services;
    std::unique_ptr<CometTail> _cometTail;
    Ref<LoadingIndicator> _loadingIndicator;
    Ref<TextField> _txtVersion;

    bool _isScreenLoading = false;
    bool _wasStorageAlertShown = false;

    void onAddedToStage();
    void onKeyDown(const struct KeyEvent& event);
    void runTesterCommand(int key);
    void toggleVersionText();
    void positionVersionText();
    void onScreenLoadRequested();
    void onScreenShown();
    void showLoading();
    void hideLoading();
    void onTexturesRestored();
    void onStorageFull();
};
