/*
 * Announces that the player has passed a friend, and swaps the two photos. Each avatar is a
 * container with a photo and a frame, so that both move and scale as one. `createAvatar` takes the
 * start, the middle and the destination from the layout; the two calls name each other's start as
 * destination, which makes the swap.
 */
#include "view/panels/friends/PassedFriendPanel.h"

#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "model/LevelsModel.h"
#include "services/EventsMap.h"
#include "utils/LayoutManager.h"
#include "view/components/FriendLayoutParts.h"

static const EventsMap::Route<PassedFriendPanel> route{
    OpenPanelEvent::PASSED_FRIEND_PANEL,
    {{.name = "",
      .initObj = {.friendName = "Jonas",
                  .level = 24,
                  .myPicturePath = "./assets/graphics/friends/kel.png",
                  .opponentPicturePath = "./assets/graphics/friends/tavi.png"},
      .screenshotDelay = 4}}};

namespace {

// Seconds until the two photos begin to change places, and seconds that each needs for half of the way.
constexpr double AVATAR_SWAP_DELAY = 1, AVATAR_SWAP_TIME = 0.8;

// Only `scaleX` is read, so the same scale is used for both directions.
DisplayValues displayValuesOf(const std::string& name)
{
    const Value place = LayoutManager::ask("PassedFriendPanel." + name);
    return {.x = place["x"].number(), .y = place["y"].number(), .scale = place["scaleX"].number()};
}

} // namespace

void PassedFriendPanel::createChildren()
{
    const auto init = initObj.as<PassedFriendInit>();
    const LangManager& texts = LangManager::current();
    createCommonChildren("PassedFriendPanel", texts.getLang("panel_info_passFriend_title"));
    const FriendLayoutParts parts(*this, "PassedFriendPanel");
    parts.image("holder", "panels/passedFriendHolder");
    parts.friendName("txtBody", init.friendName, [&](const std::string& shown) {
        return texts.getLang("panel_info_passFriend_body", shown, init.level);
    });
    parts.image("arrowD", "panels/passedFriendArrowD");
    parts.image("arrowT", "panels/passedFriendArrowT");
    createAvatar("opponent", "opponentPicture", init.opponentPicturePath, "myself");
    createAvatar("myself", "myPicture", init.myPicturePath, "opponent");
    parts.mascot("mascot", "panels/levelCompletedPicture", LevelsModel::current().getMap(init.level));
    parts.button("shareButton", "panels/shareButton", texts.getLang("button_continue"), [this] { close(); })
        ->addShadow();
    announceContentReady();
}

void PassedFriendPanel::createAvatar(const std::string& name, const std::string& pictureName,
                                     const std::string& photoAddress, const std::string& destination)
{
    const Value place = LayoutManager::ask("PassedFriendPanel." + name);
    const double scale = place["scaleX"].number();
    const Ref<Container> avatar = addChild(make<Container>());
    const Ref<Image> picture = FriendLayoutParts(*avatar, "PassedFriendPanel").photo(pictureName, photoAddress);
    // The layout gives the photo's place in the panel, but the photo sits inside the avatar, so
    // the avatar's place and scale are taken out again. With the avatar at x 100 and scale 0.5, a
    // photo at x 120 and scale 0.4 gets x 40 and scale 0.8. In the panel that is 100 + 40 * 0.5 =
    // 120 and 0.8 * 0.5 = 0.4 again. The avatar's scale must not be zero.
    picture->setPosition((picture->position() - Point{place["x"].number(), place["y"].number()}) * (1 / scale));
    picture->setScale(picture->scaleX() / scale);
    avatar->addChild(make<Image>(AssetsManager::current().getTexture("panels/passedFriendMyself")));
    LayoutManager::apply(avatar.get(), place);
    // Both avatars use the same times, so they arrive together, 1 + 2 * 0.8 = 2.6 seconds after
    // the start. Each has a middle point of its own.
    timeline()
        .add(tween(*avatar, AVATAR_SWAP_TIME, displayValuesOf(name + "Middle"), Ease::linear))
        .add(tween(*avatar, AVATAR_SWAP_TIME, displayValuesOf(destination), Ease::linear))
        .after(AVATAR_SWAP_DELAY);
}
