#include "controller/AppleSignInManager.h"

#include "events/AppleSignInManagerEvent.h"
#include "managers/StorageManager.h"

AppleSignInManager::AppleSignInManager(EventSender& dispatcher)
    : _dispatcher(dispatcher), _appleUserId(StorageManager::current().appleSignIn()["user"].text())
{
}

void AppleSignInManager::startAppleAPI()
{
    DeviceSignIn& service = DeviceSignIn::current();
    if (!service.isSupported())
        return;
    listen(service, DeviceSignIn::Event::SIGNED_IN, &AppleSignInManager::onSignedIn);
    listen(service, DeviceSignIn::Event::FAILED, &AppleSignInManager::onSignInFailed);
}

void AppleSignInManager::loginUserApple()
{
    if (!DeviceSignIn::current().isSupported())
        return;
    if (isAppleAuthenticated())
        _dispatcher.send(AppleSignInManagerEvent::ON_APPLE_SIGN_IN_SUCCESS);
    else
        DeviceSignIn::current().signIn();
}

void AppleSignInManager::onSignedIn(const DeviceSignIn::Event& event)
{
    _appleUserId = event.user;
    StorageManager::current().setAppleSignIn(Value::record({{"user", _appleUserId}}));
    _dispatcher.send(AppleSignInManagerEvent::ON_APPLE_SIGN_IN_SUCCESS);
}

void AppleSignInManager::onSignInFailed()
{
    _appleUserId.clear();
    _dispatcher.send(AppleSignInManagerEvent::ON_APPLE_SIGN_IN_FAIL);
}
