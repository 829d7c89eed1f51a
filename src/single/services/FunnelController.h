/*
 * Holds the names of the steps and the record of those already sent. A caller takes a constant,
 * completes it with its numbers and passes the resulting text to `funnel`, which compares it with
 * the record and applies the configured verbosity. The names are more than labels: at verbosity 1
 * a step passes only if its text contains certain parts, so renaming a constant can change whether
 * it is sent. Upper and lower case count in both comparisons. The groups below differ in how many
 * of their steps pass that filter.
 */
#pragma once

#include "base/Static.h"

#include <set>
#include <string>

/// Reports how far new players get ("funnel"). Each step is sent once after each start of the game. `FUNNEL_VERBOSITY`
/// in the configuration limits which steps are sent. In a step's name, "%0" stands for the number of the level or house
/// and "%1" for the stage; the caller fills them in. Some names are followed by a further number, which the caller
/// appends.
struct FunnelController {
    /// Returns false if the step was sent before.
    static bool funnel(const std::string& event);
    // Compares the whole completed text, so "level4Won" and "level5Won" are separate steps. A step
    // that the verbosity held back is not in the record, so this returns false for it even after
    // `funnel` was called.
    static bool hasSentFunnel(const std::string& event) { return funnelEventsSent->contains(event); }

    // The names of this first group have no placeholders and can be passed as they are. At
    // verbosity 1 only "binProcessingEnd" and "progressBarComplete" of this group are sent; the
    // other loading steps need verbosity 2 or no setting at all.
    static constexpr const char* FUNNEL_INIT = "funnelInit";
    static constexpr const char* FUNNEL_INIT_SERVICE_START = "initServiceStart";
    static constexpr const char* FUNNEL_INIT_GAME_RECEIVED = "initGameReceived";
    static constexpr const char* FUNNEL_INIT_SERVICE_COMPLETE = "initServiceComplete";
    static constexpr const char* FUNNEL_LOADING_START = "loadingStart";
    static constexpr const char* FUNNEL_BIN_DL_START = "binDlStart";
    static constexpr const char* FUNNEL_BIN_DL_END = "binDlEnd";
    static constexpr const char* FUNNEL_LOADING_HALF = "loadingHalf";
    static constexpr const char* FUNNEL_LOADING_COMPLETE = "loadingComplete";
    static constexpr const char* FUNNEL_BIN_PROCESSING_START = "binProcessingStart";
    static constexpr const char* FUNNEL_BIN_PROCESSING_END = "binProcessingEnd";
    static constexpr const char* FUNNEL_INIT_PRE_LOADER = "initPreLoader";
    static constexpr const char* FUNNEL_START_PRE_LOADER = "startPreLoader";
    static constexpr const char* FUNNEL_START_CLOUD_ANIMATION = "startCloudAnimation";
    static constexpr const char* FUNNEL_END_CLOUD_ANIMATION = "endCloudAnimation";
    static constexpr const char* FUNNEL_SHOW_PROGRESS_BAR = "showProgressBar";
    static constexpr const char* FUNNEL_PROGRESS_BAR_HALF = "progressBarHalf";
    static constexpr const char* FUNNEL_PROGRESS_BAR_COMPLETE = "progressBarComplete";
    static constexpr const char* FUNNEL_CHANGED_TO_GAME_SCREEN = "changedToGameScreen";
    static constexpr const char* FUNNEL_CHANGED_TO_MAP_SCREEN = "changedToMapScreen";

    // At verbosity 1 the outcomes are sent, that is "continuedAsGuest", "loggedWithFB",
    // "mergedGuestToFB" and "loadedFBUserData". The two login clicks and "selectedLocale" are held
    // back.
    static constexpr const char* FUNNEL_CONTINUED_AS_GUEST = "continuedAsGuest";
    static constexpr const char* FUNNEL_FB_LOGIN_CLICK = "fb_login_click";
    static constexpr const char* FUNNEL_FB_LOGIN_FAILURE_CLICK = "fb_login_failure_click";
    static constexpr const char* FUNNEL_LOGGED_WITH_FB = "loggedWithFB";
    static constexpr const char* FUNNEL_MERGED_GUEST_TO_FB = "mergedGuestToFB";
    static constexpr const char* FUNNEL_LOADED_FB_USER_DATA = "loadedFBUserData";
    static constexpr const char* FUNNEL_SELECTED_LOCALE = "selectedLocale";

    // The 1 is a fixed part of this name, not a placeholder. The filter looks for "levelStarted",
    // so the step also passes at verbosity 1.
    static constexpr const char* FUNNEL_LEVEL_STARTED1 = "levelStarted1";
    // For level 12 the text is "startLevel12". It contains none of the filter's parts, while
    // "clickLevel12" does, so at verbosity 1 only the click is sent.
    static constexpr const char* FUNNEL_START_LEVEL = "startLevel";              // followed by the level's number
    static constexpr const char* FUNNEL_CLICK_LEVEL = "clickLevel";              // followed by the level's number
    static constexpr const char* FUNNEL_CLOSE_PANEL = "closePanel";              // followed by the level's number
    // The filter searches for a part of the text, so the appended number does not matter:
    // "chestPanelSelect12" still passes at verbosity 1.
    static constexpr const char* FUNNEL_CHEST_PANEL_SELECT = "chestPanelSelect"; // followed by the level's number
    static constexpr const char* FUNNEL_CHEST_PANEL_CLAIM = "chestPanelClaim";   // followed by the level's number
    // For level 7 this becomes "level7Won". The number splits the name, which is why the filter
    // looks for "level" and "Won" separately instead of for one part.
    static constexpr const char* FUNNEL_LEVEL_X_WON = "level%0Won";
    // The steps with "level%0" from here on contain "level" but not "Won", so they are sent only
    // at verbosity 2.
    static constexpr const char* FUNNEL_LEVEL_X_FLOWER_START = "level%0Flower_start";
    static constexpr const char* FUNNEL_LEVEL_X_FLOWER_END = "level%0Flower_end";
    static constexpr const char* FUNNEL_LEVEL_X_COMPLETE_ANIM_START = "level%0CompleteAnim_start";
    static constexpr const char* FUNNEL_LEVEL_X_COMPLETE_ANIM_END = "level%0CompleteAnim_end";
    // Not to be confused with the two chest steps above: "level7ChestPanel_start" has a capital C
    // and neither "Select" nor "Claim", so it does not pass at verbosity 1.
    static constexpr const char* FUNNEL_LEVEL_X_CHEST_PANEL_START = "level%0ChestPanel_start";
    static constexpr const char* FUNNEL_LEVEL_X_CHEST_PANEL_END = "level%0ChestPanel_end";
    static constexpr const char* FUNNEL_END_LEVEL_PANEL_X_START = "endLevelPanel%0_start";
    static constexpr const char* FUNNEL_END_LEVEL_PANEL_X_END = "endLevelPanel%0_end";
    // Ten taps in level 5 give "level5_clicks10". Each count makes a new text and thus a new step;
    // only the same count in the same level is dropped as a repeat.
    static constexpr const char* FUNNEL_LEVEL_X_CLICKS = "level%0_clicks"; // followed by the number of taps so far
    static constexpr const char* FUNNEL_LEVEL_X_MATCH = "level%0_match";   // followed by the number of matches so far
    static constexpr const char* FUNNEL_LEVEL_X_GOLD_MATCH = "level%0GoldMatch";
    // This pair and the level pairs below end in "_finish", whereas the ones above end in "_end".
    // The suffix is part of the text that is sent.
    static constexpr const char* FUNNEL_LEVEL_X_GOLD_ANIM_START = "level%0GoldAnim_start";
    static constexpr const char* FUNNEL_LEVEL_X_GOLD_ANIM_FINISH = "level%0GoldAnim_finish";
    static constexpr const char* FUNNEL_LEVEL_X_COLLECT_REMAINING_TILES_ANIM_START =
        "level%0CollectRemainingTilesAnim_start";
    static constexpr const char* FUNNEL_LEVEL_X_COLLECT_REMAINING_TILES_ANIM_FINISH =
        "level%0CollectRemainingTilesAnim_finish";
    static constexpr const char* FUNNEL_LEVEL_X_KEY_COIN_ANIM_START = "level%0KeyCoinAnim_start";
    static constexpr const char* FUNNEL_LEVEL_X_KEY_COIN_ANIM_FINISH = "level%0KeyCoinAnim_finish";
    // The number stands in the middle, as in "afterLevel7CoinsFlyAnim_start". The capital L means
    // that the filter would not find "level" here.
    static constexpr const char* FUNNEL_AFTER_LEVEL_X_COINS_FLY_ANIM_START = "afterLevel%0CoinsFlyAnim_start";
    static constexpr const char* FUNNEL_AFTER_LEVEL_X_COINS_FLY_ANIM_FINISH = "afterLevel%0CoinsFlyAnim_finish";
    static constexpr const char* FUNNEL_AFTER_LEVEL_X_ITEM_FLY_ANIM_START = "afterLevel%0ItemFlyAnim_start";
    static constexpr const char* FUNNEL_AFTER_LEVEL_X_ITEM_FLY_ANIM_FINISH = "afterLevel%0ItemFlyAnim_finish";

    // None of the house steps in this group passes at verbosity 1. Three matches in house 2 give
    // "poi2_match3", with the first number replacing "%0" and the second appended.
    static constexpr const char* FUNNEL_POI_X_CLICKS = "poi%0_clicks"; // followed by the number of taps so far
    static constexpr const char* FUNNEL_POI_X_MATCH = "poi%0_match";   // followed by the number of matches so far
    static constexpr const char* FUNNEL_POI_X_PLAY_CLICK = "poi%0_play_click";
    static constexpr const char* FUNNEL_POI_X_START = "poi%0_start";
    static constexpr const char* FUNNEL_POI_X_FINISH = "poi%0_finish";
    // Both placeholders must be filled: house 2 and stage 3 give "poi2_stage3_start". Without the
    // stage, the steps of all stages of a house would share one text, and only the first would be
    // sent.
    static constexpr const char* FUNNEL_POI_X_STAGE_Y_START = "poi%0_stage%1_start";
    static constexpr const char* FUNNEL_POI_X_STAGE_Y_FINISH = "poi%0_stage%1_finish";
    // "poi2WonPanel_start" contains "Won" but not "level", so unlike a won level it is held back
    // at verbosity 1.
    static constexpr const char* FUNNEL_POI_X_WON_PANEL_START = "poi%0WonPanel_start";
    static constexpr const char* FUNNEL_POI_X_WON_PANEL_END = "poi%0WonPanel_end";
    static constexpr const char* FUNNEL_POI_X_WON_PANEL_CLOSE = "poi%0WonPanel_close";
    // These two names begin with "POI" in capitals, unlike the others with a house number in
    // front, so a case-sensitive search for "poi" does not find them.
    static constexpr const char* FUNNEL_POI_X_COMPLETE_ANIM_START = "POI%0CompleteAnim_start";
    static constexpr const char* FUNNEL_POI_X_COMPLETE_ANIM_END = "POI%0CompleteAnim_end";
    static constexpr const char* FUNNEL_CLICK_POI = "clickPOI"; // followed by the house's number

    // Each name in this group contains "Tutorial", so all of them are sent at verbosity 1 too.
    // Their digits are fixed parts of the names; nothing is filled in or appended.
    static constexpr const char* FUNNEL_BOOSTER_INFINITY_TIME_TUTORIAL = "boosterInfinityTimeTutorial";
    static constexpr const char* FUNNEL_BOOSTER_INFINITY_TIME_TUTORIAL_CLICK = "boosterInfinityTimeTutorial_click";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_RESHUFFLE2_CLICK = "boosterTutorialReshuffle2_click";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_RESHUFFLE2_ANIM_START = "boosterTutorialReshuffle2_anim_start";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_RESHUFFLE2_ANIM_END = "boosterTutorialReshuffle2_anim_end";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_BOMB2_CLICK = "boosterTutorialBomb2_click";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_BOMB2_ANIM_START = "boosterTutorialBomb2_anim_start";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_BOMB2_ANIM_END = "boosterTutorialBomb2_anim_end";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_MAG_GLASS1_PLAY = "boosterTutorialMagGlass1_play";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_MAG_GLASS2_PLAY = "boosterTutorialMagGlass2_play";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_LAMP0_PLAY = "boosterTutorialLamp0_play";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_LAMP1_PLAY = "boosterTutorialLamp1_play";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_LAMP2_PLAY = "boosterTutorialLamp2_play";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_UNDO1_PLAY = "boosterTutorialUndo1_play";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_UNDO2_PLAY = "boosterTutorialUndo2_play";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_CLOCK1_PLAY = "boosterTutorialClock1_play";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_CLOCK2_PLAY = "boosterTutorialClock2_play";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_RESHUFFLE1_PLAY = "boosterTutorialReshuffle1_play";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_RESHUFFLE2_PLAY = "boosterTutorialReshuffle2_play";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_RESHUFFLE_BUTTON1_PLAY =
        "boosterTutorialReshuffleButton1_play";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_RESHUFFLE_BUTTON2_PLAY =
        "boosterTutorialReshuffleButton2_play";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_BOMB2_PLAY = "boosterTutorialBomb2_play";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_HAMMER = "boosterTutorialHammer";
    static constexpr const char* FUNNEL_BOOSTER_TUTORIAL_SUITS = "boosterTutorialSuits";

    // Contains neither "tutorial" nor "Tutorial", so it is held back at verbosity 1, unlike the
    // steps that follow it.
    static constexpr const char* FUNNEL_SIMPLE_CLICK_DELAY_CLICK = "simpleClickDelay_click";
    static constexpr const char* FUNNEL_CHEST_TUTORIAL_CLICK = "chestTutorial_click";
    static constexpr const char* FUNNEL_CHEST_TUTORIAL2_CLOSE_CLICKED = "chestTutorial2Close_clicked";
    static constexpr const char* FUNNEL_TUTORIAL1_1 = "tutorial1_1";
    static constexpr const char* FUNNEL_TUTORIAL1_2 = "tutorial1_2";
    static constexpr const char* FUNNEL_TUTORIAL_BAD_TILES_CLICK1 = "tutorial_bad_tiles_click1";
    static constexpr const char* FUNNEL_TUTORIAL_BAD_TILES_CLICK2 = "tutorial_bad_tiles_click2";
    static constexpr const char* FUNNEL_MAP_TUTORIAL_ESCAPE_PRISON_PLAY = "mapTutorial_escapePrison_play";
    static constexpr const char* FUNNEL_MAP_TUTORIAL1_2_PLAY = "mapTutorial1_2Play";
    static constexpr const char* FUNNEL_MAP_TUTORIAL2_1_PLAY = "mapTutorial2_1Play";
    static constexpr const char* FUNNEL_TUTORIAL_FLOWER = "tutorialFlower";
    static constexpr const char* FUNNEL_TUTORIAL_FLOWER_CLICK = "tutorialFlower_click";
    static constexpr const char* FUNNEL_CHEST_TUTORIAL2_OPEN = "chestTutorial2Open";
    static constexpr const char* FUNNEL_CHEST_TUTORIAL2_CLICK = "chestTutorial2Click";
    // This text is the beginning of "chestTutorial2Close_clicked", but the record compares whole
    // texts, so sending one does not block the other.
    static constexpr const char* FUNNEL_CHEST_TUTORIAL2_CLOSE = "chestTutorial2Close";
    static constexpr const char* FUNNEL_MAP_TUTORIAL3_1_PLAY = "mapTutorial3_1Play";
    static constexpr const char* FUNNEL_MAP_TUTORIAL3_1_PLAY_CLOSED = "mapTutorial3_1Play_closed";
    static constexpr const char* FUNNEL_TUTORIAL_POI12 = "tutorialPoi12";
    static constexpr const char* FUNNEL_TUTORIAL_POI13 = "tutorialPoi13";
    static constexpr const char* FUNNEL_TUTORIAL_POI2 = "tutorialPOI2";
    static constexpr const char* FUNNEL_TUTORIAL_POI2_START = "tutorialPOI2_start";
    static constexpr const char* FUNNEL_MAP_TUTORIAL_START_PASSED = "mapTutorial_start_passed";
    static constexpr const char* FUNNEL_MAP_TUTORIAL_READY_PASSED = "mapTutorial_ready_passed";
    static constexpr const char* FUNNEL_MAP_TUTORIAL_TASK_PASSED = "mapTutorial_task_passed";
    // The four gate steps lack the word "tutorial" and are sent only at verbosity 2, although
    // their neighbours pass at verbosity 1.
    static constexpr const char* FUNNEL_MAP_GATE_AFTER_POI1_START = "map_gate_after_POI1_start";
    static constexpr const char* FUNNEL_MAP_GATE_AFTER_POI1_CLICKED = "map_gate_after_POI1_clicked";
    static constexpr const char* FUNNEL_MAP_GATE_AFTER_POI2_START = "map_gate_after_POI2_start";
    static constexpr const char* FUNNEL_MAP_GATE_AFTER_POI2_CLICKED = "map_gate_after_POI2_clicked";
    // The 2 is fixed here, unlike the number in the "poi%0" names. "Tutorial" in the text lets the
    // step pass at verbosity 1.
    static constexpr const char* FUNNEL_POI2_TUTORIAL_TIME_PLAY = "poi2Tutorial_time_play";
    static constexpr const char* FUNNEL_TUTORIAL8_1 = "tutorial8_1";
    static constexpr const char* FUNNEL_TUTORIAL8_2 = "tutorial8_2";
    static constexpr const char* FUNNEL_TUTORIAL15_1 = "tutorial15_1";
    static constexpr const char* FUNNEL_TUTORIAL22_1 = "tutorial22_1";
    static constexpr const char* FUNNEL_TUTORIAL22_2 = "tutorial22_2";
    static constexpr const char* FUNNEL_TUTORIAL_SEASONS = "tutorial_seasons";
    static constexpr const char* FUNNEL_TUTORIAL_FLOWERS = "tutorial_flowers";

    // Nothing in this group matches the filter, so the story and gate panel steps need verbosity
    // 2. The 1 in each name is fixed.
    static constexpr const char* FUNNEL_STORY_SLIDE1 = "storySlide1";
    static constexpr const char* FUNNEL_CLOSE_STORY_SLIDE1 = "closeStorySlide1";
    static constexpr const char* FUNNEL_GATE1_PANEL_OPEN_START = "gate1_panel_open_start";
    static constexpr const char* FUNNEL_GATE1_PANEL_OPEN_END = "gate1_panel_open_end";
    static constexpr const char* FUNNEL_GATE1_PANEL_COMBINE_START = "gate1_panel_combine_start";
    static constexpr const char* FUNNEL_GATE1_PANEL_COMBINE_END = "gate1_panel_combine_end";
    static constexpr const char* FUNNEL_GATE1_PANEL_COMBINE_CLOSE = "gate1_panel_combine_close";
    static constexpr const char* FUNNEL_GATE1_STORY_START = "gate1_story_start";
    static constexpr const char* FUNNEL_GATE1_STORY_CLOSE = "gate1_story_close";

    // House 2 gives "after_poi2_char_move_start". The matching step ends in "_finished", a third
    // spelling beside "_end" and "_finish".
    static constexpr const char* FUNNEL_AFTER_POI_X_CHAR_MOVE_START = "after_poi%0_char_move_start";
    static constexpr const char* FUNNEL_AFTER_POI_X_CHAR_MOVE_FINISHED = "after_poi%0_char_move_finished";
    static constexpr const char* FUNNEL_AFTER_POI_X_CHAR_DIALOGUE_APPEAR = "after_poi%0_char_dialogue_appear";
    // Contains "level" but not "Won", so these two are held back at verbosity 1 like the house
    // steps above.
    static constexpr const char* FUNNEL_AFTER_LEVEL_X_CHAR_MOVE_START = "after_level%0_char_move_start";
    static constexpr const char* FUNNEL_AFTER_LEVEL_X_CHAR_MOVE_FINISHED = "after_level%0_char_move_finished";
    /// The house or level that was just won; the steps above contain its number. 0 for none.
    inline static Static<int> funnelPoiNo{0}, funnelLevelNo{0};

private:
    // The completed texts of the steps that were sent, numbers included. Only `funnel` adds to it,
    // right after sending, and nothing here removes an entry. Counted steps such as
    // "level5_clicks10" add one entry for each count.
    inline static Static<std::set<std::string>> funnelEventsSent;
};
