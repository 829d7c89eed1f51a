/*
 * Bundles the simulated services in one struct, so that creating or destroying `NativeServices`
 * creates or destroys them together.
 */
#include "native/NativeServices.h"

#include "native/standins/StandInAds.h"
#include "native/standins/StandInAppRating.h"
#include "native/standins/StandInBilling.h"
#include "native/standins/StandInBrowser.h"
#include "native/standins/StandInConsent.h"
#include "native/standins/StandInDeviceInfo.h"
#include "native/standins/StandInDeviceSettings.h"
#include "native/standins/StandInDeviceSignIn.h"
#include "native/standins/StandInNotifications.h"
#include "native/standins/StandInReachability.h"
#include "native/standins/StandInSocialLogin.h"

/// A version of the game for a real device has to replace these simulated services.
struct NativeServices::All {
    // Members are constructed in this order and destroyed in reverse, so the commands exist before
    // the services and outlive them. Keep this one first.
    DebugCommands debugCommands;
    StandInReachability reachability;
    StandInDeviceInfo deviceInfo;
    StandInDeviceSettings deviceSettings;
    StandInBrowser browser;
    StandInLocalNotifications localNotifications;
    StandInPushNotifications pushNotifications;
    StandInAppRating appRating;
    StandInBilling billing;
    StandInAds ads;
    StandInConsent consent;
    StandInSocialLogin socialLogin;
    StandInDeviceSignIn deviceSignIn;
};

NativeServices::NativeServices() : _services(std::make_unique<All>()) {}
// Defined here because `unique_ptr` needs the complete type `All` to delete it, and the header
// only declares it.
NativeServices::~NativeServices() = default;
