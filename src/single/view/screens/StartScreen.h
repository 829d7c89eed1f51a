#pragma once

#include "controller/LoadController.h"
#include "text/TextField.h"
#include "ui/Button.h"
#include "ui/LinearProgress.h"
#include "ui/Screen.h"
#include "view/bars/SettingsBar.h"
#include "view/components/StartPicture.h"

/// The first screen. It shows the progress of loading, then buttons for playing as a guest and for signing in with the
/// social network or with Apple. Then it opens the first story or the map.
class StartScreen : public Screen, public LoadController::StartView {
public:
    static constexpr const char* LOADING_FONT = "Merge Pro Bold";

    StartScreen() { LoadController::current().setStartView(*this); }

    void show(const InitObject& init) override;
    void hide() override;
    std::vector<std::string> getRequiredAssets(const InitObject&) override;
    std::vector<std::string> getAssetsToUnload() override;
    void dispose() override;

    void updateProgress(double part) override;
    void showButtons() override;
    void setCurrentScreen() override;

private:
    bool _isFirstShow = true;
    bool _isLeaving = false;
    bool _showStartButton = true, _showFacebookButton = true, _showAppleButton = false;
    Ref<StartPicture> _picture;
    Ref<LinearProgress> _progress;
    Ref<TextField> _percentageText;
    Timer _dotsTimer; // animates dots behind the percentage
    Ref<Button> _startButton, _facebookButton, _appleButton;
    Ref<SettingsBar> _settingsBar;

    void createChildren();
    void showPercentage();
    void startDotsAnimation();
    void createButtons();
    void readOfferedLogins();
    void updateButtons();
    void fitPictureAboveButtons();
    void onPlayerLoaded();
    void updateLabels();
    void updateLayout();
    double positionButtonsAndGetTop();
    double buttonScale() const;

    void onGuestButton();
    void onFacebookButton();
    void onAppleButton();
    void onAppleSuccess();
    void onAppleFail();
    void enableButtons(bool areEnabled);
    void onLogout();

    void openLocalesPanel();
    void openStory(int world, bool leadsToLevel);
    /// Opens the map of a world; 0 stands for the world of the next level.
    void toMapScreen(int world = 0);
    void toGameScreen();
};
