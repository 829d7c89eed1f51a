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
/// after the other, each until all of its chests are won. He takes what is free, and buys and uses nothing.
class Attempts {
public:
    explicit Attempts(const std::string& content);
    ~Attempts();

    /// Prints how it went.
    void play(const std::function<bool(const LevelVO&)>& isWanted);

private:
    struct Tally {
        int attempts = 0, byTime = 0, byMoves = 0;
        int longestSeries = 0; // of losses

        int lost() const { return byTime + byMoves; }
        void add(const Tally& other);
        void print(const std::string& what) const;
    };
    static constexpr int STUCK = 20; // losses in a row after which nobody goes on

    const std::filesystem::path _folder;
    GameServer _server;
    Application _application;
    GameBase _game;
    LevelPlayer _hand{[this](double seconds) { _application.play(seconds); }};
    const Player& _mind = PLAYERS[1];

    Tally playLevel(int level);
    std::string attempt(int level);
    void move();
    bool answerOffer();
    static bool isOver();
};
