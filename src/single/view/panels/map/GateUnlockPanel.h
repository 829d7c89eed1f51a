#pragma once

#include "display/NineSlice.h"
#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"
#include "view/components/KeyIcon.h"
#include "view/panels/map/GateUnlockItem.h"

#include <vector>

class LayoutParts;
struct LevelVO;

/// The keys of a gate, and the large key that they are combined to. With a callback, the panel opens because the player
/// has just won a key. That key gets its mark, and if it was the last one, all keys are combined.
class GateUnlockPanel : public Panel {
public:
    using Init = GateInit;

    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

private:
    GateInit _init;
    std::vector<Ref<GateUnlockItem>> _keys;
    Ref<NineSlice> _keysBackground;
    Ref<TextField> _txtSubtitle;
    Ref<Image> _craftedKeyHolder;
    Ref<KeyIcon> _craftedKeyIcon;
    Ref<Button> _continueButton;
    Weak<GateUnlockItem> _newKey;

    std::vector<const LevelVO*> pois() const;
    int wonKeyCount() const;
    void createKeys(const LayoutParts& parts);
    void createCraftedKey(const LayoutParts& parts);
    void createButton(const LayoutParts& parts);
    void prepareNewKeyAnimation();

    void onPanelOpened();
    void moveKeysTogether();
    void playCraftedKeyClip();
    void showButtons();
    void onLookForKey(int keyNo);
    void reportFunnelStep(const char* step) const;
};
