#pragma once

#include "display/Image.h"
#include "display/Quad.h"
#include "display/Shape.h"
#include "events/OpenPanelEvent.h"
#include "text/TextField.h"
#include "tween/Tween.h"
#include "ui/Button.h"
#include "ui/Panel.h"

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
    bool _playAnimation = false; // the text appears gradually, and the next page may follow automatically
    bool _isClosed = false;
    bool _isLoadingShown = false;
    int _clickCount = 0; // taps since the text is complete

    Ref<Quad> _background, _page;
    Ref<Image> _picture;
    Ref<TextField> _text;
    Ref<Shape> _textMask;
    Ref<Button> _nextButton, _previousButton; // null in the first run
    Point _place;                             // of the picture, while no page is being turned
    Tween _writing;
    DelayedCall _handOver;
    DelayedCall _glance; // taps are ignored until it ends

    // ---- swipes
    bool _isSwiping = false; // a finger moves the picture
    bool _isTap = false;     // the touch has hardly moved so far
    bool _isMoving = false;  // a page is sliding out or in
    Point _swipeFrom;
    DelayedCall _turn; // until the next page slides in

    void readPages();
    void showLoading(bool isShown);
    void loadPictures();
    void onLoaded();
    void createButtons();
    void startStory();
    void startMusic();
    void layOut();
    double placePicture(const Rect& stage);
    void resizeText(double width, double height);
    void funnel(const char* first, const char* gate) const;

    void writeText();
    void completePage();
    void closeByItself();
    void checkFirstLevel();

    void goNext();
    void goPrevious();
    void slide(int toPage, double side);
    void bring(int page, double side);
    void rest() { _isMoving = false; }
    void onTouch(const struct TouchEvent& event);
    void swipe(double distance);
    void slideBack();
    void tap();

    void endMusic();
    void finalClose(std::function<void()> onClose);
};
