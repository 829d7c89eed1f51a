#pragma once

#include "codec/Amf3.h"
#include "codec/Json.h"
#include "files/Files.h"
#include "model/ItemsModel.h"
#include "single/GameTest.h"
#include "systems/lives/LifeCounter.h"

#include <map>
#include <string>

/// The lives that the player can spend now, including those that have grown back since the record was written.
inline int currentLives(const Value& record)
{
    const Value lives = record["lives"], time = lives["time"];
    const LifeCounter counted{.lives = lives["lives"].number(),
                              .slots = static_cast<int>(lives["lifeSlots"].integer()),
                              .unlimitedSeconds = lives["freeLives"].integer(),
                              .time = (time.isNone() ? record["server"]["livesTime"] : time).integer()};
    return static_cast<int>(counted.atTime(serverTime, Context::config()["FREE_LIFE_TIME"].number()).lives);
}

/// Lists the numbers of a player record as text, so that tests can compare the server's record with the device's. The
/// item "merchant_level" is left out, because the merchant can come at any time.
inline std::string summarize(const Value& record)
{
    const Value user = record["userData"], profile = record["profile"];
    std::map<std::string, std::string> all;
    const auto note = [&all](const std::string& what, const Value& value) {
        if (const std::string text = value.isList() ? Json::write(value) : value.text(); !text.empty() && text != "0")
            all[what] = text;
    };
    for (const char* name : {"coins", "cash", "points", "locale"})
        note(name, user[name]);
    for (const auto& [number, level] : UserVO(user).levels)
        if (level.hasResult)
            for (const auto& [what, count] : {std::pair{"highScores", level.highScore},
                                              {"levelStars", level.stars},
                                              {"realLevelWins", level.wins},
                                              {"realLevelFails", level.fails}})
                note("level " + std::to_string(number) + " " + what, count);
    for (const char* list : {"items", "helpers"}) {
        const Value entries = record[list];
        for (const Value& entry : entries.items())
            if (entry["amount"].integer() != 0 && entry["name"].text() != ItemsModel::MERCHANT_LEVEL) {
                note(entry["name"].text(), entry["amount"]);
                note(entry["name"].text() + " from", entry["info"]);
            }
    }
    note("lives", currentLives(record));
    note("story", profile["storyNo"]);
    note("trophies", profile["trophies"]);
    std::string text;
    for (const auto& [what, value] : all)
        text += what + ": " + value + "\n";
    return text;
}

/// Lists the same numbers from the device's file, which the next start reads.
inline std::string deviceSummary()
{
    const auto file = Amf3::read(Files::current().writableFolder.read(SetupMap::STORAGE_NAME).value_or(""));
    return file ? summarize((*file)["users"][GameRun::userId()]) : "no file";
}
