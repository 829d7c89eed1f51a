#include "services/Context.h"

#include "app/Renderer.h"
#include "app/Window.h"
#include "display/Stage.h"
#include "managers/StorageManager.h"
#include "model/UserModel.h"
#include "native/Reachability.h"
#include "service/ServiceCaller.h"
#include "utils/AlignUtil.h"
#include "utils/DeviceUtil.h"

Stage& Context::stage()
{
    return Renderer::current().stage();
}

bool Context::isUnidentified()
{
    return UserModel::current().userId() == StorageManager::UNIDENTIFIED_ACCOUNT;
}

bool Context::isRegisteredGuest()
{
    return UserModel::current().userId().find(ServiceCaller::REGISTERED_GUEST_PREFIX) != std::string::npos;
}

bool Context::isOnline()
{
    const Reachability& network = Reachability::current();
    return !network.isSupported() || network.isReachable();
}

bool Context::isFBConnected()
{
    return isOnline() && !UserModel::current().token().empty();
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
