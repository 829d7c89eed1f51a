/*
 * Answers questions about the player, the sign-in, the network and the screen by asking the
 * objects that hold this state. Nothing is cached here, so two calls can give different results.
 */
#include "services/Context.h"

#include "app/Renderer.h"
#include "app/Window.h"
#include "display/Stage.h"
#include "managers/StorageManager.h"
#include "native/Reachability.h"
#include "native/SocialLogin.h"
#include "service/ServiceCaller.h"
#include "utils/AlignUtil.h"
#include "utils/DeviceUtil.h"

Stage& Context::stage()
{
    return Renderer::current().stage();
}

std::string Context::userId()
{
    return StorageManager::current().activeUser();
}

/// The social network may have renewed the token since the sign-in.
std::string Context::token()
{
    // The token of `ServiceCaller` only decides whether the player counts as signed in. If it is
    // empty, one that the network still holds is ignored.
    if (ServiceCaller::current().token().empty())
        return "";
    const SocialLogin& network = SocialLogin::current();
    if (const auto access = network.accessToken())
        return access->text;
    const auto limited = network.authenticationToken();
    return limited ? limited->text : "";
}

bool Context::isUnidentified()
{
    return userId() == StorageManager::UNIDENTIFIED_ACCOUNT;
}

bool Context::isRegisteredGuest()
{
    return userId().find(ServiceCaller::REGISTERED_GUEST_PREFIX) != std::string::npos;
}

bool Context::isOnline()
{
    const Reachability& network = Reachability::current();
    // Where reachability can't be determined, the device counts as online, so `isFBConnected` then
    // depends on the token alone.
    return !network.isSupported() || network.isReachable();
}

bool Context::isFBConnected()
{
    return isOnline() && !token().empty();
}

bool Context::isLandscape()
{
    return AlignUtil::isLandscape();
}

bool Context::isPhone()
{
    const Window& window = Window::current();
    return DeviceUtil::getMobileDeviceType(window.fullScreenWidth(), window.fullScreenHeight()) == DeviceUtil::PHONE;
}
