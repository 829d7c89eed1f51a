#pragma once

#include "display/Image.h"
#include "display/NineSlice.h"
#include "display/Quad.h"
#include "display/Shape.h"
#include "events/OpenPanelEvent.h"
#include "text/TextField.h"
#include "tween/Tween.h"
#include "ui/Button.h"
#include "ui/Panel.h"

struct TextStyle;

/// The story of a world. Each page has a picture and some lines, which appear as if they were being written. The story
/// opens at the newest page, and the player can turn back. After some pages the next one follows automatically.
class StoryMobilePanel : public Panel {
public:
    using Init = StoryInit;

    void createChildren() override;
    void onResize() override;
    void close(std::function<void()> onClose = {}) override;
    void dispose() override;

    /// The number of the visible page, counted through all worlds; 0 before the first page is visible.
    int currentStory() const { return _currentStory; }
    void setCurrentStory(int number);

private:
    StoryInit _init;
    int _lastStoryNo = 0; // the newest page that the player has reached
    int _firstPage = 0, _lastPage = 0;
    int _currentStory = 0;
    bool _isTextAnimated = false; // the text appears gradually, and the next page may follow automatically
    bool _isClosed = false;
    bool _isLoadingCurtainShown = false;
    int _tapsAfterTextShown = 0; // taps since the whole text is visible

    Ref<Quad> _background, _pageBackground;
    Ref<Image> _picture;
    Ref<Container> _paper; // beside the picture on a wide stage
    Ref<NineSlice> _frame; // around the page; only visible on a wide stage
    Ref<TextField> _text;
    Ref<Shape> _textMask;
    Ref<Button> _nextButton, _previousButton; // null in the player's first session
    Point _pictureRestPosition;               // where the picture is while no page is being turned
    Tween _textTween;
    DelayedCall _automaticPageTurn;
    DelayedCall _tapIgnoreTimer; // taps are ignored until it ends

    bool _isSwiping = false;           // a finger moves the picture
    bool _hasTouchHardlyMoved = false; // the touch has hardly moved so far
    bool _isPageSliding = false;
    Point _swipeStart;
    DelayedCall _pageSlideInDelay;

    void updatePageRange();
    void showLoading(bool isShown);
    void loadPictures();
    void onPicturesLoaded();
    void createPaper();
    void createButtons();
    void startStory();
    void startMusic();
    void updateLayout();
    void positionTextBesidePicture(const Rect& stage, const TextStyle& style);
    double positionTextBelowPicture(const Rect& stage, const TextStyle& style);
    void resizeText(double width, double height);
    void reportFunnelStep(const char* first, const char* gate) const;

    void startTextAnimation();
    void showFullText();
    void closeAfterDelay();
    void closeWhenLevelLoaded();

    void goToNextPage();
    void goToPreviousPage();
    void slideToPage(int toPage, double side);
    void slidePageIn(int page, double side);
    void onPageShown() { _isPageSliding = false; }
    void onTouch(const struct TouchEvent& event);
    void onSwipe(double distance);
    void slidePageBack();
    void onTap();

    void endMusic();
    void closeNow(std::function<void()> onClose);
};
