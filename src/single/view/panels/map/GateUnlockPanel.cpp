/*
 * Shows the keys of a gate with the key they combine to, and animates them if the panel was opened
 * with a callback. createChildren builds the views and then prepares the animation by choosing
 * _newKey and, if all keys are solved, hiding the views that must wait. When the opening
 * transition is over, onPanelOpened reads that state: _newKey means that a mark must be drawn, and
 * a hidden combined key means that the keys must meet. Timers then start the clip and bring back
 * the buttons.
 */
#include "view/panels/map/GateUnlockPanel.h"

#include "events/MapEvent.h"
#include "events/PanelEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "services/EventsMap.h"
#include "services/FunnelController.h"
#include "tween/Tween.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"
#include "utils/LogUtil.h"
#include "view/panels/map/PoiExamples.h"

#include <algorithm>

namespace {

// Funnel steps, which tell how far new players get, are only reported for this gate.
constexpr int FIRST_GATE = LevelsModel::FIRST_GATE_NO;
// Seconds from the panel's opening until the new key gets its mark, all keys move together, the combined key appears,
// and the buttons appear.
constexpr double FOUND_MARK_DELAY = 0.1, KEYS_MOVE_DELAY = 0.8, KEYS_COMBINE_DELAY = 1.18, BUTTONS_DELAY = 1.68;

// The panel tests whether a callback is set, so the empty one in "keysMeet" and "celebration" is
// enough to start the animation. "closed" and "open" have none and show the keys at rest.
const EventsMap::Route<GateUnlockPanel> route{OpenPanelEvent::GATE_UNLOCK_PANEL,
                                              {{"closed",
                                                {FIRST_GATE},
                                                [] {
                                                    PoiExamples::setWonHouses({1, 3});
                                                }},
                                               {"open",
                                                {FIRST_GATE},
                                                [] {
                                                    PoiExamples::setWonHouses({1, 2, 3});
                                                }},
                                               {"keysMeet",
                                                {FIRST_GATE, [] {}},
                                                [] {
                                                    PoiExamples::setWonHouses({1, 2, 3});
                                                },
                                                {},
                                                1.45},
                                               {"celebration",
                                                {FIRST_GATE, [] {}},
                                                [] {
                                                    PoiExamples::setWonHouses({1, 2, 3});
                                                },
                                                {},
                                                4}}};

} // namespace

/// The houses whose keys open this gate.
std::vector<const LevelVO*> GateUnlockPanel::pois() const
{
    return LevelsModel::current().getPoisByLock(_init.lockNo);
}

// Counts finished houses, not the key items that createCraftedKey asks ItemsModel for.
int GateUnlockPanel::wonKeyCount() const
{
    return static_cast<int>(std::ranges::count_if(
        pois(), [](const LevelVO* poi) { return UserModel::current().isLevelFinished(poi->number); }));
}

void GateUnlockPanel::createChildren()
{
    _init = initObj.as<GateInit>();
    if (!LevelsModel::current().getLock(_init.lockNo)) {
        LogUtil::log("There is no gate", _init.lockNo);
        return Panel::close();
    }
    reportFunnelStep(FunnelController::FUNNEL_GATE1_PANEL_OPEN_START);
    const LangManager& texts = LangManager::current();
    createCommonChildren("GateUnlockPanel", texts.getLang("lock" + std::to_string(_init.lockNo)));
    const LayoutParts parts(*this, "GateUnlockPanel");
    _keysBackground = parts.frame("holder");
    _txtSubtitle = parts.text("txtSubtitle", texts.getLang("panel_unlock_subtitle"));
    createCraftedKey(parts);
    createKeys(parts);
    createButton(parts);
    // Must follow the three create methods, since it searches _keys and hides views that they have
    // made.
    if (_init.callBack)
        prepareNewKeyAnimation();
    listen(*this, PanelEvent::ON_OPEN_TRANSITION_COMPLETE, &GateUnlockPanel::onPanelOpened);
    // The count is captured now and compared with a fresh one at each check.
    closeWhen([this, keys = wonKeyCount()] { return wonKeyCount() != keys; }); // closes if another device has won a key
    announceContentReady();
}

void GateUnlockPanel::createKeys(const LayoutParts& parts)
{
    for (const LevelVO* poi : pois()) {
        const Ref<GateUnlockItem> key =
            addChild(make<GateUnlockItem>(poi->level, [this](int keyNo) { onLookForKey(keyNo); }));
        // A house has two numbers: level is the number of the house and its key, while number
        // identifies it among all levels and is the one that UserModel expects.
        key->setSolved(UserModel::current().isLevelFinished(poi->number));
        _keys.push_back(key);
        // The key is already in the list, so the first one reads "key1". The suffix is the place
        // in the list, not the house number.
        const Point corner = LayoutManager::askPoint(parts.key("key" + std::to_string(_keys.size())));
        // The layout gives the upper left corner, but a key is positioned by its middle. A corner
        // at (100, 50) with a pivot of (40, 30) gives (140, 80).
        key->setPosition(corner + Point{key->pivotX(), key->pivotY()});
    }
}

void GateUnlockPanel::createCraftedKey(const LayoutParts& parts)
{
    _craftedKeyHolder = parts.image("craftedItemHolder", "panels/craftedItemHolder");
    _craftedKeyIcon =
        addChild(make<KeyIcon>(parts.key("craftedIcon"), "items/craftedKey" + std::to_string(_init.lockNo)));
    _craftedKeyIcon->setWon(ItemsModel::current().getAmount(ItemsModel::KEY) >=
                            LevelsModel::current().getLock(_init.lockNo)->keys);
}

void GateUnlockPanel::createButton(const LayoutParts& parts)
{
    constexpr double BUTTON_HEIGHT = 120;
    const LangManager& texts = LangManager::current();
    // There are three cases. A locked gate gets a button that looks for the first missing key,
    // which is what 0 stands for. An open gate gets a button to continue if a callback waits, and
    // otherwise no button, so the panel is made shorter by the height of one.
    if (!UserModel::current().isLockOpened(_init.lockNo)) {
        parts
            .button("lookForButton", "panels/poiButton", texts.getLang("button_look_for_items"),
                    [this] { onLookForKey(0); })
            ->addShadow();
    } else if (_init.callBack) {
        _continueButton =
            parts.button("continueButton", "panels/shareButton", texts.getLang("button_continue"), [this] { close(); });
        _continueButton->addShadow();
    } else {
        _txtSubtitle->setText(texts.getLang("panel_unlock_subtitle_done"));
        support->setHeight(support->height() - BUTTON_HEIGHT);
    }
}

/// Hides the tick of the key that was won last, so that it can appear with an animation. If this was the last missing
/// key, also hides the text about missing keys, the combined key and the buttons until the keys have been combined.
void GateUnlockPanel::prepareNewKeyAnimation()
{
    const auto isSolved = [](const Ref<GateUnlockItem>& key) { return key->solved(); };
    const auto last = std::ranges::find_if(_keys.rbegin(), _keys.rend(), isSolved);
    // Without a solved key, _newKey stays empty and onPanelOpened starts no animation.
    if (last == _keys.rend())
        return;
    _newKey = last->get();
    _newKey->chargeMark();
    // While a key is still missing, the new key gets its mark and the rest of the panel stays as
    // it is.
    if (!std::ranges::all_of(_keys, isSolved))
        return;
    // The order matters: the holder moves to the middle of the background first, and then the icon
    // follows the holder. The icon's place is later the point where the keys meet.
    AlignUtil::centerMiddle(_keysBackground, _craftedKeyHolder.get());
    AlignUtil::centerMiddle(_craftedKeyHolder, _craftedKeyIcon.get());
    // The list can contain null, since createButton makes _continueButton in just one of its
    // cases.
    for (DisplayObject* hidden :
         std::initializer_list<DisplayObject*>{_txtSubtitle.get(), _craftedKeyHolder.get(), _craftedKeyIcon.get(),
                                               closeButton.get(), _continueButton.get()})
        if (hidden)
            hidden->setVisible(false);
}

void GateUnlockPanel::onPanelOpened()
{
    reportFunnelStep(FunnelController::FUNNEL_GATE1_PANEL_OPEN_END);
    if (!_newKey)
        return;
    later(FOUND_MARK_DELAY, [this] { _newKey->playMark(); });
    // prepareNewKeyAnimation hides this icon just when all keys are solved, so its visibility
    // serves as the signal to combine them.
    if (!_craftedKeyIcon->isVisible())
        moveKeysTogether();
}

void GateUnlockPanel::moveKeysTogether()
{
    GameModel::current().lastResult.gateUnlockedNo = _init.lockNo;
    reportFunnelStep(FunnelController::FUNNEL_GATE1_PANEL_COMBINE_START);
    const Point middle = _craftedKeyIcon->bounds().center();
    // The keys start at 0.8 seconds and travel for 0.5, so they arrive at 1.3. The clip of the
    // combined key starts at 1.18 and covers the last 0.12 seconds of their way.
    for (const Ref<GateUnlockItem>& key : _keys)
        tween(*key, 0.5, {.x = middle.x, .y = middle.y}, Ease::backIn)
            .after(KEYS_MOVE_DELAY)
            .atStart([] { SoundsManager::current().playSound("unlockGate"); })
            .then([key = key.get()] { key->dispose(); });
    later(KEYS_COMBINE_DELAY, &GateUnlockPanel::playCraftedKeyClip);
    later(BUTTONS_DELAY, &GateUnlockPanel::showButtons);
}

void GateUnlockPanel::playCraftedKeyClip()
{
    constexpr double OFFSET_Y = 15;
    constexpr int LOOP_START_FRAME = 16; // the clip is repeated from this frame on
    const Ref<Clip> clip = addChild(AssetsManager::current().createClipOrEmpty("UnlockGate", "Common"));
    // The clip is the same for all gates; this puts the picture of this gate's key into it.
    clip->setPartTexture("animation_item",
                         AssetsManager::current().getTexture("items/craftedKey" + std::to_string(_init.lockNo)));
    // The icon itself stays hidden and just lends its place to the clip.
    clip->setPosition(_craftedKeyIcon->bounds().center() + Point{0, OFFSET_Y});
    clip->setLooping(false);
    // Frames 1 to 15 play once, and the clip then repeats from frame 16. The listener holds a
    // plain pointer, because a Ref would make the clip keep itself alive.
    clip->addListener<ClipEvent>(ClipEvent::COMPLETE, *clip,
                                 [clip = clip.get()](const ClipEvent&) { clip->playFrom(LOOP_START_FRAME); });
    clip->playFrom(1);
    reportFunnelStep(FunnelController::FUNNEL_GATE1_PANEL_COMBINE_END);
}

void GateUnlockPanel::showButtons()
{
    for (const Ref<Button>& button : {closeButton, _continueButton})
        if (button) {
            button->setVisible(true);
            tweenFrom(*button, 0.3, {.alpha = 0});
        }
}

/// Shows the house of this key on the map. With 0, shows the first house that the player has not won.
void GateUnlockPanel::onLookForKey(int keyNo)
{
    // pois() returns a new vector at each call, so it is kept here: the iterator and the end it is
    // compared with must come from the same one.
    const std::vector<const LevelVO*> all = pois();
    const auto poi = std::ranges::find_if(all, [keyNo](const LevelVO* each) {
        return keyNo == 0 ? !UserModel::current().isLevelFinished(each->number) : each->level == keyNo;
    });
    if (poi == all.end())
        return;
    dispatcher->send(MapEvent::SET_FOCUS_AND_HIGHLIGHT, {.levelNos = {(*poi)->number}});
    close();
}

// A callback from the caller takes precedence over the one that the panel was opened with. The
// latter is moved out, so a second call to close can't run it again.
void GateUnlockPanel::close(std::function<void()> onClose)
{
    reportFunnelStep(FunnelController::FUNNEL_GATE1_PANEL_COMBINE_CLOSE);
    Panel::close(onClose ? std::move(onClose) : std::exchange(_init.callBack, {}));
}

void GateUnlockPanel::reportFunnelStep(const char* step) const
{
    if (_init.lockNo == FIRST_GATE)
        FunnelController::funnel(step);
}
