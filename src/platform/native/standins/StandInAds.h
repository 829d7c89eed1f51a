#pragma once

#include "base/Owner.h"
#include "display/Container.h"
#include "native/Ads.h"

#include <array>
#include <chrono>
#include <string>

/// A dark screen instead of a film, on which the player says whether he has watched it. With a held clock, and after
/// one of the commands, films run by themselves for two seconds: `ad complete` to their end; with `ad stay` the last
/// picture stays for ten more. `ad close` lets players leave before the end, `ad fail` breaks them, `ad none` leaves
/// nothing to be shown, and `ad mute` never tells that one has ended. With `ad slow` each takes eight seconds to come,
/// and with `ad late` its first picture three.
class StandInAds final : public Ads, public Owner {
public:
    StandInAds();

    bool isSupported() const override { return true; }
    void start(const Value&) override {}
    void load(Kind kind) override;
    bool isReady(Kind kind) const override { return _isReady[static_cast<size_t>(kind)]; }
    void show(Kind kind) override;

private:
    static constexpr std::chrono::milliseconds QUICK{500}, SLOW{8000}, LATE{3000}, LAST_PICTURE{10'000};

    std::string _outcome;                                  // "": the player chooses
    std::chrono::milliseconds _wait = QUICK, _darkness{0}; // until there is one, and before its first picture
    std::array<bool, 2> _isReady{};
    Ref<Container> _screen;

    void ask(Kind kind);
    void addAnswer(Kind kind, const std::string& word, const std::string& outcome, Point place);
    void end(Kind kind, const std::string& outcome);
};
