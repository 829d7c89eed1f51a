#pragma once

#include "../SimulatedPlayer.h"
#include "GameBase.h"
#include "GameServer.h"
#include "LevelPlayer.h"
#include "app/Application.h"

#include <filesystem>
#include <functional>
#include <string>

struct LevelVO;

/// Simulates a normal player in the real game, with its time limits, tasks and choice of difficulty. Each level is
/// played until all its chests are won, each house several times. The player accepts free offers, but buys nothing and
/// uses no boosters.
class Attempts {
public:
    explicit Attempts(const std::string& content);
    ~Attempts();

    /// Plays the levels and prints the results. Returns false if a level or a house gives too little time.
    bool play(const std::function<bool(const LevelVO&)>& isWanted);

private:
    struct Tally {
        int attempts = 0, byTime = 0, byMoves = 0;
        int series = 0, longestSeries = 0; // number of losses in a row

        int lost() const { return byTime + byMoves; }
        void add(const Tally& other);
        void add(const std::string& ending);
        void print(const std::string& what) const;
    };
    struct Place {
        int levelBefore, number;
        auto operator<=>(const Place&) const = default;
    };
    static constexpr int STUCK = 20; // the player gives up after so many losses in a row
    static constexpr int FIRST_TRIES = 5;
    // how many attempts at a level, or first attempts at a house, may be lost because time has run out
    static constexpr int MOST_BY_TIME = 1;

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
