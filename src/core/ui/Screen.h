#pragma once

#include "display/Container.h"
#include "vos/InitObject.h"

#include <string>
#include <vector>

/// One of the game's full-size views. It is made once and shown again and again, each time with what the change of
/// screen brings along.
class Screen : public Container {
public:
    /// To be called first by a screen's own `show`, which builds the children when they are not there.
    virtual void show(const InitObject& initObj = {})
    {
        _isShow = true;
        this->initObj = initObj;
    }
    virtual void hide() { _isShow = false; }
    /// What must be loaded before it can be shown, and what may go after it was hidden.
    virtual std::vector<std::string> getRequiredAssets(const InitObject&) { return {}; }
    virtual std::vector<std::string> getAssetsToUnload() { return {}; }

    bool isShow() const { return _isShow; }

protected:
    InitObject initObj;
    bool created = false; // its children are built

private:
    bool _isShow = false;
};
