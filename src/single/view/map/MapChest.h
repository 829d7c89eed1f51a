#pragma once

#include "clip/Clip.h"
#include "display/Image.h"
#include "text/TextField.h"
#include "view/map/IMapControl.h"

struct ChestVO;
struct ZoneTreasureLevelVO;

/// The treasure of a zone: a chest, and how many keys it has of those that it needs. Once it was handed out, the next
/// one drops in.
class MapChest : public IMapControl {
public:
    explicit MapChest(const ChestVO& chest);

    /// As the player's record has it, but for keys that still have to fly in.
    void update(int keysUnderWay = 0);
    /// It is there and counts keys.
    bool isActive() const { return _level != 0 && isVisible(); }
    /// It is full and waits to be opened.
    bool shouldBeAwarded() const;
    /// The chest was handed out: it makes room for the next one.
    void startNextLevel(std::function<void()> then);

    /// What the reward panel shows in its stead.
    DisplayObject* chestView() const { return _chest.get(); }

    int levelNo() const override { return _level; }
    int zone() const override { return _zone; }
    /// So many keys at once; each tells when it lands.
    void startItemsFlying(const Ref<DisplayObject>& item, const std::string& id, int lastAmount, double delay,
                          const OnLanded& onLanded) override;
    double finishItemsFlying() override;

private:
    const int _zone;
    int _level = 0; // of the chest that is shown; 0 for none
    int _need = 0;
    int _shownKeys = 0;
    Ref<Clip> _support;
    Ref<Image> _chest;
    Ref<Container> _info; // key and count
    Ref<Image> _key;
    Ref<TextField> _txtKeys;

    bool findChest();
    void build();
    void showChest();
    void countKeys(int keys);
    int gathered() const;
    void flyKey(Point start, double scale, double delay, const OnLanded& onLanded);
    void dropIn(const std::function<void()>& then);
    void onDropped(const std::function<void()>& then);
    void onTap() const;
};
