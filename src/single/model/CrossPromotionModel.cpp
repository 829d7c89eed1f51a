/*
 * Loads a list of promoted games for the player, sorts it into slots and lets panels show one game
 * at a time. The account answer supplies the endpoint, readGames fills _gamesBySlot and announces
 * it, and then getPromoGame draws a game or getNextGame steps to a neighbour. Both go through
 * show, which remembers the choice in _currentGame. gotoPromoGame relies on that field, so it does
 * nothing until a game has been shown.
 */
#include "model/CrossPromotionModel.h"

#include "codec/Json.h"
#include "display/Image.h"
#include "events/CrossPromoEvent.h"
#include "events/OpenPanelEvent.h"
#include "managers/AssetsManager.h"
#include "managers/ScreensManager.h"
#include "model/UserModel.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/GameSettings.h"
#include "services/MapQueue.h"
#include "services/ScreensMap.h"
#include "services/StatsController.h"
#include "utils/DeviceUtil.h"
#include "utils/LayoutManager.h"
#include "utils/LogUtil.h"
#include "utils/MathUtil.h"
#include "utils/StringUtil.h"

#include <algorithm>
#include <cmath>

static const DataReaders::PlayerReader playerReader{DataReaders::ACCOUNT, [](const Value& answer) {
                                                        CrossPromotionModel::current().loadCrossPromoData(
                                                            answer["config"]["crossPromoEndpoint"].text());
                                                    }};

/// A promoted game. The fields have the names of the JSON document.
struct CrossPromotionModel::Game {
    std::string game_name;
    double weight = 0;
    bool force = false; // if any game of a slot has this, the slot shows only such games
    Value urls;         // the first entry is a list of pictures in several sizes
    std::string game_mob_ios_url, game_mob_android_url;

    static void fields(auto&& field)
    {
        field("game_name", &Game::game_name);
        field("weight", &Game::weight);
        field("force", &Game::force);
        field("urls", &Game::urls);
        field("game_mob_ios_url", &Game::game_mob_ios_url);
        field("game_mob_android_url", &Game::game_mob_android_url);
    }

    /// How likely the game is chosen at random, compared with the other games of its slot.
    double drawWeight() const { return weight > 0 ? std::trunc(std::min(weight, 1e6) * 100) : 0; }
    std::string bestPicture() const;
};

namespace {

bool isForThisDevice(const Value& picture)
{
    // A picture without a platform, or with the text "null", suits every device; otherwise the
    // names are compared.
    const std::string platform = picture["mobile_platform"].text();
    return platform.empty() || platform == "null" ||
           StringUtil::stringsAreEqual(platform, DeviceUtil::getPlatform(), false);
}

} // namespace

/// The address of the picture whose size is closest to the frame in the panel.
std::string CrossPromotionModel::Game::bestPicture() const
{
    // Also the limit for a match: a picture that differs by this much or more can't replace the
    // first one.
    constexpr int MAX_PICTURE_SIZE_DIFFERENCE = 10000;
    const Rect frame = LayoutManager::askRectangle("CrossPromotionPanel.picture");
    const Value pictures = urls[size_t{0}];
    // The first picture is the fallback if no entry below qualifies, for instance because none has
    // a readable resolution.
    std::string best = pictures[size_t{0}]["url"].text();
    double least = MAX_PICTURE_SIZE_DIFFERENCE;
    for (const Value& picture : pictures.items()) {
        const std::string address = picture["url"].text(), size = picture["resolution"].text();
        const size_t cross = size.find('x');
        // Skips entries without an address, without an "x" in the resolution, or meant for another
        // platform.
        if (address.empty() || cross == size.npos || !isForThisDevice(picture))
            continue;
        // The differences in width and height are added. For a frame of 300 by 200, "320x180"
        // gives 20 + 20 = 40 and beats "400x200" with 100.
        const double distance = std::trunc(std::abs(frame.width - Value(size.substr(0, cross)).number()) +
                                           std::abs(frame.height - Value(size.substr(cross + 1)).number()));
        // On a tie the earlier picture stays, because only a smaller distance counts.
        if (distance < least) {
            least = distance;
            best = address;
        }
    }
    return best;
}

void CrossPromotionModel::loadCrossPromoData(const std::string& endpoint)
{
    // An empty endpoint loads nothing, so the slots stay as they are.
    if (!endpoint.empty())
        AssetsManager::current().loadData(*this, endpoint + "/" + UserModel::current().userId(),
                                          [this](const std::string& document) { readGames(document); });
}

void CrossPromotionModel::readGames(const std::string& document)
{
    const std::optional<Value> games = Json::read(document);
    if (!games)
        return LogUtil::log("The list of other games can't be read");
    for (const char* slot : {OUT_OF_LIVES_SLOT, MORE_GAMES_SLOT, START_GAME_SLOT}) {
        // A slot that is missing from the document, or isn't a list, keeps the games it had.
        if (!(*games)[slot].isList())
            continue;
        Games all;
        for (const Value& game : (*games)[slot].items())
            all.push_back(std::make_shared<const Game>(fromValue<Game>(game)));
        // Of three games with one forced, only that one remains; with none forced, all three stay.
        if (std::ranges::any_of(all, &Game::force))
            std::erase_if(all, [](const auto& game) { return !game->force; });
        // Replaces the slot's former list. A game on display lives on, because _currentGame shares
        // its ownership.
        _gamesBySlot[slot] = std::move(all);
    }
    preloadPromoImages();
    _dispatcher.send(CrossPromoEvent::CROSS_PROMO_DATA_LOADED);
    // The panel is offered only if the player is on the map when the list arrives. The first
    // function tells whether it is still wanted, and the second sets the flag before opening it,
    // so a list that is read again doesn't bring it up a second time.
    if (!GameSettings::FIRST_RUN && ScreensManager::current().currentScreenName() == ScreensMap::MAP_SCREEN)
        MapQueue::current().showPanelWhenIdle([this] { return !_wasPanelShownOnMap && hasPromoGames(START_GAME_SLOT); },
                                              [this] {
                                                  _wasPanelShownOnMap = true;
                                                  _dispatcher.send(OpenPanelEvent::CROSS_PROMOTION_PANEL,
                                                                   {.initObj = {.slot = START_GAME_SLOT}});
                                              });
}

void CrossPromotionModel::preloadPromoImages()
{
    // Asks for the same picture that show will choose later, as both take it from bestPicture.
    for (const auto& [slot, games] : _gamesBySlot)
        for (const auto& game : games)
            AssetsManager::current().loadPhoto(*this, game->bestPicture());
}

const CrossPromotionModel::Games& CrossPromotionModel::gamesForSlot(const std::string& slot) const
{
    // The method returns a reference, so the empty list for an unknown slot has to outlive the
    // call.
    static const Games NO_GAMES;
    const auto games = _gamesBySlot.find(slot);
    return games == _gamesBySlot.end() ? NO_GAMES : games->second;
}

bool CrossPromotionModel::hasPromoGames(const std::string& slot, bool multiple) const
{
    // With multiple set, at least two games are needed, so that there is another one to step to.
    return gamesForSlot(slot).size() > (multiple ? 1 : 0);
}

std::string CrossPromotionModel::getPromoGame(const std::string& slot, Image& picture)
{
    const Games& games = gamesForSlot(slot);
    if (games.empty())
        return "";
    std::vector<double> places;
    // Weights are scaled by 100 and cut to whole numbers: 0.255 becomes 25, and 0.004 becomes 0.
    // Negative weights count as 0, and those above a million as a million.
    for (const auto& game : games)
        places.push_back(game->drawWeight());
    // If no game has a usable weight, each gets 1, so that all are equally likely.
    if (MathUtil::sum(places) == 0)
        places.assign(games.size(), 1);
    return show(games[MathUtil::chanceQuantityFrom(places)], picture);
}

std::string CrossPromotionModel::getNextGame(const std::string& slot, Image& picture, int direction)
{
    const Games& games = gamesForSlot(slot);
    if (games.empty())
        return "";
    const auto count = static_cast<int>(games.size());
    // Games are compared by pointer. The place equals count if nothing was shown yet, or if the
    // current game belongs to another slot or to a list that has been replaced.
    const auto place = static_cast<int>(std::ranges::find(games, _currentGame) - games.begin());
    // An unknown place starts at the first game going forward and at the last going back.
    const int next = direction > 0 ? (place == count ? 0 : place + 1) : (place == count ? count - 1 : place - 1);
    // Adding count before the remainder wraps both ends. With three games, forward from place 2
    // gives 3 and so 0, and back from place 0 gives -1 and so 2.
    return show(games[static_cast<size_t>((next + count) % count)], picture);
}

/// Shows the game's picture once it is loaded, unless another game was chosen meanwhile.
std::string CrossPromotionModel::show(std::shared_ptr<const Game> game, Image& picture)
{
    // Set before loading, because the callback compares its own game with this field to drop a
    // picture that comes too late.
    _currentGame = game;
    AssetsManager::current().loadPhoto(picture, game->bestPicture(), nullptr,
                                       [this, game, frame = Weak(&picture)](const Ref<Texture>& texture) {
                                           // The weak reference covers the case that the image is
                                           // gone by the time the texture arrives.
                                           if (frame && game == _currentGame)
                                               frame->setTextureKeepingSize(texture);
                                       });
    return game->game_name;
}

void CrossPromotionModel::gotoPromoGame(const std::string& slot) const
{
    if (!_currentGame)
        return;
    // The statistic is recorded before the game's address is opened.
    StatsController::xPromoStat(_currentGame->game_name, slot);
    CallsMap::gotoURL(DeviceUtil::getPlatform() == DeviceUtil::IOS_SYSTEM ? _currentGame->game_mob_ios_url
                                                                          : _currentGame->game_mob_android_url);
}
