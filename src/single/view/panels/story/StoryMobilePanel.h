#pragma once

#include "display/Image.h"
#include "display/Quad.h"
#include "display/Shape.h"
#include "events/OpenPanelEvent.h"
#include "text/TextField.h"
#include "tween/Tween.h"
#include "ui/Button.h"
#include "ui/Panel.h"

/// The story of a world, page by page: a picture, and a few lines that appear as if somebody wrote them. The player
/// comes in at the newest page and can turn back. Some pages lead on to the next one by themselves.
class StoryMobilePanel : public Panel {
public:
    using Init = StoryInit;

    void createChildren() override;
    void onResize() override;
    void close(std::function<void()> onClose = {}) override;
    void dispose() override;

    /// The number of the page, through all worlds; 0 before the first one shows.
    int currentStory() const { return _currentStory; }
    void setCurrentStory(int number);

private:
    StoryInit _init;
    int _lastStoryNo = 0; // that the player had reached
    int _firstPage = 0, _lastPage = 0;
    int _currentStory = 0;
    bool _playAnimation = false; // the text is written, and a page may lead on
    bool _isClosed = false;
    bool _isLoadingShown = false;
    int _clickCount = 0; // since the page is complete

    Ref<Quad> _background, _page;
    Ref<Image> _picture;
    Ref<TextField> _text;
    Ref<Shape> _textMask;
    Ref<Button> _nextButton, _previousButton; // none in the first run
    Point _place;                             // where the picture rests
    Tween _writing;
    DelayedCall _handOver;
    DelayedCall _glance; // until its end no tap leads on

    // Swipes.
    bool _isSwiping = false; // a finger holds the picture
    bool _isTap = false;     // and has hardly moved
    bool _isMoving = false;  // a page leaves or comes
    Point _swipeFrom;
    DelayedCall _turn; // the next page comes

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
    void swipe(double way);
    void slideBack();
    void tap();

    void endMusic();
    void finalClose(std::function<void()> onClose);
};
