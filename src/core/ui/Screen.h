#pragma once

#include "display/Container.h"
#include "vos/InitObject.h"

#include <string>
#include <vector>

/// One of the game's full-size views. It is made once and shown again and again, each time with what the change of
/// screen brings along. Each showing begins afresh: what the screen has built and begun since `show` (children,
/// listeners, timers, tweens, answers) goes with `hide`.
class Screen : public Container {
public:
    ~Screen() override { _wholeLife.end(); }

    /// To be called first by a screen's own `show`, which then builds its children.
    virtual void show(const InitObject& initObj = {});
    virtual void hide();
    /// What must be loaded before it can be shown, and what may go after it was hidden.
    virtual std::vector<std::string> getRequiredAssets(const InitObject&) { return {}; }
    virtual std::vector<std::string> getAssetsToUnload() { return {}; }
    void dispose() override;

    bool isShow() const { return _isShow; }

protected:
    InitObject initObj;

private:
    bool _isShow = false;
    Lifetime _wholeLife; // while it is shown, it registers everything under a lifetime of that showing
};
