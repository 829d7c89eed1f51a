#include "view/panels/merchant/MapMerchantPanel.h"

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

constexpr double BACKGROUND_ALPHA = 0.75, PARCEL_SCALE = 1.5;
constexpr double AWNING_HEIGHT = 145;
constexpr double FOOTER_HEIGHT = 215; // the time and the button below the stall
constexpr double BOTTOM_MARGIN = 15, BUTTON_GAP = 10;
constexpr Rect TABLE_STRETCHED_AREA{300, 186, 144, 60}; // the part of the table's picture that is stretched

const EventsMap::Route<MapMerchantPanel> route{
    OpenPanelEvent::MAP_MERCHANT_PANEL,
    {{"first", {}, [] { MerchantExample::prepare(0); }}, {"oneOpened", {}, [] { MerchantExample::prepare(4); }}}};

} // namespace

MapMerchantPanel::MapMerchantPanel()
{
    offsets = Point();
}

void MapMerchantPanel::createChildren()
{
    centerOnScreen = false; // the panel fills the stage
    sounds = {"merchantIntro", "closePanel"};
    build();
    listen(*dispatcher, MerchantEvent::FAIL_MERCHANT, &MapMerchantPanel::onMerchantGone);
    listen(*dispatcher, LiveOpsEvent::UPDATE_TIME, &MapMerchantPanel::updateTime);
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
    announceContentReady();
    PopUpManager::current().setBackgroundScreenAlpha(BACKGROUND_ALPHA);
}

void MapMerchantPanel::onResize()
{
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
    _toolTipParcelIndex = 0;
    build();
}

void MapMerchantPanel::build()
{
    const double width = AlignUtil::STAGE_WIDTH, height = AlignUtil::STAGE_HEIGHT;
    const LayoutParts parts(*this, "MapMerchantPanel");
    for (const char* side : {"leftBorder", "rightBorder"}) {
        const Ref<Image> border = parts.image(side, "panels/merchantBorderBig");
        border->setHeight(height);
        border->setX(border->scaleX() < 0 ? width : 0);
    }
    createCommonChildren("MapMerchantPanel", "", {.supportTexture = "panels/merchantTopSupport"});
    AlignUtil::centerTop(AlignUtil::stageRect(), support.get());
    createStall();
    createButtons(parts);
}

/// Puts the stall above the buttons. On a wide stage, the merchant's text stands beside the stall if there is enough
/// space.
void MapMerchantPanel::createStall()
{
    const bool isWide = Context::isLandscape();
    _stall = addChild(make<Container>());
    const LayoutParts parts(*_stall, "MapMerchantPanel");
    const Rect table = LayoutManager::askRectangle(parts.key("merchantTable"));
    const Ref<Clip> merchant =
        _stall->addChild(AssetsManager::current().createClipOrEmpty("MerchantPanelCat", "Merchant"));
    _parcels = _stall->addChild(make<Container>()); // behind the table, where the torn paper of a parcel falls
    const Ref<NineSlice> stall = parts.frame("merchantTable", "panels/merchantTable", TABLE_STRETCHED_AREA);
    merchant->setPosition(stall->bounds().center().x, table.y);
    merchant->setScale(isWide ? 0.85 : 1); // small enough to show the whole merchant
    merchant->play();
    const Ref<TextField> words =
        parts.text("txtDescription", LangManager::current().getLang("map_merchant_panel_description"));
    for (int index = 1; index <= PARCEL_COUNT; ++index)
        createParcel(parts, index);

    const Rect place = stall->bounds();
    const double left = AlignUtil::STAGE_WIDTH / 2 - place.center().x;
    if (isWide) {
        constexpr double TEXT_MARGIN = 20, MIN_TEXT_WIDTH = 180;
        const double curtain = AssetsManager::current().getTexture("panels/merchantBorderBig")->width();
        _stall->setPosition(left, AlignUtil::STAGE_HEIGHT * 0.625);
        const double textWidth = place.x + left - curtain - 2 * TEXT_MARGIN;
        words->setPosition(curtain + TEXT_MARGIN - left, -300);
        words->setWidth(textWidth);
        words->setHeight(260);
        if (textWidth < MIN_TEXT_WIDTH) { // too narrow: the text stands above the parcels, and the merchant moves aside
            constexpr double MERCHANT_SHIFT_X = 170, MERCHANT_DISTANCE = 250, TEXT_HEIGHT = 140;
            merchant->setX(merchant->x() + MERCHANT_SHIFT_X);
            words->setY(AWNING_HEIGHT - _stall->y());
            words->setWidth(merchant->x() - MERCHANT_DISTANCE - words->x());
            words->setHeight(TEXT_HEIGHT);
        }
        return extendToStageBottom(*stall);
    }
    const double freeHeight = AlignUtil::STAGE_HEIGHT - AWNING_HEIGHT - FOOTER_HEIGHT,
                 below = 110;                     // from the table's edge to the end of its texts
    constexpr double MAX_EXTRA_TEXT_HEIGHT = 110; // the text gets higher by at most so much on a tall screen
    const double extraHeight = std::clamp((freeHeight - below + words->y()) / 3, 0.0, MAX_EXTRA_TEXT_HEIGHT);
    words->setY(words->y() - extraHeight);
    words->setHeight(words->height() + extraHeight);
    const double above = -words->y();
    const double scale = std::min(1.0, freeHeight / (above + below));
    _stall->setScale(scale);
    _stall->setPosition(AlignUtil::STAGE_WIDTH / 2 - place.center().x * scale,
                        AWNING_HEIGHT + above * scale + (freeHeight - (above + below) * scale) / 2);
    extendToStageBottom(*stall);
}

/// The front of the stall reaches down to the lower edge of the stage.
void MapMerchantPanel::extendToStageBottom(NineSlice& stall) const
{
    constexpr double SHADOW_HEIGHT = 24; // the stall's picture ends with a shadow of this height
    stall.setHeight((AlignUtil::STAGE_HEIGHT - _stall->y()) / _stall->scaleY() - stall.y() + SHADOW_HEIGHT);
}

/// Creates nothing if the event has no parcel with this index.
void MapMerchantPanel::createParcel(const LayoutParts& parts, int index)
{
    const MapMerchantModel& merchant = MapMerchantModel::current();
    const int level = merchant.getGiftLevel(index);
    if (level == 0)
        return;
    const bool isOpened = merchant.passedRewards() >= index;
    const std::string number = std::to_string(index),
                      text = isOpened ? "map_merchant_opened" : "map_merchant_panel_open_at";
    const Rect sign = LayoutManager::askRectangle(parts.key("txt" + number));
    for (const std::string& name : {std::string("giftBoxShadow"), "giftBox" + number}) {
        const Ref<Clip> clip = _parcels->addChild(AssetsManager::current().createClipOrEmpty(name, "Merchant"));
        clip->setScale(PARCEL_SCALE);
        clip->setPosition(sign.center().x, LayoutManager::askPoint(parts.key("merchantTable")).y);
        clip->jumpAndStop(isOpened ? clip->frameCount() : 1);
        if (!isOpened && Context::config()["MERCHANT_SHOW_REWARD_TOOLTIP"])
            DisplayUtil::addTouchAction(
                *clip, {.onPress = [this, own = clip.get(), index](Point) { showTooltip(*own, index); }});
    }
    parts.text("txt" + number, LangManager::current().getLang(text, level));
}

void MapMerchantPanel::createButtons(const LayoutParts& parts)
{
    const Point stage = AlignUtil::screenSize();
    const Ref<Button> gotIt = parts.button("gotItButton", "panels/playButton",
                                           LangManager::current().getLang("button_continue"), [this] { close(); });
    gotIt->addShadow();
    gotIt->setPosition((stage.x - gotIt->width()) / 2, stage.y - BOTTOM_MARGIN - gotIt->height());
    _timeLabel = parts.button("timeButton", "panels/merchantTimeBack", MapMerchantModel::current().getTimeLabel(), {});
    _timeLabel->setTouchable(false);
    _timeLabel->setPosition((stage.x - _timeLabel->width()) / 2, gotIt->y() - BUTTON_GAP - _timeLabel->height());
}

void MapMerchantPanel::updateTime()
{
    _timeLabel->setLabel(MapMerchantModel::current().getTimeLabel());
}

void MapMerchantPanel::showTooltip(DisplayObject& box, int index)
{
    const auto reward = MapMerchantModel::current().getReward(index);
    if (index == _toolTipParcelIndex || !reward)
        return;
    _toolTipParcelIndex = index;
    if (_toolTip)
        DisplayUtil::fade(*_toolTip, 0.1);
    _toolTip = _stall->addChild(make<MerchantToolTip>(*reward));
    const Rect place = box.bounds();
    _toolTip->setPosition(place.center().x - _toolTip->width() / 2, place.y - 90);
    tweenFrom(*_toolTip, ToolTip::TOOLTIP_FADE_TIME, {.alpha = 0}, Ease::linear);
    later(2, [this, tip = Weak<MerchantToolTip>(_toolTip.get())] {
        if (!tip)
            return;
        DisplayUtil::fade(*tip.get(), ToolTip::TOOLTIP_FADE_TIME);
        if (tip.get() == _toolTip.get())
            _toolTipParcelIndex = 0;
    });
}

void MapMerchantPanel::close(std::function<void()> onClose)
{
    if (std::exchange(_isClosed, true))
        return;
    MapMerchantModel& merchant = MapMerchantModel::current();
    const bool hasArrived = merchant.canStartEvent();
    merchant.setIntroWasShown();
    if (hasArrived)
        merchant.dropParcels();
    if (initObj.as<LevelInit>().levelNo > 0)
        dispatcher->send(OpenPanelEvent::LEVEL_START_PANEL,
                         {.initObj = {UserModel::current().maxCompletedLevel() + 1}});
    else
        dispatcher->send(MapEvent::MAP_STABLE, {.fromStartPanel = true});
    Panel::close(std::move(onClose));
}
