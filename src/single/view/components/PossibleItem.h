#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "model/vos/LevelVO.h"
#include "text/TextField.h"

#include <string>
#include <vector>

/// The place of something to collect, in a row with others: what it is, how much of it the player has and needs. What
/// was just found flies in.
class PossibleItem : public Container {
public:
    /// Just found: its pictures lie on the stage.
    struct Found {
        std::string name;
        int amount = 0;
        std::vector<Ref<Image>> icons;
    };

    /// One for each item of a level, grey if it was not got there. The pending one counts as not got.
    static std::vector<Ref<PossibleItem>> forLevel(const LevelVO& level, bool showLabel = true,
                                                   const std::string& pending = "");

    explicit PossibleItem(std::string itemName, int needed = 0, bool showLabel = true);

    const std::string& itemName() const { return _itemName; }
    /// The player has as much as is needed.
    bool isFound() const { return _isFound; }

    /// Grey, until one flies in.
    void disable();
    /// For good.
    void hideMark();
    void hideQuantities() { _txtAmount->setVisible(false); }

    /// Takes the pictures if they are of this item, and shows what there was before them.
    bool checkToShowNewItem(const Found& item);
    bool checkAmountNewItem(const std::string& name, int amount);
    /// Flies in what it has taken; false when that is nothing. So many other places were filled before.
    bool startToFly(int cnt, double duration = 1, double delay = 0);

private:
    const std::string _itemName;
    const int _needed;
    const bool _showLabel;
    bool _isFound;
    bool _isGrey = false; // not found in this level
    bool _isMarkHidden = false;
    int _count = 0;
    Ref<Container> _picture;
    Ref<Image> _support, _icon, _mark;
    Ref<TextField> _txtAmount;
    std::vector<Ref<Image>> _newIcons;

    void updateLabel();
    void land(const Ref<Image>& icon);
};
