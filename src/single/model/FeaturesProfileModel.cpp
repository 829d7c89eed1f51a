/*
 * Lays a player's profile over the game data and returns the result. loadData takes the profile
 * from the server's answer and stores it for later starts, or uses the stored one if there is no
 * answer; applyProfile then gives each part to the function for its table. Unknown tables and
 * unknown CONFIG keys are logged and not added.
 */
#include "model/FeaturesProfileModel.h"

#include "managers/StorageManager.h"
#include "utils/LogUtil.h"

#include <algorithm>

namespace {

void showError(std::string_view key)
{
    LogUtil::log("FeaturesProfileModel ERROR " + std::string(key));
}

Value shallowCopy(const Value& record)
{
    Value copy = Value::record();
    for (const auto [key, value] : record.members())
        copy.set(key, value);
    return copy;
}

void replaceConfig(const Value& config, const Value& changes)
{
    for (const auto [key, value] : changes.members())
        if (config.has(key))
            config.set(key, value);
        else
            showError(key);
}

void replaceTexts(const Value& locales, const Value& changes)
{
    for (const auto [id, texts] : changes.members())
        for (const Value& locale : locales.items())
            if (locale["id"] == id) {
                // Texts, unlike CONFIG keys, may be new: a key that the locale does not have yet
                // is added.
                for (const auto [key, text] : texts.members())
                    locale["keys"].set(key, text);
                break;
            }
}

void replaceTutorials(const Value& tutorials, const Value& changes)
{
    for (const Value& change : changes.items())
        for (size_t i = 0; i < tutorials.size(); ++i)
            if (tutorials[i]["id"] == change["id"])
                tutorials.set(i, change);
}

Value applyProfile(const Value& gameData, const Value& profile)
{
    if (!profile.isRecord())
        return gameData;
    const Value changed = shallowCopy(gameData);
    // The outer copy shares its tables with gameData. These three are changed in place below, so
    // they get copies of their own; other tables are replaced as a whole and need none.
    for (const char* key : {"CONFIG", "LOCALES", "TUTORIALS"})
        if (profile.has(key) && gameData.has(key))
            changed.set(key, gameData[key].copy());
    for (const auto [key, value] : profile.members())
        if (key == "CONFIG")
            replaceConfig(changed[key], value);
        else if (key == "LOCALES")
            replaceTexts(changed[key], value);
        else if (key == "TUTORIALS")
            replaceTutorials(changed[key], value);
        else if (gameData.has(key))
            changed.set(key, value);
        else
            showError(key);
    LogUtil::log("FeaturesProfileModel config have been updated with profile data");
    return changed;
}

} // namespace

Value FeaturesProfileModel::loadData(const Value& gameData, const Value& initData) const
{
    StorageManager& storage = StorageManager::current();
    if (!initData.isRecord())
        return applyProfile(gameData, storage.getUserData()["featuresProfile"]);
    const Value profile = initData["userData"]["features_profile"];
    // Stored under the user id of the answer and flushed at once, so that a later start without an
    // answer finds it.
    storage.getUserData(initData["userData"]["userId"].text()).set("featuresProfile", profile);
    storage.flushData();
    return applyProfile(gameData, profile);
}
