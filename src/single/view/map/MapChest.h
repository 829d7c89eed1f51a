#pragma once

#include "clip/Clip.h"
#include "display/Image.h"
#include "text/TextField.h"
#include "view/map/IMapControl.h"

struct ChestVO;
struct ZoneTreasureLevelVO;

/// The treasure of a zone: a chest with the number of keys that it has and needs. After the player has opened a full
/// chest, the next one drops into its place.
class MapChest : public IMapControl {
public:
    explicit MapChest(const ChestVO& chest);

    /// Updates the chest from the player record. Keys that are still on their way to the chest are not counted yet.
    void update(int keysUnderWay = 0);
    /// The chest is visible and counts keys.
    bool isActive() const { return _chestNo != 0 && isVisible(); }
    /// The chest is full and was not opened yet.
    bool shouldBeAwarded() const;
    /// Called after the player has opened the chest. Replaces it by the next one.
    void startNextLevel(std::function<void()> then);

    /// The picture that the reward panel replaces by its own, larger one.
    DisplayObject* chestView() const { return _chest.get(); }

    Rect signBounds() const override { return isActive() ? _keyCounter->bounds(*parent()) : Rect(); }
    int levelNo() const override { return _chestNo; }
    int zone() const override { return _zone; }
    /// Flies `lastAmount` keys into the chest. `onLanded` is called for each of them.
    void startItemsFlying(const Ref<DisplayObject>& item, const std::string& id, int lastAmount, double delay,
                          const OnLanded& onLanded) override;
    double finishItemsFlying() override;

private:
    const int _zone;
    int _chestNo = 0; // which of the zone's chests is shown, from 1; 0 for none
    int _neededKeys = 0;
    int _shownKeys = 0;
    Ref<Clip> _pedestal;
    Ref<Image> _chest;
    Ref<Container> _keyCounter; // the picture of a key and the number of keys
    Ref<Image> _key;
    Ref<TextField> _txtKeys;

    bool updateCurrentChest();
    void createChildren();
    void showChest();
    void showKeyCount(int keys);
    int collectedKeys() const;
    void animateKeyToChest(Point start, double scale, double delay, const OnLanded& onLanded);
    void dropNextChest(const std::function<void()>& then);
    void onChestDropped(const std::function<void()>& then);
    void onTap() const;
};
