/*
 * Shows the merchant's stall with his parcels, the remaining time and a button to continue, in one
 * arrangement for wide stages and another for upright ones. createViews builds everything from the
 * current stage size, and a resize disposes of the children and builds them again. Parts are added
 * from back to front, and many positions are computed from parts placed earlier, so the order of
 * the calls matters. Closing the panel tells the model that the intro was shown, drops the parcels
 * if the event can start, and sends the player on to a level or back to the map.
 */
#include "view/panels/merchant/MapMerchantPanel.h"

#include "display/Quad.h"
#include "events/LiveOpsEvent.h"
#include "events/MapEvent.h"
#include "events/MerchantEvent.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "model/MapMerchantModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "tween/Tween.h"
#include "ui/LayoutParts.h"
#include "ui/ToolTip.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/components/MerchantToolTip.h"
#include "view/panels/merchant/MerchantExample.h"

namespace {

constexpr double BACKGROUND_ALPHA = 0.75, PARCEL_SCALE = 1.5, WIDE_PARCEL_SCALE = 1.2;
constexpr double AWNING_HEIGHT = 145;
constexpr double FOOTER_HEIGHT = 215; // the time and the button below the stall
constexpr double BOTTOM_MARGIN = 15, BUTTON_GAP = 10;
struct PlankColors {
    Color top, bottom, gap;
};
constexpr PlankColors WALL_COLORS{0x3A2058, 0x74507F, 0x33194C}, FRONT_COLORS{0xB5662A, 0xC9752B, 0x8E4A1C};
constexpr Rect TABLE_STRETCHED_AREA{300, 186, 144, 60}; // in pixels of the table's picture

const EventsMap::Route<MapMerchantPanel> route{OpenPanelEvent::MAP_MERCHANT_PANEL,
                                               {{"first", {}, [] { MerchantExample::startAfterWonLevels(0); }},
                                                {"oneOpened", {}, [] { MerchantExample::startAfterWonLevels(4); }}}};

/// Fills the area with upright planks.
void addPlanks(Container& view, const Rect& area, const PlankColors& colors)
{
    constexpr double PLANK_WIDTH = 96, GAP_WIDTH = 4;
    const auto add = [&view, &area](double x, double width) {
        const Ref<Quad> part = view.addChild(make<Quad>(width, area.height));
        part->setPosition(x, area.y);
        return part;
    };
    add(area.x, area.width)->setColors({colors.top, colors.top, colors.bottom, colors.bottom});
    // The gaps lie in the middle of each 96 wide step: from x = 0 with a width of 200 they start
    // at 48 and 144, on top of the one quad that colors the whole area.
    for (double x = area.x + PLANK_WIDTH / 2; x < area.right(); x += PLANK_WIDTH)
        add(x, GAP_WIDTH)->setColor(colors.gap);
}

/// The layout is made for a stage of the default width. On another wide stage, the middle of each part keeps its share
/// of the width.
void keepRelativeCenterX(DisplayObject& part, double width)
{
    // With a default width of 1000 and a stage of 1200, a part whose middle is at 400 moves by 400
    // * 0.2 = 80. Its middle is then at 480, still 40% of the width.
    const double middle = part.bounds().center().x;
    part.setX(part.x() + middle * (width / LayoutManager::getDefaultLayoutSize().x - 1));
}

} // namespace

MapMerchantPanel::MapMerchantPanel()
{
    offsets = Point();
}

void MapMerchantPanel::createChildren()
{
    centerOnScreen = false; // the panel fills the stage
    sounds = {"merchantIntro", "closePanel"};
    createViews();
    // The listeners are added here and not in createViews, which runs again at each resize and
    // would add them twice.
    listen(*dispatcher, MerchantEvent::FAIL_MERCHANT, &MapMerchantPanel::onMerchantGone);
    listen(*dispatcher, LiveOpsEvent::UPDATE_TIME, &MapMerchantPanel::updateTimeLeft);
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
    announceContentReady();
    PopUpManager::current().setBackgroundScreenAlpha(BACKGROUND_ALPHA);
}

void MapMerchantPanel::onResize()
{
    // Iterates over a copy, since disposing of a child can change the list of children. The copied
    // references also keep the objects alive during the loop.
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
    // The tooltip is disposed of with the other children, so its parcel must be free to show a new
    // one.
    _toolTipParcelIndex = 0;
    createViews();
}

void MapMerchantPanel::createViews()
{
    const bool isWide = AlignUtil::isLandscape();
    // A wide stall is added first: curtains and awning are drawn over it, and the loop below reads
    // its scale. An upright stall is added after them and therefore lies in front.
    if (isWide)
        createWideStall();
    const LayoutParts parts(*this, "MapMerchantPanel");
    for (const char* side : {"leftBorder", "rightBorder"}) {
        const Ref<Image> border = parts.image(side, "panels/merchantBorderBig");
        border->setHeight(AlignUtil::STAGE_HEIGHT);
        if (isWide) // on a narrow stage, full-size curtains would hide texts of the smaller stall
            border->setScaleX(border->scaleX() * _stall->scaleX());
        // A border with a negative scale is mirrored and extends to the left of its origin, so it
        // is placed at the right edge of the stage.
        border->setX(border->scaleX() < 0 ? *AlignUtil::STAGE_WIDTH : 0);
    }
    createAwning();
    if (!isWide)
        createStall();
    createButtons(parts);
}

/// Repeats the awning until it is as wide as the stage.
void MapMerchantPanel::createAwning()
{
    // This call creates the middle piece, support, from which the loops below continue in both
    // directions.
    createCommonChildren("MapMerchantPanel", "", {.supportTexture = "panels/merchantTopSupport"});
    AlignUtil::centerTop(AlignUtil::stageRect(), support.get());
    const double width = support->width();
    for (const double step : {-width, width})
        for (double x = support->x() + step; x > -width && x < AlignUtil::STAGE_WIDTH; x += step)
            addChild(make<Image>(AssetsManager::current().getTexture("panels/merchantTopSupport")))->setX(x);
}

/// On an upright stage, puts the stall above the buttons, with the merchant behind his parcels.
void MapMerchantPanel::createStall()
{
    _stall = addChild(make<Container>());
    const LayoutParts parts(*_stall, "MapMerchantPanel");
    // Created before the table, so that the table covers the merchant's lower part. His position
    // has to wait until the table's bounds are known.
    const Ref<Clip> merchant = createMerchant();
    const Ref<NineSlice> stall = parts.frame("merchantTable", "panels/merchantTable", TABLE_STRETCHED_AREA);
    merchant->setX(stall->bounds().center().x);
    const Ref<TextField> words =
        parts.text("txtDescription", LangManager::current().getLang("map_merchant_panel_description"));
    for (int index = 1; index <= PARCEL_COUNT; ++index)
        createParcel(parts, index);

    const double freeHeight = AlignUtil::STAGE_HEIGHT - AWNING_HEIGHT - FOOTER_HEIGHT,
                 below = 110;                     // from the table's edge to the end of its texts
    constexpr double MAX_EXTRA_TEXT_HEIGHT = 110; // the text gets higher by at most so much on a tall screen
    // The text takes a third of the spare height. On a stage 1000 high, 640 are free; with the
    // text at y = -290 this gives (640 - 110 - 290) / 3 = 80, so the text starts at -370.
    const double extraHeight = std::clamp((freeHeight - below + words->y()) / 3, 0.0, MAX_EXTRA_TEXT_HEIGHT);
    words->setY(words->y() - extraHeight);
    words->setHeight(words->height() + extraHeight);
    const double above = -words->y();
    // Shrinks the stall if it is too high for the free space, but never enlarges it. With 340 free
    // and 290 + 110 needed, the scale is 0.85. In the example with 640 free it stays 1, and the
    // stall's origin comes to 145 + 370 + (640 - 480) / 2 = 595.
    const double scale = std::min(1.0, freeHeight / (above + below));
    _stall->setScale(scale);
    _stall->setPosition(AlignUtil::STAGE_WIDTH / 2 - stall->bounds().center().x * scale,
                        AWNING_HEIGHT + above * scale + (freeHeight - (above + below) * scale) / 2);
    // This and the garland need the final scale and position of the stall, so they come after both
    // are set.
    extendToStageBottom(*stall);
    decoratePlanks(parts);
}

/// Hangs a garland between the counter and the buttons if there is enough space.
void MapMerchantPanel::decoratePlanks(const LayoutParts& parts)
{
    constexpr double TABLECLOTH_BOTTOM = 152; // in the coordinates of the table's picture
    // Converts the upper edge of the footer into the stall's coordinates: on a stage 1000 high
    // with the stall at 595 and a scale of 1, it is 190. A garland 30 high then hangs at (152 +
    // 190 - 30) / 2 = 156. One 50 high would start at 146, on the tablecloth, and is left out.
    const double end = (AlignUtil::STAGE_HEIGHT - FOOTER_HEIGHT - _stall->y()) / _stall->scaleY();
    const double height = AssetsManager::current().getTexture("panels/merchantGarland")->height();
    const double y = (TABLECLOTH_BOTTOM + end - height) / 2;
    if (y > TABLECLOTH_BOTTOM)
        for (const char* half : {"garlandRight", "garlandLeft"})
            parts.image(half, "panels/merchantGarland")->setY(y);
}

/// On a wide stage, the stall reaches from curtain to curtain, and the merchant speaks from beside his parcels.
void MapMerchantPanel::createWideStall()
{
    constexpr double MIN_UNSCALED_STAGE_WIDTH = 1000;
    _stall = addChild(make<Container>());
    const LayoutParts parts(*_stall, "MapMerchantPanel.wide");
    // The width is in the stall's own units, so that the scaled stall fills the stage: a stage of
    // 800 gives a scale of 0.8 and a width of 1000.
    const double scale = std::min(1.0, AlignUtil::STAGE_WIDTH / MIN_UNSCALED_STAGE_WIDTH),
                 width = AlignUtil::STAGE_WIDTH / scale;
    _stall->setScale(scale);
    _stall->setY(LayoutManager::askPoint(parts.key("stall")).y);
    // The stall's origin is the upper edge of the counter. The wall fills the height above it and
    // the front the height below, both converted to the stall's units.
    const double above = _stall->y() / scale, below = AlignUtil::STAGE_HEIGHT / scale - above;
    addPlanks(*_stall, {0, -above, width, above}, WALL_COLORS);
    keepRelativeCenterX(*parts.image("glow", "panels/shopBackGlow"), width);
    keepRelativeCenterX(*parts.image("lantern", "panels/merchantLantern"), width);
    // The merchant comes after the wall and its lights but before the front planks and the
    // counter, which hide his lower part.
    const Ref<Clip> merchant = createMerchant();
    LayoutManager::apply(merchant.get(), parts.key("merchant"));
    keepRelativeCenterX(*merchant, width);

    constexpr double PLANKS_HIDDEN_HEIGHT = 10; // height of the part of the planks that the counter covers
    addPlanks(*_stall, {0, PLANKS_HIDDEN_HEIGHT, width, below - PLANKS_HIDDEN_HEIGHT}, FRONT_COLORS);
    const Ref<Texture> part = AssetsManager::current().getTexture("panels/merchantCounter");
    // The last piece may reach beyond the right edge of the stage, so no gap is left there.
    for (double x = 0; x < width; x += part->width())
        _stall->addChild(make<Image>(part))->setX(x);
    for (int index = 1; index <= PARCEL_COUNT; ++index)
        createParcel(parts, index);

    const Ref<NineSlice> bubble =
        parts.frame("bubble", "panels/tutorialPanel", LayoutManager::askRectangle("TutorialPanel.support.grid"));
    const double stretch = width / LayoutManager::getDefaultLayoutSize().x;
    // Position and width are stretched by the same factor, so the bubble keeps its share of the
    // stage. The tip's layout position counts from the bubble's right edge and is therefore added
    // after the stretching.
    bubble->setX(bubble->x() * stretch);
    bubble->setWidth(bubble->width() * stretch);
    const Ref<Image> tip = parts.image("bubbleTip", "panels/merchantBubbleTip");
    tip->setX(tip->x() + bubble->bounds().right());
    const Ref<TextField> words =
        parts.text("txtDescription", LangManager::current().getLang("map_merchant_panel_description"));
    // The x from the layout serves as the margin on both sides of the text. It has to be used for
    // the width before setX replaces it with the position in the stall.
    words->setWidth(bubble->width() - 2 * words->x());
    words->setX(bubble->x() + words->x());
}

// Also replaces _parcels, so it has to run before createParcel, which adds its clips there.
Ref<Clip> MapMerchantPanel::createMerchant()
{
    const Ref<Clip> merchant =
        _stall->addChild(AssetsManager::current().createClipOrEmpty("MerchantPanelCat", "Merchant"));
    _parcels = _stall->addChild(make<Container>()); // behind the table, where the torn paper of a parcel falls
    merchant->play();
    return merchant;
}

/// The front of the stall reaches down to the lower edge of the stage.
void MapMerchantPanel::extendToStageBottom(NineSlice& stall) const
{
    constexpr double SHADOW_HEIGHT = 24; // the stall's picture ends with a shadow of this height
    // Pushes the shadow below the stage: with the stall at 595, a scale of 1 and the table at y =
    // 0, a stage of 1000 gives a height of 1000 - 595 + 24 = 429, of which the last 24 are out of
    // sight.
    stall.setHeight((AlignUtil::STAGE_HEIGHT - _stall->y()) / _stall->scaleY() - stall.y() + SHADOW_HEIGHT);
}

/// Creates nothing if the event has no parcel with this index.
void MapMerchantPanel::createParcel(const LayoutParts& parts, int index)
{
    const MapMerchantModel& merchant = MapMerchantModel::current();
    const int level = merchant.getGiftLevel(index);
    if (level == 0)
        return;
    // Indices start at 1 and parcels open in order: after 2 passed rewards, parcels 1 and 2 are
    // open and 3 is closed.
    const bool isOpened = merchant.passedRewards() >= index;
    const std::string number = std::to_string(index),
                      text = isOpened ? "map_merchant_opened" : "map_merchant_panel_open_at";
    const Ref<TextField> sign = parts.text("txt" + number, LangManager::current().getLang(text, level));
    const bool isWide = AlignUtil::isLandscape();
    if (isWide)
        keepRelativeCenterX(*sign, AlignUtil::STAGE_WIDTH / _stall->scaleX());
    // The shadow is added first and so lies under its box. Both take their x from the middle of
    // the sign, which must have its final place by now.
    for (const std::string& name : {std::string("giftBoxShadow"), "giftBox" + number}) {
        const Ref<Clip> clip = _parcels->addChild(AssetsManager::current().createClipOrEmpty(name, "Merchant"));
        clip->setScale(isWide ? WIDE_PARCEL_SCALE : PARCEL_SCALE);
        clip->setX(sign->bounds().center().x);
        // An opened parcel stands on the clip's last frame, a closed one on its first.
        clip->jumpAndStop(isOpened ? clip->frameCount() : 1);
        // The action gets a plain pointer to its clip, since a counted reference would let the
        // clip keep itself alive.
        if (!isOpened && Context::config()["MERCHANT_SHOW_REWARD_TOOLTIP"])
            DisplayUtil::addTouchAction(
                *clip, {.onPress = [this, own = clip.get(), index](Point) { showTooltip(*own, index); }});
    }
}

void MapMerchantPanel::createButtons(const LayoutParts& parts)
{
    const Point stage = AlignUtil::screenSize();
    const Ref<Button> gotIt = parts.button("gotItButton", "panels/playButton",
                                           LangManager::current().getLang("button_continue"), [this] { close(); });
    gotIt->addShadow();
    // The footer is stacked upwards from the lower edge. On a stage 1000 high, a button of height
    // 90 is at 895, and a time label of height 60 above it at 825.
    gotIt->setPosition((stage.x - gotIt->width()) / 2, stage.y - BOTTOM_MARGIN - gotIt->height());
    _timeLabel = parts.button("timeButton", "panels/merchantTimeBack", MapMerchantModel::current().getTimeLabel(), {});
    _timeLabel->setTouchable(false);
    _timeLabel->setPosition((stage.x - _timeLabel->width()) / 2, gotIt->y() - BUTTON_GAP - _timeLabel->height());
    if (!AlignUtil::isLandscape())
        return;
    // On a wide stage the layout's own position replaces the one computed above.
    LayoutManager::position(_timeLabel.get(), "MapMerchantPanel.wide.timeButton");
    keepRelativeCenterX(*_timeLabel, AlignUtil::STAGE_WIDTH);
}

void MapMerchantPanel::updateTimeLeft()
{
    _timeLabel->setLabel(MapMerchantModel::current().getTimeLabel());
}

void MapMerchantPanel::showTooltip(DisplayObject& box, int index)
{
    const auto reward = MapMerchantModel::current().getReward(index);
    // Another press on the parcel whose tooltip is showing is ignored, as is a parcel without a
    // known reward.
    if (index == _toolTipParcelIndex || !reward)
        return;
    _toolTipParcelIndex = index;
    if (_toolTip)
        DisplayUtil::fade(*_toolTip, 0.1);
    _toolTip = _stall->addChild(make<MerchantToolTip>(*reward));
    // The box is in _parcels and the tooltip in the stall. Their coordinates agree because
    // _parcels is neither moved nor scaled.
    const Rect place = box.bounds();
    _toolTip->setPosition(place.center().x - _toolTip->width() / 2, place.y - 90);
    tweenFrom(*_toolTip, ToolTip::TOOLTIP_FADE_TIME, {.alpha = 0}, Ease::linear);
    // The tooltip is held weakly, as a resize or another parcel may have removed it before the two
    // seconds are over.
    later(2, [this, tip = Weak<MerchantToolTip>(_toolTip.get())] {
        if (!tip)
            return;
        DisplayUtil::fade(*tip.get(), ToolTip::TOOLTIP_FADE_TIME);
        // The timer of an older tooltip must not release the parcel of a newer one, so the index
        // is reset only by the current tooltip.
        if (tip.get() == _toolTip.get())
            _toolTipParcelIndex = 0;
    });
}

void MapMerchantPanel::close(std::function<void()> onClose)
{
    // Lets the steps below happen once, even if the button and an event both close the panel.
    if (std::exchange(_isClosed, true))
        return;
    MapMerchantModel& merchant = MapMerchantModel::current();
    // Asked before the intro is marked as shown, so that the answer describes the state in which
    // the panel was open.
    const bool hasArrived = merchant.canStartEvent();
    merchant.setIntroWasShown();
    if (hasArrived)
        merchant.dropParcels();
    // A positive level number tells that a level start panel has to follow. Which level it shows
    // comes from the player's progress: after level 12 it is 13.
    if (initObj.as<LevelInit>().levelNo > 0)
        dispatcher->send(OpenPanelEvent::LEVEL_START_PANEL,
                         {.initObj = {UserModel::current().maxCompletedLevel() + 1}});
    else
        dispatcher->send(MapEvent::MAP_STABLE, {.fromStartPanel = true});
    Panel::close(std::move(onClose));
}
