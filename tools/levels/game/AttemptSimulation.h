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
class AttemptSimulation {
public:
    explicit AttemptSimulation(const std::string& content);
    ~AttemptSimulation();

    /// Plays the levels and prints the results. Returns false if a level or a house gives too little time.
    bool play(const std::function<bool(const LevelVO&)>& isWanted);

private:
    struct Results {
        int attempts = 0, lostByTime = 0, lostByMoves = 0;
        int lossesInRow = 0, maxLossesInRow = 0; // the current series of losses, and the longest one

        int lostAttempts() const { return lostByTime + lostByMoves; }
        void add(const Results& other);
        void add(const std::string& ending);
        void print(const std::string& what) const;
    };
    struct LevelToPlay {
        int requiredLevel, number;
        auto operator<=>(const LevelToPlay&) const = default;
    };
    static constexpr int MAX_LOSSES_IN_ROW = 20; // the player gives up after so many losses in a row
    static constexpr int ATTEMPTS_PER_HOUSE = 5;
    // how many attempts at a level, or first attempts at a house, may be lost because time has run out
    static constexpr int MAX_ATTEMPTS_LOST_BY_TIME = 1;

    const std::filesystem::path _folder;
    GameServer _server;
    Application _application;
    GameBase _game;
    LevelPlayer _player{[this](double seconds) { _application.play(seconds); }};
    const SimulatedPlayer& _strategy = SIMULATED_PLAYERS[1];

    Results playLevel(int level);
    Results playHouse(int house);
    static void addEarlierHouseTimes(int before);
    std::string playAttempt(int level);
    void takeTiles();
    bool answerOffer();
    static bool isLevelOver();
};
