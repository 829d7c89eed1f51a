/*
 * Collects reader functions from the constructors of `Tuning`, `Tables` and `Player` and calls
 * them whenever data arrives. All share one store that only grows, so a reader must be registered
 * before the read that should reach it.
 */
#include "controller/Wiring.h"

#include <map>
#include <vector>

namespace {

struct PlayerReaders {
    Wiring::Reader fromServer, fromDevice;
};

struct Readers {
    std::vector<Wiring::Reader> tuning, tables;
    std::map<Wiring::Step, std::vector<PlayerReaders>> player;
};

// Built on first use, so static objects of other files can register in whatever order those files
// are initialized.
Readers& readers()
{
    static Readers all;
    return all;
}

} // namespace

Wiring::Tuning::Tuning(Reader read)
{
    readers().tuning.push_back(read);
}

Wiring::Tables::Tables(Reader read)
{
    readers().tables.push_back(read);
}

Wiring::Player::Player(Step step, Reader fromServer, Reader fromDevice)
{
    readers().player[step].push_back({fromServer, fromDevice});
}

void Wiring::readTuning(const Value& data)
{
    for (const Reader read : readers().tuning)
        read(data);
}

void Wiring::readTables(const Value& data)
{
    for (const Reader read : readers().tables)
        read(data);
}

void Wiring::readPlayer(const Value& answer)
{
    // The map sorts by the value of `Step`, so BELONGINGS precedes GOODS even if registered later.
    for (const auto& [step, all] : readers().player)
        for (const PlayerReaders& each : all)
            each.fromServer(answer);
}

void Wiring::readStoredPlayer(const Value& record)
{
    for (const auto& [step, all] : readers().player)
        for (const PlayerReaders& each : all)
            if (each.fromDevice)
                each.fromDevice(record);
}
