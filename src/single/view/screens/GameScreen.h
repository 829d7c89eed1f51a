#pragma once

#include "display/Image.h"
#include "events/GameInit.h"
#include "model/vos/LevelVO.h"
#include "records/BubbleVO.h"
#include "touch/Touch.h"
#include "ui/Screen.h"
#include "utils/ActionsQueue.h"
#include "view/game/IGameScreen.h"

#include <memory>
#include <optional>

class Background;
class Board;
class ChestKeyBar;
class CurrentLevelBar;
class EglBar;
class FlowersTime;
class Game;
class HelpersBar;
class LevelTools;
class LiveOpsBar;
class PoiStages;
class ScoreBar;
class SettingsBar;
class StarsBar;
class TasksBar;
class TileClips;
class TimeLeftBar;
class UserBalanceBar;

/// The screen on which a level is played: the board, surrounded by bars for the score, the time, the boosters and so
/// on. All children are created again for each level.
class GameScreen : public Screen, public IGameScreen {
public:
    static constexpr bool ENABLE_CURRENT_LEVEL = true;

    GameScreen();
    ~GameScreen() override;

    void show(const InitObject& init) override;
    void hide() override;
    void dispose() override;
    std::vector<std::string> getRequiredAssets(const InitObject& init) override;
    std::vector<std::string> getAssetsToUnload() override;

    /// Whether the player can act: no animation covers the level, and it has neither just begun nor ended.
    bool isGameActive() const;
    /// Shows or removes the picture that hides the board while the game is paused.
    void setBlur(bool isOn);
    Game* getGame() const { return _game.get(); }
    /// Null between two levels or stages.
    Board* board() const;
    HelpersBar* helpersBar() const { return _helpersBar.get(); }
    DisplayObject* pauseButton() const;
    /// The game was paused by the player, or because he was away.
    bool isPaused() const { return static_cast<bool>(_blurredBoardImage); }

    /// Plays the guide's voice and the animation for a booster that was used. Works on the map, too.
    static void playHelperAnimation(const std::string& helper);

    // ---- areas for tutorials to highlight; empty if the level has no such view

    BubbleVO getTutorialBubblesForTimeLeft() const;
    BubbleVO getHelperAsTutorialBubble(const std::string& helper) const;
    BubbleVO getTaskAsTutorialBubble(const std::string& task) const;
    BubbleVO getFlowerAsTutorialBubble() const;
    void enableHelperTooltips(bool isEnabled, double seconds = 0);
    void pauseHelperHint();
    void restoreHelperHint();

    // ---- `IGameScreen`: what the board needs from the screen

    Container& playground() override { return *_playground; }
    /// Whether the player touches the area of the board. False before the screen is shown and after it was hidden.
    bool isOnPlayground(const Touch& touch) const { return _playground && touch.isOn(*_playground); }
    void scaleBoard(bool isUndo) override;
    void helperActivateSound(const std::string& helper) override { playHelperAnimation(helper); }
    bool showHelperHint(const std::string& helper) override;
    void hideHelperHint() override;
    int lampProgressNo() const override;
    Container* taskCounter() const override;
    std::array<Rect, 2> undoButtonTilesBounds() const override;

private:
    EventSender& _dispatcher;
    LevelVO _level;              // for a house, the level of its first stage
    std::string _backgroundName; // a live event can end during the level, so the name is not asked for again
    bool _isShown = false;
    ActionsQueue _levelStartQueue;
    int _tapsBesideTiles = 0; // taps beside the tiles since the board has started
    int64_t _lastTapBesideTilesTime = 0;

    std::unique_ptr<TileClips> _sharedTileClips;
    Ref<Container> _playground, _topBar;
    Ref<Image> _topBarBackground, _boostersBackground;
    Ref<Background> _background;
    Ref<Game> _game;
    Ref<StarsBar> _starsBar;
    Ref<ScoreBar> _scoreBar;
    Ref<ChestKeyBar> _chestKeyBar;
    Ref<CurrentLevelBar> _currentLevelBar;
    Ref<EglBar> _endlessLevelBar; // only in endless levels
    Ref<TasksBar> _tasksBar;
    Ref<TimeLeftBar> _timeLeftBar;
    Ref<LiveOpsBar> _liveOpsBar;
    Ref<HelpersBar> _helpersBar;
    Ref<UserBalanceBar> _userBalanceBar; // only while a booster has a price or coins fly to this bar
    bool _hasFlyingCoins = false;
    std::unique_ptr<PoiStages> _poiStages;
    Ref<FlowersTime> _flowersTime;
    bool _areBarsHiddenForFlowers = false; // most bars are hidden from the start of the flowers until the next attempt
    Ref<SettingsBar> _settingsBar;
    Ref<LevelTools> _levelTools;
    Ref<Image> _blurredBoardImage;
    bool _areAllBarsHidden = false; // all bars are outside the screen

    void createChildren();
    void createSettingsBar();
    void createEndlessLevelBar();
    void setupListeners();
    void removeChildrenOfLevel();
    void updateActiveBars();
    void openLevelGoalAlert();
    void startBoard();
    void preloadNextMusic() const;

    void onStartGame();
    void onBoardStart();
    void onBoardStop();
    void onChangeGameEnable();
    void onStartFlowersTime();
    void onEndFlowersTime();
    void onLoadingHided();
    void onTouch(const TouchEvent& event);
    void countTapBesideTiles();

    void onResize();
    void placeBarBackgrounds();
    void placeHelpersBar();
    void showUserBalance();
    void placeBar(DisplayObject* bar, const char* name) const;
    void hideBars(double seconds, bool withTopBars);
    void hideBarsForFlowers(double seconds);
    void restoreBars();
    void enableHelperTooltipsNow(bool areEnabled);
};
