/*
 * Prepares what game views need outside the game. The constructor sets the shared layout values,
 * styles and English texts. Pictures follow once the sample is on the stage, and the content is
 * shown when they are loaded.
 */
#include "GameSample.h"

#include "codec/Json.h"
#include "display/ShadowFilter.h"
#include "files/Files.h"
#include "ui/Button.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"

GameSample::GameSample(std::vector<std::string> more) : _graphicsFiles(std::move(more))
{
    AlignUtil::STAGE_WIDTH = WIDTH;
    AlignUtil::STAGE_HEIGHT = HEIGHT;
    AlignUtil::ROUND_COORDINATES = true;
    PopUpManager::BACKGROUND_SCREEN_ALPHA = 0.55;
    AssetsManager::BASE_PATH = "";
    Button::DEFAULT_DROP_SHADOW = make<ShadowFilter>(2, 0.785, 0x241442, 0.5, 2);

    // A missing file or invalid JSON leads to an empty Value here, not to an error.
    const Value data =
        Json::read(Files::current().packagedFolder.read("assets/mobileData.json").value_or("")).value_or(Value());
    LayoutManager::LAYOUT_DATA = data["LAYOUT"];
    ToolTip::DEFAULT_STYLE = LayoutManager::askStyle("ToolTip.txtTip");
    texts.loadLangObjects(data["LOCALES"]);
    texts.setLocale("en");
    texts.chooseTapOrClickWord(true);
    listen(*this, DisplayEvent::ADDED_TO_STAGE, &GameSample::loadPictures);
}

void GameSample::loadPictures()
{
    addChild(stageRoot);
    std::vector<std::string> paths;
    // The common atlas is loaded along with the files that the sample asked for.
    _graphicsFiles.insert(_graphicsFiles.end(), {"common-0.png", "common-0.xml"});
    for (const std::string& file : _graphicsFiles)
        paths.push_back("/assets/graphics/mobile/" + file);
    assets.loadAssets(*this, paths, [this] { showContent(); });
}
