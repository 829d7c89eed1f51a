#pragma once

#include "../Player.h"
#include "GameBase.h"
#include "GameServer.h"
#include "LevelPlayer.h"
#include "app/Application.h"

#include <filesystem>
#include <functional>
#include <string>

struct LevelVO;

/// Somebody lives through the levels in the real game, with its clock, its tasks and its choice of difficulty: one
/// after the other, each until all of its chests are won, and begins each house a few times. He takes what is free, and
/// buys and uses nothing.
class Attempts {
public:
    explicit Attempts(const std::string& content);
    ~Attempts();

    /// Prints how it went. False when a level or a house gives too little time.
    bool play(const std::function<bool(const LevelVO&)>& isWanted);

private:
    struct Tally {
        int attempts = 0, byTime = 0, byMoves = 0;
        int series = 0, longestSeries = 0; // of losses

        int lost() const { return byTime + byMoves; }
        void add(const Tally& other);
        void add(const std::string& ending);
        void print(const std::string& what) const;
    };
    struct Place {
        int levelBefore, number;
        auto operator<=>(const Place&) const = default;
    };
    static constexpr int STUCK = 20; // losses in a row after which nobody goes on
    static constexpr int FIRST_TRIES = 5;
    static constexpr int MOST_BY_TIME = 1; // of the attempts at a level, or of the first tries of a house

    const std::filesystem::path _folder;
    GameServer _server;
    Application _application;
    GameBase _game;
    LevelPlayer _hand{[this](double seconds) { _application.play(seconds); }};
    const Player& _mind = PLAYERS[1];

    Tally playLevel(int level);
    Tally playHouse(int house);
    static void rememberHouses(int before);
    std::string attempt(int level);
    void move();
    bool answerOffer();
    static bool isOver();
};
