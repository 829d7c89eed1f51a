/*
 * Takes the server's ad configuration once and then decides, for each reported occasion, which
 * networks may serve it. An occasion is matched to a trigger by name and parameter, then the
 * trigger's probability is drawn, and what remains is the overlap of the trigger's networks with
 * the allowed ones. The listener for occasions is added only when a configuration is accepted, so
 * until then TRIGGER_AD has no effect here.
 */
#include "model/AdsModel.h"

#include "events/AdEvent.h"
#include "services/DataReaders.h"
#include "time/Timer.h"
#include "utils/ArrayUtil.h"
#include "utils/LogUtil.h"
#include "utils/MathUtil.h"

static const DataReaders::PlayerReader playerReader{
    DataReaders::OFFERS, [](const Value& answer) { AdsModel::current().loadAdsConfig(answer["ads"]); }};

void AdsModel::loadAdsConfig(const Value& config)
{
    // The exchange sets the flag and returns its old value, so only the first call passes and the
    // listener below is added just once.
    if (!ENABLE_ADS || std::exchange(_isConfigLoaded, true))
        return;
    SHOW_ADS = static_cast<bool>(config["showAds"]);
    _networks = fromValue<std::vector<std::string>>(config["networks"]);
    _triggers = fromValue<std::vector<TriggerVO>>(config["triggers"]);
    listen(_dispatcher, AdEvent::TRIGGER_AD, &AdsModel::onTriggerAd);
}

const TriggerVO* AdsModel::findTrigger(const std::string& name, const Value& param) const
{
    const auto trigger = std::ranges::find_if(_triggers, [&](const TriggerVO& each) {
        const auto params = each.params.items();
        // Without a parameter the name alone decides; otherwise the trigger's own list must
        // contain the parameter.
        return each.name == name && (param.isNone() || std::ranges::find(params, param) != params.end());
    });
    // The pointer leads into _triggers, so it holds only while that list is unchanged.
    return trigger == _triggers.end() ? nullptr : &*trigger;
}

std::vector<std::string> AdsModel::availableNetworks(const TriggerVO& trigger) const
{
    // A trigger that names no networks accepts all the allowed ones.
    return trigger.networks.empty() ? _networks : ArrayUtil::intersect(trigger.networks, _networks);
}

std::vector<std::string> AdsModel::networksForEvent(const AdEvent& occasion) const
{
    const TriggerVO* trigger = SHOW_ADS ? findTrigger(occasion.trigger, occasion.param) : nullptr;
    // A probability of 0 means that the trigger is always due, not never; only a positive one is
    // drawn at random.
    const bool isDue = trigger && (!(trigger->probability > 0) || MathUtil::flipCoin(trigger->probability));
    return isDue ? availableNetworks(*trigger) : std::vector<std::string>();
}

/// This build contains no ad network.
bool AdsModel::canShowAdsFrom(const std::vector<std::string>&)
{
    return false;
}

void AdsModel::onTriggerAd(const AdEvent& occasion)
{
    if (const auto networks = networksForEvent(occasion); !networks.empty() && !canShowAdsFrom(networks))
        LogUtil::log("No network shows an advert for", occasion.trigger);
}

void AdsModel::tryAppLaunchTrigger()
{
    const TriggerVO* trigger = SHOW_ADS ? findTrigger(APP_LAUNCH_TRIGGER) : nullptr;
    if (!trigger)
        return;
    if (canShowAdsFrom(availableNetworks(*trigger)))
        _dispatcher.send(AdEvent::TRIGGER_AD, {.trigger = APP_LAUNCH_TRIGGER});
    else
        timer(1000ms, &AdsModel::tryAppLaunchTrigger);
}
