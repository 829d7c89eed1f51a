/*
 * Looks up launch settings and keeps the buyer flag equal in memory and in the player record.
 */
#include "services/GameSettings.h"

#include "app/Application.h"
#include "managers/StorageManager.h"

constexpr const char* BUYER_FIELD = "isBuyer"; // in the player record

std::string GameSettings::launchParameter(const std::string& name)
{
    const auto& settings = Application::current().launchParameters();
    const auto found = settings.find(name);
    return found == settings.end() ? "" : found->second;
}

void GameSettings::storeIsBuyer(bool isBuyer)
{
    IS_BUYER = isBuyer;
    StorageManager::current().getUserData().set(BUYER_FIELD, isBuyer);
}

void GameSettings::loadIsBuyer()
{
    // Overwrites the flag in memory, so the player record has to be in place before this call.
    IS_BUYER = static_cast<bool>(StorageManager::current().getUserData()[BUYER_FIELD]);
}
