#include "view/panels/story/StoryMobilePanel.h"

#include "controller/LoadController.h"
#include "controller/SetupMap.h"
#include "events/MapEvent.h"
#include "events/ScreenEvent.h"
#include "events/StoryEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/ScreensManager.h"
#include "model/AssetsMap.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/ProfileModel.h"
#include "model/UserModel.h"
#include "model/WorldPlan.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "services/FunnelController.h"
#include "time/Timer.h"
#include "touch/ScrollContainer.h"
#include "touch/Touch.h"
#include "tween/Tweens.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

#include <algorithm>
#include <span>
#include <tuple>

namespace {

/// Example state for `./play --open`: a player who has reached this page.
void prepareExampleStory(int world, int page)
{
    LevelsModel::SELECTED_MAP = world;
    ProfileModel::current().setStory(LevelsModel::current().getStoryNo(world, page));
}

const EventsMap::Route<StoryMobilePanel> route{
    OpenPanelEvent::STORY_PANEL,
    {{"new", {}, [] { prepareExampleStory(1, 1); }, {}, 7},
     {"again", {.fromButton = true}, [] { prepareExampleStory(1, 3); }, {}, 3}}};

// Seconds. `DELAY_BETWEEN_PAGES` passes after one page has slid out and before the next slides in.
constexpr double PAGE_FADE_TIME = 0.3, PAGE_SLIDE_TIME = 0.2, DELAY_BETWEEN_PAGES = 0.02, TEXT_WRITING_TIME = 5;
constexpr double BACKGROUND_ALPHA = 115.0 / 255, MODAL_BACKGROUND_ALPHA = 0.95;
constexpr Color PAGE_BACKGROUND_COLOR = 0x2A1230; // visible only on an upright stage
constexpr double MIN_PAGE_TURN_SWIPE = 100;       // after a shorter swipe, the page slides back
constexpr double TEXT_BOTTOM_MARGIN = 14;
constexpr double PICTURE_TEXT_OVERLAP = 25; // how far the picture reaches into the empty margin of the text
constexpr double FRAME_WIDTH = 17;          // of the frame around the page, which is only shown on a wide stage
constexpr double MIN_PAPER_WIDTH = 530;     // of the paper for the text beside the picture
constexpr double MARGIN_FOR_ARROW = 98;     // between the text and the edge of the paper
constexpr Color PAPER_TOP_COLOR = 0xFFFBF0, PAPER_BOTTOM_COLOR = 0xFFEFD2;
// The picture is cropped if otherwise at most this part of its area would stay empty.
constexpr double MAX_CROPPED_PICTURE_SHARE = 0.03;
constexpr double TEXT_MASK_SLANT_WIDTH = 180; // width of the slanted edge that uncovers the text

/// Whether the text has enough room beside the picture. On an almost square stage it is below the picture, as in
/// portrait.
bool isTextBesidePicture()
{
    constexpr double MIN_STAGE_WIDTH_TO_HEIGHT_RATIO = 1.3;
    return AlignUtil::STAGE_WIDTH > MIN_STAGE_WIDTH_TO_HEIGHT_RATIO * AlignUtil::STAGE_HEIGHT;
}

std::string textKey()
{
    return (isTextBesidePicture() ? LayoutManager::keyForOrientation("StoryPanel") : "StoryPanel_Portrait") +
           ".txtStory";
}

/// When the player reaches the last page but one of a world, the last page follows automatically. After page 37, the
/// last one of world 6, the first page of world 7 follows in the same way.
constexpr int PAGE_TREATED_AS_LAST_BUT_ONE = 37;
bool isLastButOnePage(int page)
{
    return page == PAGE_TREATED_AS_LAST_BUT_ONE ||
           std::ranges::any_of(WorldPlan::ALL_WORLDS,
                               [page](const auto& world) { return page == world.lastStoryPage - 1; });
}

} // namespace

void StoryMobilePanel::createChildren()
{
    offsets = Point();
    centerOnScreen = false;
    _init = initObj.as<StoryInit>();
    updatePageRange();
    showLoading(true);
    if (_isLoadingCurtainShown)
        sounds.emplace(); // no sounds, since the curtain hides the panel while it opens
    later(_isLoadingCurtainShown ? ScreensManager::CHANGE_SCREEN_DELAY / 2 : 0, &StoryMobilePanel::loadPictures);
}

void StoryMobilePanel::updatePageRange()
{
    _lastStoryNo = std::max(_init.newPage, ProfileModel::current().storyNo());
    std::tie(_firstPage, _lastPage) = LevelsModel::current().getStoryRange(_lastStoryNo, LevelsModel::SELECTED_MAP);
    if (_lastStoryNo == _lastPage && isLastButOnePage(_lastStoryNo))
        ++_lastPage;
}

/// Closes the loading curtain, or opens it. Does nothing in the first run, for which the pictures are loaded already.
void StoryMobilePanel::showLoading(bool isShown)
{
    if (isShown && SetupMap::FIRST_RUN)
        return;
    if (std::exchange(_isLoadingCurtainShown, isShown) != isShown)
        dispatcher->send(isShown ? ScreenEvent::FORCED_LOADING_SHOW : ScreenEvent::FORCED_LOADING_HIDE);
}

void StoryMobilePanel::loadPictures()
{
    AssetsManager::current().loadAssets(*this, AssetsMap::getStoryAssets(_firstPage, _lastPage),
                                        [this] { onPicturesLoaded(); });
}

void StoryMobilePanel::onPicturesLoaded()
{
    _background = addChildAt(make<Quad>(1, 1, 0), 0);
    _background->setAlpha(BACKGROUND_ALPHA);
    listen(*_background, TouchEvent::TOUCH, &StoryMobilePanel::onTouch);
    _pageBackground = addChildAt(make<Quad>(1, 1), 1);
    _pageBackground->setTouchable(false);
    createPaper();
    _text = addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle(textKey())));
    _text->name = "txtStory";
    createButtons();
    startStory();
    later(0.1, [this] {
        announceContentReady();
        ProfileModel::current().setStory(_lastStoryNo);
        PopUpManager::current().setBackgroundScreenAlpha(MODAL_BACKGROUND_ALPHA);
    });
    later(0.3, &StoryMobilePanel::showLoading, false);
}

/// Creates what is only visible on a wide stage: the paper for the text and the frame around paper and picture.
void StoryMobilePanel::createPaper()
{
    _paper = addChild(make<Container>());
    _paper->setTouchable(false);
    const LayoutParts parts(*_paper, "StoryPanel");
    parts.add("sheet", make<Quad>(1, 1))
        ->setColors({PAPER_TOP_COLOR, PAPER_TOP_COLOR, PAPER_BOTTOM_COLOR, PAPER_BOTTOM_COLOR});
    for (const char* name : {"ground", "edge", "tiles"})
        parts.image(name, std::string("storyPage/") + name);
    for (const char* name : {"lantern1", "lantern2", "lantern3"})
        parts.image(name, "storyPage/lantern");
    _frame = addChild(make<NineSlice>(AssetsManager::current().getTexture("storyPage/frame")));
    _frame->setTouchable(false);
}

void StoryMobilePanel::createButtons()
{
    const AssetsManager& assets = AssetsManager::current();
    if (!SetupMap::FIRST_RUN) {
        const Ref<Texture> arrow = assets.getTexture("scrollButton");
        _nextButton = addChild(Button::createButton(arrow, [this] { goToNextPage(); }));
        _previousButton = addChild(Button::createButton(arrow, [this] { goToPreviousPage(); }));
        LayoutManager::apply(_nextButton.get(), "StoryPanel.nextButton");
        LayoutManager::apply(_previousButton.get(), "StoryPanel.previousButton");
        _nextButton->name = "nextButton";
        _previousButton->name = "previousButton";
    }
    closeButton = addChild(Button::createButton(assets.getTexture("panels/closeButton"), [this] { close(); }));
    closeButton->name = "closeButton";
}

void StoryMobilePanel::startStory()
{
    reportFunnelStep(FunnelController::FUNNEL_STORY_SLIDE1, FunnelController::FUNNEL_GATE1_STORY_START);
    if (_isLoadingCurtainShown)
        listen(*dispatcher, ScreenEvent::LOADING_HIDED, &StoryMobilePanel::startMusic);
    else
        startMusic();
    dispatcher->send(StoryEvent::START_STORY);
    _isTextAnimated = !_init.fromButton;
    const bool isReadAgain = !_init.callBack && UserModel::current().isMapFinished(LevelsModel::SELECTED_MAP);
    setCurrentStory(isReadAgain ? _firstPage : _lastStoryNo);
}

/// Called when the loading curtain no longer hides the story.
void StoryMobilePanel::startMusic()
{
    unlisten(*dispatcher, ScreenEvent::LOADING_HIDED, &StoryMobilePanel::startMusic);
    if (!_isClosed)
        GameModel::current().setStoryStarted(true);
}

void StoryMobilePanel::reportFunnelStep(const char* first, const char* gate) const
{
    if (_lastStoryNo == 1 || _lastStoryNo == 2)
        FunnelController::funnel(_lastStoryNo == 1 ? first : gate);
}

/// If its picture could not be loaded, a page only shows its text.
void StoryMobilePanel::setCurrentStory(int number)
{
    if (number == 0)
        return;
    _currentStory = number;
    _tapsAfterTextShown = 0;
    _textTween.stop();
    _text->setMask(nullptr);
    _text->setAlpha(1);
    if (_picture)
        _picture->dispose();
    const std::string name = "story" + std::to_string(number);
    const AssetsManager& assets = AssetsManager::current();
    _picture = addChildAt(make<Image>(assets.hasTexture(name) ? assets.getTexture(name) : nullptr), 2);
    _picture->name = "picture";
    _picture->setTouchable(false);
    _text->setText(LangManager::current().getLang("story" + LevelsModel::current().getStoryInfo(number)));
    for (DisplayObject* part : std::initializer_list<DisplayObject*>{_picture.get(), _text.get()})
        tweenFrom(*part, PAGE_FADE_TIME, {.alpha = 0});
    updateLayout();
    if (_isTextAnimated)
        startTextAnimation();
}

void StoryMobilePanel::updateLayout()
{
    if (!_picture)
        return;
    const Rect stage = AlignUtil::stageRect();
    for (const Ref<Quad>& sheet : {_background, _pageBackground}) {
        sheet->setWidth(stage.width);
        sheet->setHeight(stage.height);
    }
    const bool isWide = isTextBesidePicture();
    _paper->setVisible(isWide);
    _frame->setVisible(isWide);
    _pageBackground->setColor(isWide ? PAPER_BOTTOM_COLOR : PAGE_BACKGROUND_COLOR);
    const TextStyle style = LayoutManager::askStyle(textKey());
    _text->setColor(style.color);
    _text->setSize(style.size);
    const double height = isWide ? stage.height : positionTextBelowPicture(stage, style);
    if (isWide)
        positionTextBesidePicture(stage, style);
    _pictureRestPosition = _picture->position();
    AlignUtil::rightTop(stage, closeButton.get(), {-5, 5});
    if (!_nextButton)
        return;
    const Rect area{0, 0, stage.width, height};
    AlignUtil::rightMiddle(area, _nextButton.get(), {-3, 0});
    AlignUtil::leftMiddle(area, _previousButton.get(), {3, 0});
    _nextButton->setVisible(_currentStory < _lastPage);
    _previousButton->setVisible(_currentStory > _firstPage);
}

/// The picture is as high as the frame. The paper covers the rest of the stage, and all of it if there is no picture.
void StoryMobilePanel::positionTextBesidePicture(const Rect& stage, const TextStyle& style)
{
    const Rect own = _picture->localBounds();
    const double height = stage.height - 2 * FRAME_WIDTH, right = stage.width - FRAME_WIDTH;
    const double pictureWidth =
        own.isEmpty() ? 0 : std::min(height * own.width / own.height, right - FRAME_WIDTH - MIN_PAPER_WIDTH);
    AlignUtil::fit(Rect{FRAME_WIDTH, FRAME_WIDTH, pictureWidth, height}, _picture.get(),
                   {.shrinkOnly = false, .invertFit = true});
    _frame->setWidth(stage.width);
    _frame->setHeight(stage.height);

    _paper->setPosition(FRAME_WIDTH + pictureWidth, FRAME_WIDTH);
    const double paperWidth = right - _paper->x();
    DisplayObject& sheet = *_paper->childByName("sheet");
    sheet.setWidth(paperWidth - sheet.x());
    sheet.setHeight(height);
    _paper->childByName("ground")->setWidth(paperWidth - sheet.x());
    AlignUtil::center(Rect{0, 0, paperWidth, height}, _paper->childByName("tiles"));
    // the last lantern keeps its distance from the right edge
    _paper->childByName("lantern3")
        ->setX(LayoutManager::askPoint("StoryPanel.lantern3").x + stage.width -
               LayoutManager::getDefaultLayoutSize().x);

    const double margin = _nextButton ? MARGIN_FOR_ARROW : style.x;
    resizeText(std::min<double>(style.width, paperWidth - 2 * margin), style.height);
    _text->setPosition(_paper->x() + (paperWidth - _text->width()) / 2, style.y);
}

/// Returns the height of the area for the picture.
double StoryMobilePanel::positionTextBelowPicture(const Rect& stage, const TextStyle& style)
{
    const Rect own = _picture->localBounds();
    resizeText(style.width, style.height);
    AlignUtil::centerBottom(stage, _text.get(), {0, -TEXT_BOTTOM_MARGIN});
    const double overlap = std::min(PICTURE_TEXT_OVERLAP, (_text->height() - _text->textBounds().height) / 2);
    const Rect area{0, 0, stage.width, _text->y() + overlap};
    const double shape = own.isEmpty() ? 0 : area.width * own.height / (area.height * own.width);
    AlignUtil::fit(area, _picture.get(),
                   {.shrinkOnly = false, .invertFit = std::abs(shape - 1) < MAX_CROPPED_PICTURE_SHARE});
    // The text is centered in the space below the picture.
    const double end = _picture->y() + own.bottom() * _picture->scaleY();
    _text->setY((end + stage.height - _text->height()) / 2);
    return area.height;
}

/// Also scales the mask of a text that is still appearing.
void StoryMobilePanel::resizeText(double width, double height)
{
    if (_text->mask()) {
        _textMask->setScaleX(_textMask->scaleX() * width / _text->width());
        _textMask->setScaleY(_textMask->scaleY() * height / _text->height());
    }
    _text->setWidth(width);
    _text->setHeight(height);
}

void StoryMobilePanel::onResize()
{
    if (!_picture)
        return;
    Tweens::current().stop(*_picture); // the tween leads to the old position
    _picture->setAlpha(1);
    _isPageSliding = _pageSlideInDelay.isPending();
    updateLayout();
}

/// A slanted edge runs over the text and uncovers it.
void StoryMobilePanel::startTextAnimation()
{
    const double width = _text->width(), height = _text->height();
    _textMask = make<Shape>();
    _textMask->addPolygon(
        {{0, 0}, {width + TEXT_MASK_SLANT_WIDTH, 0}, {width, height}, {-TEXT_MASK_SLANT_WIDTH, height}});
    _textMask->setX(-width - TEXT_MASK_SLANT_WIDTH);
    _text->setMask(_textMask);
    _textTween = tween(*_textMask, TEXT_WRITING_TIME, {.x = 0}, Ease::linear);
    _textTween.then(&StoryMobilePanel::showFullText);
}

/// After some pages the next one follows automatically, but only once: a player who turns back to such a page stays
/// there.
void StoryMobilePanel::showFullText()
{
    _automaticPageTurn.cancel();
    _textTween.stop();
    _tapsAfterTextShown = 0;
    _text->setMask(nullptr);
    const bool isNewest = _currentStory == ProfileModel::current().storyNo();
    if (_isTextAnimated && isNewest && _currentStory < _lastPage && isLastButOnePage(_currentStory)) {
        ProfileModel::current().setStory(_currentStory + 1);
        _automaticPageTurn =
            later(Context::config()["STORY_DELAY_NEW_STORY"].number(), &StoryMobilePanel::goToNextPage);
        return;
    }
    _isTextAnimated = false;
    if (ProfileModel::current().storyNo() == 1)
        closeAfterDelay();
}

/// After the first page of all, the story closes by itself as soon as the first level is loaded.
void StoryMobilePanel::closeAfterDelay()
{
    constexpr double DEFAULT_CLOSE_DELAY = 10;
    const double seconds = Context::config()["STORY1_AUTO_CLOSE_AFTER_X_SECONDS"].number();
    cancelLater(&StoryMobilePanel::closeWhenLevelLoaded);
    later(seconds == 0 ? DEFAULT_CLOSE_DELAY : seconds, &StoryMobilePanel::closeWhenLevelLoaded);
}

void StoryMobilePanel::closeWhenLevelLoaded()
{
    if (LoadController::FIRST_LEVEL_ASSETS_LOADED)
        return close();
    listen(*dispatcher, ScreenEvent::FIRST_LEVEL_ASSETS_LOADED, &StoryMobilePanel::closeWhenLevelLoaded);
}

void StoryMobilePanel::goToNextPage()
{
    if (_currentStory < _lastPage && !_isPageSliding)
        slideToPage(_currentStory + 1, 1);
}

void StoryMobilePanel::goToPreviousPage()
{
    if (_currentStory > _firstPage && !_isPageSliding)
        slideToPage(_currentStory - 1, -1);
}

/// `side` is 1 if the new page comes from the right, and -1 if it comes from the left.
void StoryMobilePanel::slideToPage(int toPage, double side)
{
    _isPageSliding = true;
    _automaticPageTurn.cancel();
    const double width = _picture->width();
    tween(*_picture, PAGE_SLIDE_TIME, {.x = side > 0 ? -width : AlignUtil::STAGE_WIDTH + width});
    tween(*_text, PAGE_SLIDE_TIME / 2, {.alpha = 0}); // faster than the picture, which is hardly visible by then
    _pageSlideInDelay = later(PAGE_SLIDE_TIME + DELAY_BETWEEN_PAGES, &StoryMobilePanel::slidePageIn, toPage, side);
}

void StoryMobilePanel::slidePageIn(int page, double side)
{
    setCurrentStory(page);
    const double width = _picture->width();
    _picture->setX(side > 0 ? AlignUtil::STAGE_WIDTH + width : -width);
    tween(*_picture, PAGE_SLIDE_TIME, {.x = _pictureRestPosition.x})
        .after(DELAY_BETWEEN_PAGES)
        .then(&StoryMobilePanel::onPageShown);
}

void StoryMobilePanel::onTouch(const TouchEvent& event)
{
    const Touch* touch = event.findTouch(*_background);
    if (!touch || _isPageSliding || _isClosed)
        return;
    if (touch->phase == Touch::Phase::BEGAN) {
        _isSwiping = _hasTouchHardlyMoved = Button::isPressable(*_background);
        _swipeStart = touch->position;
        return;
    }
    const Point way = touch->position - _swipeStart;
    _hasTouchHardlyMoved = _hasTouchHardlyMoved && way.length() < ScrollContainer::MIN_DRAG_DISTANCE;
    if (_isSwiping && touch->phase == Touch::Phase::MOVED) {
        onSwipe(std::trunc(way.x));
    } else if (touch->phase == Touch::Phase::ENDED && std::exchange(_isSwiping, false)) {
        slidePageBack();
        if (_hasTouchHardlyMoved)
            onTap();
    }
}

void StoryMobilePanel::onSwipe(double distance)
{
    _picture->setX(_pictureRestPosition.x + distance);
    if (std::abs(distance) <= MIN_PAGE_TURN_SWIPE)
        return;
    _isSwiping = false;
    const Ref<Button>& button = distance < 0 ? _nextButton : _previousButton;
    if (!button || !button->isVisible())
        slidePageBack();
    else if (distance < 0)
        goToNextPage();
    else
        goToPreviousPage();
}

void StoryMobilePanel::slidePageBack()
{
    tween(*_picture, PAGE_SLIDE_TIME, {.x = _pictureRestPosition.x});
}

/// A tap completes the text, or shows a page that would follow automatically. Several taps on a complete text close the
/// story.
void StoryMobilePanel::onTap()
{
    // A second tap within this time may come from a player who hasn't read the text.
    constexpr double MIN_READING_TIME = 1;
    if (_tapIgnoreTimer.isPending())
        return;
    if (_textTween.isUnfinished()) {
        showFullText();
        _tapIgnoreTimer = later(MIN_READING_TIME, [] {});
    } else if (_automaticPageTurn.isPending())
        goToNextPage();
    else if (++_tapsAfterTextShown == Context::config()["STORY_CLICK_TO_CLOSE"].integer())
        close();
}

void StoryMobilePanel::close(std::function<void()> onClose)
{
    constexpr double CURTAIN_CLOSING_TIME = 0.5;
    if (std::exchange(_isClosed, true))
        return;
    if (SetupMap::FIRST_RUN)
        return closeNow(std::move(onClose));
    showLoading(true);
    later(CURTAIN_CLOSING_TIME, [this, onClose] {
        closeNow(onClose);
        showLoading(false);
    });
}

void StoryMobilePanel::closeNow(std::function<void()> onClose)
{
    endMusic();
    dispatcher->send(StoryEvent::END_STORY);
    if (const auto callBack = std::exchange(_init.callBack, {}))
        callBack();
    reportFunnelStep(FunnelController::FUNNEL_CLOSE_STORY_SLIDE1, FunnelController::FUNNEL_GATE1_STORY_CLOSE);
    Panel::close(std::move(onClose));
    dispatcher->send(MapEvent::MAP_STABLE);
}

/// Ends the story's music. The music of the map follows, except in the first run, after which the first level begins.
void StoryMobilePanel::endMusic()
{
    GameModel& game = GameModel::current();
    if (game.storyStarted() && game.gameStarted())
        game.setStoryStarted(false);
    else if (game.storyStarted() && !SetupMap::FIRST_RUN)
        game.setMapStarted(true);
}

/// If something else has removed the panel, the curtain has to open and the callback has to be called nevertheless.
void StoryMobilePanel::dispose()
{
    if (isDisposed())
        return;
    showLoading(false);
    endMusic();
    const auto callBack = std::exchange(_init.callBack, {});
    Panel::dispose();
    AssetsManager::current().removeAssets(AssetsMap::getStoryAssets(_firstPage, _lastPage));
    if (callBack)
        callBack();
}
